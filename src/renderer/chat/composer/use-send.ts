import { useEffect, useRef, useState } from 'react'
import { selectionContextIds } from '../../../shared/chat-context/index.ts'
import { toast } from '../../controls/toast.tsx'
import type { ComposerContext } from '../context/composer-context.tsx'
import { composeSkillInvocation, type SkillList } from '../skills.ts'
import type { ChatController } from '../types.ts'
import { type ComposerDraft, type DraftContent, isEmptyDraft, promptOf } from './composer-draft.ts'

interface SendSetup {
  /** There is an agent that takes the message. */
  canSend: boolean
  content: DraftContent
  context: ComposerContext
  controller: ChatController
  draft: ComposerDraft
  /** It isn't known yet whether there is one. */
  isChecking: boolean
  /** What the agent expects before the name of a skill. */
  prefix: string | undefined
  skills: SkillList
}

const isStoring = ({ files }: DraftContent) => files.some(({ stored }) => !stored)

/** Sends the draft. `isWaiting`: as soon as its files are stored and its agent is found. */
export function useSend(setup: SendSetup): { isWaiting: boolean; send: () => void } {
  const { canSend, content, draft, isChecking } = setup
  const latest = useRef(setup)
  useEffect(() => {
    latest.current = setup
  })
  const [awaited, setAwaited] = useState<DraftContent>()
  const isHeldUp = isChecking || isStoring(content)

  useEffect(() => {
    if (!awaited || isHeldUp) return
    setAwaited(undefined)
    // Whoever has gone on writing isn't done yet, and a file that couldn't be stored would be missed.
    const isSame = content.text === awaited.text && content.files.length === awaited.files.length
    if (isSame && canSend) void deliver(latest.current)
  }, [awaited, canSend, content, isHeldUp])

  const send = () => {
    const written = draft.getSnapshot()
    if (isEmptyDraft(written)) return
    if (awaited && isStoring(written)) toast.warning('An attachment is still being prepared; please wait.')
    if (isChecking || isStoring(written)) setAwaited(written)
    else if (canSend) void deliver(latest.current)
  }
  return { isWaiting: awaited !== undefined, send }
}

async function deliver({ context, controller, draft, prefix, skills }: SendSetup): Promise<void> {
  const { files, selections, skills: picked, text } = draft.getSnapshot()
  const selected = picked.map(({ name }) => name)
  const words = composeSkillInvocation(text, { prefix, selected, skills: skills.commands })
  const message = {
    files: files.flatMap(({ stored }) => stored ?? []),
    text: promptOf({ selections, text: words }),
  }
  const putBack = draft.take()
  const isSent = await controller.submit(message, { contextItems: context.items })
  if (!isSent) putBack()
  else for (const id of selectionContextIds(context.items)) context.removeItem(id)
}
