import { agentConversationId } from '../workspace/agent-session-archive.ts'
import { conversationRecordToUiMessages } from './conversation-record.ts'
import type { ChatClient } from './messages/chat-client.ts'
import { isToolPart } from './messages/message-parts.ts'
import type { ChatMessage } from './messages/types.ts'
import { taskChatOf } from './task-chats.ts'
import { scheduleReceiptFromToolPart } from './view/activity/schedule-receipt.ts'

export interface MadeByAgent {
  createdAt: string
  id: string
  /** The Task in whose chat, or beside which, the agent was asked. */
  sourceTabId: string
}

/** What an agent was asked when it made a scheduled task, and its answer; nothing where that was deleted. */
export async function findCreationExchange(
  { conversations }: Pick<ChatClient, 'conversations'>,
  projectPath: string,
  task: MadeByAgent,
): Promise<readonly ChatMessage[]> {
  const live = taskChatOf(task.sourceTabId)?.conversation.snapshot.get().messages ?? []
  const shown = exchangeIn(live, task.id)
  if (shown.length > 0) return shown
  const own = agentConversationId(task.sourceTabId)
  const wasThere = (await conversations.summaries({ projectPath }))
    .filter(({ createdAt, id, updatedAt }) => {
      return id === own || (createdAt <= task.createdAt && updatedAt >= task.createdAt)
    })
    .sort((a, b) => Number(b.id === own) - Number(a.id === own))
  for (const { id } of wasThere) {
    const record = await conversations.read({ id, projectPath })
    const found = record ? exchangeIn(conversationRecordToUiMessages(record), task.id) : []
    if (found.length > 0) return found
  }
  return []
}

function exchangeIn(messages: readonly ChatMessage[], taskId: string): readonly ChatMessage[] {
  const answer = messages.findIndex(({ parts }) =>
    parts.some(part => isToolPart(part) && scheduleReceiptFromToolPart(part)?.id === taskId),
  )
  const request = messages.slice(0, Math.max(answer, 0)).findLast(({ role }) => role === 'user')
  if (!request) return []
  return [request, messages[answer]!].map(message => ({
    ...message,
    id: `schedule-source-${taskId}-${message.role}`,
    isNote: true,
  }))
}
