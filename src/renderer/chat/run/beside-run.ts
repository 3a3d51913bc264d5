import { RUN_PERMISSION_MODE } from '../../../shared/agent-tools/agent-run.ts'
import type { ContextItem } from '../../../shared/chat-context/index.ts'
import type { ArtifactConsumer } from '../../workspace/agent-bridge.ts'
import { runAttachmentRefs } from '../messages/attachments.ts'
import { agentStreamMessages } from '../messages/new-messages.ts'
import type { ChatMessage } from '../messages/types.ts'
import { ChatRun, type ChatRunHost, type ChatRunSetup, type RunOutcome } from './chat-run.ts'

export interface BesideOptions {
  contextItems: readonly ContextItem[]
  consumeArtifact: ArtifactConsumer | undefined
  /** The agent has written more of its message. */
  changed: (written: ChatMessage) => void
  ended: (outcome: RunOutcome, failure?: string) => void
}

interface BesideRun
  extends Omit<ChatRunSetup, 'watcher'>,
    Pick<BesideOptions, 'changed'>,
    Pick<ChatRunHost, 'client' | 'takeUserInput'> {
  request: ChatMessage
  ended: (outcome: RunOutcome, messages: readonly ChatMessage[], failure?: string) => void
}

/** One turn with a transcript of its own. The agent doesn't remember it. */
export function startBesideRun({
  changed,
  client,
  ended,
  request,
  takeUserInput,
  ...setup
}: BesideRun): ChatRun {
  let messages: readonly ChatMessage[] = []
  const run = new ChatRun(
    {
      client,
      ended: () => undefined,
      readMessages: () => messages,
      takeUserInput,
      updateMessages: change => {
        messages = change(messages)
        changed(messages.at(-1)!)
      },
    },
    { ...setup, watcher: { ended: (outcome, failure) => ended(outcome, messages, failure) } },
  )
  messages = [request, run.assistantMessage]
  void run.stream({
    ...runAttachmentRefs(request),
    messages: agentStreamMessages([request]),
    permissionMode: RUN_PERMISSION_MODE,
    supportsUserInput: true,
  })
  return run
}
