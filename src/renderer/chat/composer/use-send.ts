import { useEffect, useRef, useState } from 'react'
import { selectionContextIds } from '../../../shared/chat-context/index.ts'
import { toast } from '../../controls/toast.tsx'
import type { ComposerContext } from '../context/composer-context.tsx'
import { composeSkillInvocation, type SkillList } from '../skills.ts'
import type { ChatController } from '../types.ts'
import { type ComposerDraft, isEmptyDraft, promptOf } from './composer-draft.ts'

interface SendSetup {
  canSend: boolean
  context: ComposerContext
  controller: ChatController
  draft: ComposerDraft
  /** What the agent expects before the name of a skill. */
  prefix: string | undefined
  skills: SkillList
}

/** Sends the draft. `isSending`: it waits for a file that is still being stored. */
export function useSend(setup: SendSetup): { isSending: boolean; send: () => void } {
  const latest = useRef(setup)
  useEffect(() => {
    latest.current = setup
  })
  const [isSending, setSending] = useState(false)

  const send = async () => {
    const { canSend, context, controller, draft, prefix, skills } = latest.current
    const content = draft.getSnapshot()
    if (isEmptyDraft(content) || !canSend) return
    if (content.files.some(({ stored }) => !stored)) {
      if (isSending) return void toast.warning('An attachment is still being prepared; please wait.')
      setSending(true)
      const isStored = await draft.filesStored()
      setSending(false)
      if (isStored) void send()
      return
    }
    const { files, selections, text } = content
    const selected = content.skills.map(({ name }) => name)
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
  return { isSending, send: () => void send() }
}
