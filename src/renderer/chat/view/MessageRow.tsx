/*
 * Draws one chat message in one of two layouts, chosen by its role. The memoized row makes the
 * choice and hands on the message with the handlers. Both layouts set MESSAGE_CONTENT on the
 * element around their text, which is how the selection menu recognises it; the caption and the
 * action bar stay outside that element, so a selection that starts there is ignored.
 */
import { memo } from 'react'
import { MessageResponse } from '../../markdown-view/MessageResponse.tsx'
import { isBlank } from '../messages/message-parts.ts'
import type { ChatMessage } from '../messages/types.ts'
import { AssistantMessageBody } from './AssistantMessageBody.tsx'
import { BrowserSelectionCard } from './BrowserSelectionCard.tsx'
import { AssistantMessageActions, UserMessageActions } from './MessageActions.tsx'
import { MessageAttachments } from './MessageAttachments.tsx'
import { MessageContextReferences } from './MessageContextReferences.tsx'
import { hasAssistantActions, messagePlainText } from './message-text.ts'
import { MESSAGE_CONTENT } from './SelectionMenu.tsx'

export interface MessageActionHandlers {
  /** Puts a message of the user back into the message box. */
  onEdit?: (message: ChatMessage) => void
  onRegenerate?: (messageId: string) => void
  /** How many messages would go with the later part of the conversation, if this one was written anew. */
  countAfter: (messageId: string) => number
}

export interface MessageRowProps extends MessageActionHandlers {
  /**
   * The newest message of the list, whether or not it is still being written.
   */
  isLast: boolean
  /** The agent writes it now. */
  isLive: boolean
  message: ChatMessage
}

/**
 * memo compares the props shallowly, so a row is left alone only if its message object and each
 * handler keep their identity. A handler that the parent makes anew draws all rows again.
 */
export const MessageRow = memo(function MessageRow({ message, ...props }: MessageRowProps) {
  // Any role but 'user' gets the layout of the agent.
  return message.role === 'user' ? (
    <UserMessageRow message={message} onEdit={props.onEdit} />
  ) : (
    <AssistantMessageRow message={message} {...props} />
  )
})

function UserMessageRow({ message, onEdit }: Pick<MessageRowProps, 'message' | 'onEdit'>) {
  // A message may consist of attachments or references alone; blank text then leaves the bubble
  // out.
  const text = messagePlainText(message)
  return (
    <article aria-label="You" className="group/message flex flex-col items-end gap-1 pl-14" data-role="user">
      <MessageContextReferences message={message} />
      <MessageAttachments message={message} />
      {message.metadata?.browserSelectionReferences?.map(selection => (
        <BrowserSelectionCard key={selection.tabId} selection={selection} />
      ))}
      {!isBlank(text) && (
        <div
          className="max-w-full rounded-xl bg-muted px-3 py-2 [--chat-surface:var(--muted)]"
          {...{ [MESSAGE_CONTENT]: '' }}
        >
          <MessageResponse hasHtml={false}>{text}</MessageResponse>
        </div>
      )}
      <Caption message={message} />
      <UserMessageActions message={message} onEdit={onEdit} />
    </article>
  )
}

/**
 * The action bar waits until the message is no longer live, and hasAssistantActions can still
 * leave it out.
 */
function AssistantMessageRow({ isLast, isLive, message, ...handlers }: Omit<MessageRowProps, 'onEdit'>) {
  return (
    <article aria-label="Agent" className="group/message flex flex-col gap-2" data-role="assistant">
      <div {...{ [MESSAGE_CONTENT]: '' }}>
        <AssistantMessageBody isLive={isLive} message={message} />
      </div>
      <Caption message={message} />
      {!isLive && hasAssistantActions(message) && (
        <AssistantMessageActions isLast={isLast} message={message} {...handlers} />
      )}
    </article>
  )
}

/**
 * An absent or empty text gives no element at all, so the flex column spends no gap on it.
 */
function Caption({ message: { secondaryText } }: { message: ChatMessage }) {
  return secondaryText ? <p className="text-muted-foreground text-xs">{secondaryText}</p> : null
}
