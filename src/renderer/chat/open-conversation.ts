import type { AgentConversation, ConversationRef } from '../../shared/conversation.ts'
import { settled } from '../base/beside-typing.ts'
import { conversationRecordToUiMessages } from './conversation-record.ts'
import type { ChatClient } from './messages/chat-client.ts'
import type { ChatMessage } from './messages/types.ts'

/** Reads a conversation, null if it isn't stored. The end of a long one is shown before the rest is asked for. */
export async function openConversation(
  client: Pick<ChatClient['conversations'], 'read' | 'readEnd'>,
  ref: ConversationRef,
  showEnd: (messages: readonly ChatMessage[]) => void,
): Promise<AgentConversation | null> {
  const { conversation, from } = await client.readEnd(ref)
  if (!conversation || from === 0) return conversation
  showEnd(conversationRecordToUiMessages(conversation, from))
  await settled(100)
  return client.read(ref)
}
