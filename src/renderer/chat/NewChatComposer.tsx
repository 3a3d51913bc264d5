import { useEffect, useRef, useState } from 'react'
import { agentDirectory } from './agent-directory.ts'
import { ComposerBridgeProvider, MessageComposer } from './composer/index.ts'
import { NewChatController, type NewChatRequest } from './new-chat-controller.ts'

/** The message box of a page that has no conversation: `onSubmit` makes one of what is written. */
export function NewChatComposer({ onSubmit }: { onSubmit: (request: NewChatRequest) => void }) {
  const submit = useRef(onSubmit)
  submit.current = onSubmit
  const [controller] = useState(
    () => new NewChatController(agentDirectory, request => submit.current(request)),
  )
  useEffect(() => controller.connect(), [controller])
  return (
    <ComposerBridgeProvider>
      <MessageComposer active controller={controller} opensSetUp={false} />
    </ComposerBridgeProvider>
  )
}
