/*
 * Renders the messages of the chat from the index that useOlderRows gives up to the newest, one
 * MessageRow each, inside a single SelectionMenu that serves them all.
 */
import type { RefObject } from 'react'
import type { ChatMessage } from '../messages/types.ts'
import { type MessageActionHandlers, MessageRow } from './MessageRow.tsx'
import { SelectionMenu } from './SelectionMenu.tsx'
import { useOlderRows } from './use-older-rows.ts'

export interface MessageListProps extends MessageActionHandlers {
  isStreaming: boolean
  messages: readonly ChatMessage[]
}

export function MessageList({
  isStreaming,
  messages,
  scroller,
  ...handlers
}: MessageListProps & { scroller: RefObject<HTMLElement | null> }) {
  const left = useOlderRows(messages, scroller)
  // Undefined for an empty list, where no row asks for it. Only the row with this id can be live,
  // and only while isStreaming holds.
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
