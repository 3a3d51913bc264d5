import { useEffect, useRef, useState } from 'react'
import { agentDirectory } from '../agents/agent-directory.ts'
import { endHold, holdKeyboard } from '../base/keyboard.ts'
import { useWorkspace } from '../workspace/workspace-store.ts'
import { ComposerBridgeProvider, draftOf, MessageComposer } from './composer/index.ts'
import { NewChatController, type NewChatRequest } from './new-chat-controller.ts'

/** The page that it stands on. */
const PLACE = 'new-task'

/** The message box of a page that has no conversation: `onSubmit` makes one of what is written. */
export function NewChatComposer({ onSubmit }: { onSubmit: (request: NewChatRequest) => void }) {
  const projectId = useWorkspace(workspace => workspace?.projectId)
  const submit = useRef(onSubmit)
  submit.current = onSubmit
  const [controller] = useState(
    () =>
      new NewChatController(agentDirectory, request => submit.current(request), {
        // The chat takes a moment to be there, and the user may be at his next message.
        handingOver: () => {
          holdKeyboard()
          return () => endHold(PLACE)
        },
      }),
  )
  useEffect(() => controller.connect(), [controller])
  return (
    <ComposerBridgeProvider>
      <MessageComposer
        active
        controller={controller}
        draft={draftOf(`new-task:${projectId}`)}
        opensSetUp={false}
        place={PLACE}
      />
    </ComposerBridgeProvider>
  )
}
