import { ArrowDownIcon } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { type StickToBottomInstance, useStickToBottom } from 'use-stick-to-bottom'
import { BrandLogo } from '../../controls/brand-logo.tsx'
import { Button } from '../../controls/button.tsx'
import { MessageList, type MessageListProps } from './MessageList.tsx'
import { FollowContext } from './MessageTrace.tsx'
import { distanceToBottom, useScrollMemory } from './use-scroll-memory.ts'
import './conversation.css'

export interface ConversationViewProps extends MessageListProps {
  conversationId: string
  /** Messages wait to be sent by themselves. */
  hasQueue: boolean
}

/** Close behind the agent: the newest line must not wait under the edge. */
const FOLLOWING = { damping: 0.5, mass: 1, stiffness: 0.2 }

/** The transcript. It follows what is written while the user is at its end, and else stays where he reads. */
export function ConversationView({ conversationId, hasQueue, ...list }: ConversationViewProps) {
  const scroll = useStickToBottom({ initial: 'instant', resize: FOLLOWING })
  useScrollMemory(conversationId, list.isStreaming, scroll)
  useFollowNewTurn(list.isStreaming, hasQueue, scroll)
  const isEmpty = list.messages.length === 0
  return (
    <div className="relative min-h-0 flex-1">
      <div
        ref={scroll.scrollRef}
        role="log"
        // A click into it has the focus here, and not nowhere.
        tabIndex={-1}
        aria-label="Conversation"
        // A screen reader tells an answer when it is whole, and not in scraps.
        aria-busy={list.isStreaming}
        className="chat-scroll h-full overflow-auto outline-none"
        data-empty={isEmpty}
      >
        <div
          ref={scroll.contentRef}
          className="mx-auto min-h-full w-full max-w-(--chat-width) px-(--chat-gutter,1.5rem) pt-6 pb-14"
        >
          {isEmpty ? (
            <EmptyChat />
          ) : (
            <FollowContext value={scroll.state}>
              <MessageList {...list} scroller={scroll.scrollRef} />
            </FollowContext>
          )}
        </div>
      </div>
      <div className="chat-fade" />
      {!scroll.isAtBottom && !isEmpty && (
        <ScrollToLatestButton isStreaming={list.isStreaming} scroll={scroll} />
      )}
    </div>
  )
}

function EmptyChat() {
  return (
    <div className="absolute inset-0 flex items-center justify-center">
      <div className="empty-chat-mark">
        <BrandLogo aria-label="Corvana" className="size-8 opacity-25" role="img" />
      </div>
    </div>
  )
}

/** What the user sends he wants to see; what was sent from the queue doesn't take him away from where he reads. */
function useFollowNewTurn(isStreaming: boolean, hasQueue: boolean, scroll: StickToBottomInstance): void {
  const { scrollToBottom } = scroll
  const before = useRef({ hasQueue, isStreaming })
  useLayoutEffect(() => {
    if (isStreaming && !before.current.isStreaming) {
      const preserveScrollPosition = before.current.hasQueue
      // It measures the whole transcript. In the next frame that is done anyway, and the answer may come sooner.
      requestAnimationFrame(() => void scrollToBottom({ preserveScrollPosition }))
    }
    before.current = { hasQueue, isStreaming }
  }, [hasQueue, isStreaming, scrollToBottom])
}

/** Further away than this the way down is of no interest. */
const JUMP_VIEWPORTS = 5

function ScrollToLatestButton({
  isStreaming,
  scroll,
}: {
  isStreaming: boolean
  scroll: StickToBottomInstance
}) {
  const scrollDown = () => {
    const container = scroll.scrollRef.current!
    const isFar = distanceToBottom(container) > JUMP_VIEWPORTS * container.clientHeight
    void scroll.scrollToBottom(isFar ? 'instant' : undefined)
  }
  return (
    <Button
      aria-label={isStreaming ? 'Agent is responding. Scroll to latest' : 'Scroll to latest'}
      className="absolute inset-x-0 bottom-8 mx-auto animate-fade-in rounded-pill shadow-floating"
      size="icon"
      variant="outline"
      onClick={scrollDown}
    >
      {isStreaming ? (
        <span aria-hidden className="flex gap-0.5">
          {[0, 140, 280].map(delay => (
            <span
              key={delay}
              className="chat-dot size-1 rounded-full bg-current"
              style={{ animationDelay: `${delay}ms` }}
            />
          ))}
        </span>
      ) : (
        <ArrowDownIcon />
      )}
    </Button>
  )
}
