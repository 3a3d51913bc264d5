import { useEffect, useRef, useState } from 'react'
import { selectionContextIds } from '../../../shared/chat-context/index.ts'
import { toast } from '../../controls/toast.tsx'
import { composeSkillInvocation, type SkillList } from '../messages/skills.ts'
import type { ChatController } from '../messages/types.ts'
import type { ComposerContext } from './composer-context.tsx'
import { type AttachedFile, type ComposerDraft, isEmptyDraft, promptOf } from './composer-draft.ts'

interface SendSetup {
  canSend: boolean
  context: ComposerContext
  controller: ChatController
  draft: ComposerDraft
  /** What the agent expects before the name of a skill. */
  prefix: string | undefined
  skills: SkillList
}

/** Sends the draft as it is now; what is written from here on is the next one. `isPreparing`: a file is still stored. */
export function useSend(setup: SendSetup): { isPreparing: boolean; send: () => void } {
  const latest = useRef(setup)
  useEffect(() => {
    latest.current = setup
  })
  const [isPreparing, setPreparing] = useState(false)

  const send = async () => {
    const { canSend, context, controller, draft, prefix, skills } = latest.current
    const { selections, skills: picked, text, ...content } = draft.content.get()
    if (isEmptyDraft(draft.content.get()) || !canSend) return
    if (isPreparing) return void toast.warning('An attachment is still being prepared; please wait.')
    const { letGo, putBack } = draft.take()
    let { files } = content
    if (files.some(({ stored }) => !stored)) {
      setPreparing(true)
      files = await storedFiles(files)
      setPreparing(false)
      // The user may want to say something else without the file that is missing now.
      if (files.length < content.files.length) return putBack(files)
    }
    const selected = picked.map(({ name }) => name)
    const words = composeSkillInvocation(text, { prefix, selected, skills: skills.commands })
    const message = {
      files: files.flatMap(({ stored }) => stored ?? []),
      text: promptOf({ selections, text: words }),
    }
    const isSent = await controller.submit(message, { contextItems: context.items, onTaken: letGo })
    if (!isSent) return putBack(files)
    letGo()
    for (const id of selectionContextIds(context.items)) context.removeItem(id)
  }
  return { isPreparing, send: () => void send() }
}

/** Without those that can't be stored, which the user has been told of. */
async function storedFiles(files: readonly AttachedFile[]): Promise<AttachedFile[]> {
  const settled = await Promise.all(
    files.map(async file => ({
      ...file,
      stored: file.stored ?? (await file.storing?.catch(() => undefined)),
    })),
  )
  return settled.filter(({ stored }) => stored)
}
