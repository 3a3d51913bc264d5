/*
 * Plays a fixed series of events through a real ChatRun with a fake client, and checks which
 * pictures the tool executor is handed. The transcript is a plain variable that the run reads and
 * replaces through its host, so a picture written by one event can be seen by the next.
 */
import { expect, test, vi } from 'vitest'
import type { AgentRunEvent } from '../../../shared/agent-tools/agent-run.ts'
import type { MessageArtifact } from '../../../shared/conversation.ts'
import { type ToolExecutor, toolSuccess } from '../../tools/tool-executor.ts'
import type { ChatClient } from '../messages/chat-client.ts'
import { artifactToFilePart } from '../messages/message-files.ts'
import type { ChatMessage } from '../messages/types.ts'
import { ChatRun } from './chat-run.ts'
import { AGENT_TAB_TOOLS } from './run-tools.ts'

const picture = (id: string): MessageArtifact => ({
  assetRef: `sha256-${id}`,
  fileName: `${id}.png`,
  id,
  kind: 'image',
  mediaType: 'image/png',
  prompt: `Draw ${id}`,
  size: 1,
})

test('a tool call finds every picture of the conversation, also one that this run has just made', async () => {
  // The picture has to arrive before the call that looks for it. Without 'done' the run would
  // treat the end of the stream as a failure.
  const events: AgentRunEvent[] = [
    { type: 'artifact-ready', artifact: picture('new') },
    { type: 'dynamic-tool-call', requestId: '1', toolName: 'canvas_insert_asset', arguments: {} },
    { type: 'done' },
  ]
  const stream = async function* () {
    yield* events
  }
  const agent = { respondToToolCall: async () => ({ accepted: true }), stream: async () => stream() }
  let messages: readonly ChatMessage[] = [
    { id: 'before', parts: [artifactToFilePart(picture('old'))], role: 'assistant' },
  ]
  const execute = vi.fn<ToolExecutor>(() => toolSuccess({}, 'Inserted.'))
  const run = new ChatRun(
    {
      client: { agent } as unknown as ChatClient,
      ended: () => {},
      readMessages: () => messages,
      takeUserInput: () => false,
      updateMessages: change => {
        messages = change(messages)
      },
    },
    {
      binding: { createExecutor: () => execute, session: AGENT_TAB_TOOLS },
      contextItems: [],
      target: { driverId: 'codex' },
      workspacePath: '/atlas',
    },
  )
  // The run writes the new picture into this message by its id, so it must be in the transcript
  // before the first event.
  messages = [...messages, run.assistantMessage]
  await run.stream({} as Parameters<ChatRun['stream']>[0])
  expect(execute.mock.calls[0]![2].conversationArtifacts).toEqual([picture('old'), picture('new')])
})
