import { os } from '@orpc/server'
import { RPCHandler } from '@orpc/server/message-port'
import type { AgentRunEvent } from '../../src/shared/agent-run.ts'
import type { AgentConversation, ConversationMessage } from '../../src/shared/conversation.ts'
import { writtenText } from './written-text.ts'

/** The main process as far as a chat asks it, on a thread of its own, as the real one is. */

/** The text of the next run, and the size of its pieces. */
export interface NextRun {
  text: string
  chunk: number
}

let nextRun: NextRun = { text: '', chunk: 1 }

async function* stream(): AsyncGenerator<AgentRunEvent> {
  const { chunk, text } = nextRun
  yield { type: 'run-started', startedAt: Date.now(), sessionStart: 'created' }
  for (let start = 0; start < text.length; start += chunk) {
    yield { type: 'text-delta', text: text.slice(start, start + chunk) }
  }
  yield { type: 'done' }
}

function conversation(id: string, messageCount: number): AgentConversation {
  const messages = Array.from({ length: messageCount }, (_, index): ConversationMessage => {
    const role = index % 2 === 0 ? 'user' : 'assistant'
    const text =
      role === 'user' ? `Question ${index}: what comes next?` : writtenText(400 + (index % 9) * 200)
    return { role, content: index === messageCount - 1 ? `${text}\n\nThe newest message.` : text }
  })
  const now = new Date().toISOString()
  return { id, title: 'Long chat', createdAt: now, updatedAt: now, messages, revision: 1 }
}

const ready = { state: 'ready', version: '0.0.0' }
const router = {
  agent: {
    checkRuntime: os.handler(({ input }) => ({ ...ready, ...(input as object) })),
    generateConversationTitle: os.handler(() => null),
    getDriverStatuses: os.handler(() => [{ id: 'codex', installed: true, isConfigured: true }]),
    listModels: os.handler(() => []),
    stream: os.handler(stream),
  },
  conversations: {
    // The last part of the id is the number of its messages.
    read: os.handler(({ input }) => {
      const { id } = input as { id: string }
      const count = Number(id.split('-').at(-1))
      return count > 0 ? conversation(id, count) : null
    }),
    save: os.handler(({ input }) => (input as { conversation: AgentConversation }).conversation),
  },
}

addEventListener('message', ({ data, ports: [port] }: MessageEvent<NextRun>) => {
  if (!port) {
    nextRun = data
    return
  }
  new RPCHandler(router).upgrade(port)
  port.start()
})
