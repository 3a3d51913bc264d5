import { XIcon } from 'lucide-react'
import { type KeyboardEvent, useEffect, useId, useRef } from 'react'
import type { ChatScopeKey } from '../../../shared/tasks/chat-scope.ts'
import { noteReplacement } from '../../base/keyboard.ts'
import { useStoreValue } from '../../base/value-store.ts'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import { AgentStatusIndicator } from '../../icons/AgentStatus.tsx'
import { NEW_CHAT_TITLE } from '../messages/conversation-title.ts'
import type { ChatMark, ChatPanel, SideChats } from './side-chats.ts'

export const UNREAD_SUFFIX = ', with unread Agent output'

export const isUnread = (mark: ChatMark | undefined) =>
  mark?.status === 'completed' || mark?.status === 'failed'

/** The open conversations of one page. */
export function ChatTabs({
  chats,
  panel: { activeId, tabs },
  scope,
}: {
  chats: SideChats
  panel: ChatPanel
  scope: ChatScopeKey
}) {
  const marks = useStoreValue(chats.state, state => state.marks)
  const list = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: whichever tab has become the active one is brought into view
  useEffect(() => {
    list.current
      ?.querySelector('[aria-selected="true"]')
      ?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [activeId, tabs.length])

  const listId = useId()
  const idOf = (id: string) => `${listId}${id}`
  /** The list moves to another line when there is but one tab left. */
  const panel = useRef<Element>(null)
  const focusSelected = () =>
    requestAnimationFrame(() =>
      panel.current?.querySelector<HTMLElement>('[aria-selected="true"]')?.focus({ preventScroll: true }),
    )
  const select = (id: string | undefined) => {
    if (id === undefined) return
    chats.open(scope, id)
    focusSelected()
  }
  const handleKey = (event: KeyboardEvent) => {
    const index = tabs.indexOf(activeId)
    const keys: Record<string, () => void> = {
      ArrowLeft: () => select(tabs[index - 1]),
      ArrowRight: () => select(tabs[index + 1]),
      Delete: () => {
        chats.closeTab(scope, activeId)
        focusSelected()
      },
      End: () => select(tabs.at(-1)),
      Home: () => select(tabs[0]),
    }
    const act = keys[event.key]
    if (!act) return
    event.preventDefault()
    panel.current = event.currentTarget.closest('[data-keyboard-area]')
    act()
  }
  return (
    <div
      ref={list}
      className="flex min-w-0 flex-1 items-center gap-0.5 overflow-x-auto [scrollbar-width:none]"
    >
      {/* A list of tabs holds nothing else: the buttons that close them lie beside it. */}
      <span aria-label="Conversations" aria-owns={tabs.map(idOf).join(' ')} role="tablist" />
      {tabs.map(id => {
        const mark = marks.get(id)
        const title = mark?.title ?? NEW_CHAT_TITLE
        const isActive = id === activeId
        return (
          <div
            key={id}
            className={cn(
              'group/tab relative flex h-7 min-w-16 max-w-44 shrink items-center rounded-md text-muted-foreground text-sm',
              isActive ? 'bg-accent text-accent-foreground' : 'hover:bg-muted',
            )}
            role="presentation"
          >
            <button
              type="button"
              id={idOf(id)}
              aria-label={isUnread(mark) ? title + UNREAD_SUFFIX : title}
              aria-selected={isActive}
              className={cn(
                'focus-ring flex h-full min-w-0 flex-1 items-center gap-1 rounded-md px-2',
                isActive && 'pr-6',
              )}
              role="tab"
              tabIndex={isActive ? 0 : -1}
              title={title}
              onClick={() => chats.open(scope, id)}
              onKeyDown={handleKey}
            >
              {mark?.status && <AgentStatusIndicator status={mark.status} />}
              <span className="truncate">{title}</span>
            </button>
            <Button
              aria-label="Close Task"
              className={cn(
                'absolute right-0.5 opacity-0 focus-visible:opacity-100 group-hover/tab:opacity-100',
                // Over the end of the title, which needs the room.
                isActive ? 'opacity-100' : 'bg-muted',
              )}
              size="icon-xs"
              tabIndex={-1}
              title={`Close ${title}`}
              variant="ghost"
              onClick={() => {
                if (isActive) noteReplacement()
                chats.closeTab(scope, id)
              }}
            >
              <XIcon />
            </Button>
          </div>
        )
      })}
    </div>
  )
}
