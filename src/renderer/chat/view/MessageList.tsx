import type { RefObject } from 'react'
import type { ChatMessage } from '../messages/types.ts'
import { type MessageActionHandlers, MessageRow } from './MessageRow.tsx'
import { SelectionMenu } from './SelectionMenu.tsx'
import { useOlderRows } from './use-older-rows.ts'

export interface MessageListProps extends MessageActionHandlers {
  /** Also what is far above the view. */
  drawsAll: boolean
  isStreaming: boolean
  messages: readonly ChatMessage[]
}

export function MessageList({
  drawsAll,
  isStreaming,
  messages,
  scroller,
  ...handlers
}: MessageListProps & { scroller: RefObject<HTMLElement | null> }) {
  const left = useOlderRows(messages, scroller, drawsAll)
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
