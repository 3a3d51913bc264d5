/*
 * Shows a message box whose controller is made once and hands each request to the page's onSubmit.
 */
import { useEffect, useRef, useState } from 'react'
import { agentDirectory } from '../agents/agent-directory.ts'
import { useWorkspace } from '../workspace/workspace-store.ts'
import { ComposerBridgeProvider, draftOf, MessageComposer } from './composer/index.ts'
import { NewChatController, type NewChatRequest } from './new-chat-controller.ts'

/** The message box of a page that has no conversation: `onSubmit` makes one of what is written. */
export function NewChatComposer({ onSubmit }: { onSubmit: (request: NewChatRequest) => void }) {
  // It goes into the key of the draft, so each project has a key of its own: new-task:p7 for a
  // project p7.
  const projectId = useWorkspace(workspace => workspace?.projectId)
  // The controller would keep the onSubmit of the first render. Calling through this ref, which is
  // set anew at each render, reaches the latest one.
  const submit = useRef(onSubmit)
  submit.current = onSubmit
  const [controller] = useState(
    () => new NewChatController(agentDirectory, request => submit.current(request)),
  )
  useEffect(() => controller.connect(), [controller])
  return (
    <ComposerBridgeProvider>
      <MessageComposer
        active
        controller={controller}
        draft={draftOf(`new-task:${projectId}`)}
        opensSetUp={false}
      />
    </ComposerBridgeProvider>
  )
}
