import type { ChatMessage } from '../types.ts'
import { type MessageActionHandlers, MessageRow } from './MessageRow.tsx'
import { SelectionMenu } from './SelectionMenu.tsx'
import { useBackfill } from './use-backfill.ts'

export interface MessageListProps extends MessageActionHandlers {
  isShown: boolean
  isStreaming: boolean
  messages: readonly ChatMessage[]
}

export function MessageList({ isShown, isStreaming, messages, ...handlers }: MessageListProps) {
  const left = useBackfill(messages.length, isShown)
  const lastId = messages.at(-1)?.id
  return (
    <SelectionMenu>
      {messages.slice(left).map(message => (
        <MessageRow
          key={message.id}
          isLast={message.id === lastId}
          isLive={isStreaming && message.id === lastId}
          message={message}
          {...handlers}
        />
      ))}
    </SelectionMenu>
  )
}
