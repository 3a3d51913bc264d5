import { type ReactNode, useCallback, useMemo } from 'react'
import { useStoreValue } from '../base/value-store.ts'
import { MessageComposer, useComposerBridge } from './composer/index.ts'
import { useLoadFailure } from './load-failure.ts'
import { joinTexts } from './messages/message-parts.ts'
import type { ChatController, ChatMessage } from './messages/types.ts'
import { editablePromptOf } from './messages/user-prompt.ts'
import { ConversationView } from './view/ConversationView.tsx'

export interface AgentChatViewProps {
  active: boolean
  controller: ChatController
  /** It comes along with a page: until the user turns to it, it opens no window. */
  isBeside?: boolean
  /** Shown around what was said, and no part of it. */
  before?: readonly ChatMessage[]
  after?: readonly ChatMessage[]
  /** What stands in front says it already: as the first message nobody reads it twice. */
  request?: string
  /** What runs beside the conversation. */
  children?: ReactNode
}

/** A whole chat: what was said, and the message box under it, in one column. */
export function AgentChatView({
  active,
  after,
  before,
  children,
  controller,
  isBeside = false,
  request,
}: AgentChatViewProps) {
  const chat = useStoreValue(controller.snapshot)
  const bridge = useComposerBridge()
  useLoadFailure(chat.loadFailure, active)
  const messages = useMemo(
    () => (before || after ? around(chat.messages, { after, before, request }) : chat.messages),
    [after, before, chat.messages, request],
  )
  const edit = useCallback(
    (message: ChatMessage) => {
      if (bridge.current?.conversationId !== controller.snapshot.get().conversationId) return
      const files = message.parts.filter(part => part.type === 'file')
      bridge.current.restoreQueuedMessage({ files, text: editablePromptOf(message) })
    },
    [bridge, controller],
  )
  const countAfter = useCallback(
    (messageId: string) => {
      const { messages } = controller.snapshot.get()
      return messages.length - 1 - messages.findIndex(({ id }) => id === messageId)
    },
    [controller],
  )
  return (
    <div className="flex min-h-0 flex-1 flex-col [--chat-width:46rem]">
      {children}
      <ConversationView
        conversationId={chat.conversationId}
        countAfter={countAfter}
        hasQueue={chat.queuedMessages.some(({ isHeld }) => !isHeld)}
        isStreaming={chat.status === 'streaming'}
        messages={messages}
        onEdit={chat.loaded ? edit : undefined}
        onRegenerate={chat.loaded ? controller.regenerate : undefined}
      />
      <div className="relative mx-auto -mt-6 w-full max-w-(--chat-width) px-3 pb-3">
        <MessageComposer active={active} controller={controller} isBeside={isBeside} />
      </div>
    </div>
  )
}

function around(
  messages: readonly ChatMessage[],
  { after = [], before = [], request }: Pick<AgentChatViewProps, 'after' | 'before' | 'request'>,
): readonly ChatMessage[] {
  const [first, ...rest] = messages
  const isRepeated = first?.role === 'user' && joinTexts(first.parts) === request
  return [...before, ...(isRepeated ? rest : messages), ...after]
}
