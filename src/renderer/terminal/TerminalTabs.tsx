/*
 * Draws the strip of tabs above one pane and turns clicks, keys and menu choices into calls on the
 * task. The tabs, their order and the open one come from the layout passed in; the only state kept
 * here is whether a tab is being renamed. Arrow keys move just the focus, so a tab opens by a
 * click, or by Enter or Space on its button. The strip keeps its open tab scrolled into view.
 */
import { PencilIcon, SquareTerminalIcon, XIcon } from 'lucide-react'
import { type KeyboardEvent, type MouseEvent, useLayoutEffect, useRef, useState } from 'react'
import type { TerminalPane } from '../../shared/terminal-layout.ts'
import { Button } from '../controls/button.tsx'
import { cn } from '../controls/cn.ts'
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuTrigger,
} from '../controls/context-menu.tsx'
import { Tooltip, TooltipContent, TooltipTrigger } from '../controls/tooltip.tsx'
import { InlineRenameInput } from '../surface/InlineRenameInput.tsx'
import { allTerminalIds, paneActiveTerminalId, paneTerminalIds } from './layout-edits.ts'
import type { TerminalTask, TerminalTaskState } from './terminal-task.ts'

/**
 * Shared by the tab's button and the `aria-owns` of the tab list, which lies beside the buttons
 * and finds them only through this id.
 */
const tabElementId = (terminalId: string) => `${terminalId}.tab`

interface TerminalTabsProps {
  isActivePane: boolean
  pane: TerminalPane
  state: TerminalTaskState
  task: TerminalTask
}

/**
 * Each entry answers the index to go to, wrapping at both ends. With three tabs, ArrowLeft on the
 * first gives (0 + 3 - 1) % 3 = 2, and ArrowRight on the last gives 3 % 3 = 0. Without the added
 * count, the remainder on the first tab would be -1.
 */
const ARROWS: Record<string, (index: number, count: number) => number> = {
  ArrowLeft: (index, count) => (index + count - 1) % count,
  ArrowRight: (index, count) => (index + 1) % count,
  End: (_, count) => count - 1,
  Home: () => 0,
}

function moveBetweenTabs(event: KeyboardEvent<HTMLDivElement>): void {
  // A tab that is being renamed has no element with this role, so the arrows pass over it.
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')]
  const index = tabs.indexOf(event.target as HTMLElement)
  const next = ARROWS[event.key]?.(index, tabs.length)
  // Keys from the close buttons and the rename input bubble up here as well. They give index -1
  // and keep their usual effect, such as moving the caret.
  if (index === -1 || next === undefined) return
  event.preventDefault()
  tabs[next]?.focus()
}

export function TerminalTabs({ isActivePane, pane, state, task }: TerminalTabsProps) {
  const ids = paneTerminalIds(pane)
  const shownId = paneActiveTerminalId(pane)
  const strip = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: tabs that come and go move the others
  useLayoutEffect(() => {
    // The tab's button is looked up, but its parent is scrolled to, so that the close button comes
    // into view with it. `nearest` doesn't move a tab that is already wholly visible.
    const showTab = () =>
      strip.current
        ?.querySelector(`[data-terminal-tab="${CSS.escape(shownId)}"]`)
        ?.parentElement?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    showTab()
    // A pane that is split or made narrower would leave its open tab outside the strip.
    const resizes = new ResizeObserver(showTab)
    // The observer's callback holds the `shownId` of this run, so each run of the effect makes a
    // new observer and the cleanup drops the old one.
    resizes.observe(strip.current!)
    return () => resizes.disconnect()
  }, [ids.length, shownId])
  /** A press beside the tabs means the terminal below them. */
  const giveToTerminal = (event: MouseEvent) => {
    // Tabs, close buttons and the rename input handle their own presses. Elsewhere the default is
    // prevented, since it would move the focus after the terminal was given it.
    if ((event.target as Element).closest('button, input')) return
    event.preventDefault()
    task.returnToTerminal()
  }
  // Tells what closing a tab takes along. The order matters: the Task's only terminal is also its
  // pane's only tab, so it has to be tested first. Two panes with one tab each give "Close pane";
  // one pane with two tabs gives "Close terminal tab".
  const closeHint =
    allTerminalIds(state.layout.root).length === 1
      ? 'Close terminal'
      : ids.length > 1
        ? 'Close terminal tab'
        : 'Close pane'
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the tabs in it take the keys
    <div
      ref={strip}
      className="[scrollbar-width:none] flex h-full min-w-0 flex-1 items-center gap-0.5 overflow-x-auto px-1"
      onKeyDown={moveBetweenTabs}
      onMouseDown={giveToTerminal}
    >
      {/* A list of tabs holds nothing else: the buttons that close them lie beside it. */}
      <span aria-label="Terminal tabs" aria-owns={ids.map(tabElementId).join(' ')} role="tablist" />
      {ids.map(id => (
        <TerminalTab
          key={id}
          closeHint={closeHint}
          id={id}
          isInActivePane={isActivePane}
          isShown={id === shownId}
          title={task.titleOf(state, id)}
          onActivate={() => task.activateTab(pane.id, id)}
          onClose={() => task.closeTerminalTab(pane.id, id)}
          onRename={title => task.renameTab(id, title)}
        />
      ))}
    </div>
  )
}

interface TerminalTabProps {
  closeHint: string
  id: string
  isInActivePane: boolean
  /**
   * True for the open tab of each pane, not just of the active one. Its button alone has
   * `tabIndex` 0; the other tab buttons are reached with the arrow keys.
   */
  isShown: boolean
  title: string
  onActivate: () => void
  onClose: () => void
  onRename: (title: string) => void
}

function TerminalTab({
  closeHint,
  id,
  isInActivePane,
  isShown,
  onActivate,
  onClose,
  onRename,
  title,
}: TerminalTabProps) {
  // Belongs to one tab, which is keyed by its terminal's id, so closing a neighbour doesn't hand
  // the rename to another tab.
  const [renaming, setRenaming] = useState(false)
  return (
    <ContextMenu>
      <ContextMenuTrigger asChild>
        <div
          className={cn(
            'group/tab flex h-6 min-w-24 max-w-56 items-center gap-1.5 rounded-md pr-0.5 pl-2 text-muted-foreground text-xs',
            'hover:text-foreground',
            renaming && 'shrink-0',
            isShown && (isInActivePane ? 'bg-accent text-accent-foreground' : 'bg-muted/60'),
          )}
          role="presentation"
        >
          {renaming ? (
            <>
              <SquareTerminalIcon aria-hidden className="size-3.5 shrink-0" />
              <div className="w-32 text-foreground" data-terminal-tab-rename>
                <InlineRenameInput
                  ariaLabel={`Rename ${title} terminal tab`}
                  cancelOnEmptyBlur
                  value={title}
                  onCancel={() => setRenaming(false)}
                  onCommit={name => {
                    setRenaming(false)
                    onRename(name)
                  }}
                />
              </div>
            </>
          ) : (
            <button
              type="button"
              id={tabElementId(id)}
              aria-controls={`${id}.panel`}
              aria-label={`Activate ${title}`}
              aria-selected={isShown}
              className="focus-ring flex h-full min-w-0 items-center gap-1.5 rounded-sm"
              data-terminal-tab={id}
              role="tab"
              tabIndex={isShown ? 0 : -1}
              title="Double-click to rename"
              onClick={onActivate}
              onDoubleClick={() => setRenaming(true)}
              onKeyDown={event => {
                // These keys are bound to the tab's button and not to the whole tab, so Delete in
                // the rename input only deletes text. Other keys go on to the strip.
                if (event.key === 'F2') setRenaming(true)
                else if (event.key === 'Delete') onClose()
              }}
            >
              <SquareTerminalIcon aria-hidden className="size-3.5 shrink-0" />
              <span className="truncate" dir="auto">
                {title}
              </span>
            </button>
          )}
          <Tooltip>
            <TooltipTrigger asChild>
              <Button
                aria-label={`Close ${title} tab`}
                className="size-4.5 text-muted-foreground opacity-0 focus-visible:opacity-100 group-focus-within/tab:opacity-100 group-hover/tab:opacity-100"
                data-terminal-tab-close
                size="icon-xs"
                variant="ghost"
                onClick={onClose}
              >
                <XIcon />
              </Button>
            </TooltipTrigger>
            <TooltipContent>{closeHint}</TooltipContent>
          </Tooltip>
        </div>
      </ContextMenuTrigger>
      <ContextMenuContent>
        <ContextMenuItem onSelect={() => setRenaming(true)}>
          <PencilIcon />
          Rename
        </ContextMenuItem>
        <ContextMenuItem onSelect={onClose}>
          <XIcon />
          Close
        </ContextMenuItem>
      </ContextMenuContent>
    </ContextMenu>
  )
}
