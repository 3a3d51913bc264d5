import { PlusIcon, SquareSplitHorizontalIcon, SquareSplitVerticalIcon } from 'lucide-react'
import { type ReactNode, type SyntheticEvent, useLayoutEffect, useRef } from 'react'
import { TERMINAL_LAYOUT_LIMITS as LIMITS, type TerminalPane } from '../../shared/terminal-layout.ts'
import { useTakesLetters } from '../base/keyboard.ts'
import { Button } from '../controls/button.tsx'
import { cn } from '../controls/cn.ts'
import { Tooltip, TooltipContent, TooltipTrigger } from '../controls/tooltip.tsx'
import { allTerminalIds, paneActiveTerminalId, paneTerminalIds, terminalPaneIds } from './layout-edits.ts'
import { TerminalTabs } from './TerminalTabs.tsx'
import type { TerminalTask, TerminalTaskState } from './terminal-task.ts'

export interface TerminalPaneViewProps {
  active: boolean
  pane: TerminalPane
  state: TerminalTaskState
  task: TerminalTask
}

/** What is pressed there says itself which pane it means, or means none. */
const OWN_PRESSES = '[data-terminal-pane-actions], [data-terminal-tab-close], [data-terminal-tab-rename]'

/** Terminals as tabs, of which one is shown. */
export function TerminalPaneView({ active, pane, state, task }: TerminalPaneViewProps) {
  const { layout, statuses } = state
  const isActivePane = layout.activePaneId === pane.id
  const shownId = paneActiveTerminalId(pane)
  const activate = ({ target }: SyntheticEvent) => {
    if (!(target as Element).closest(OWN_PRESSES)) task.focusPane(pane.id)
  }
  return (
    <section
      aria-label={task.titleOf(state, shownId)}
      className="flex min-h-0 min-w-0 flex-1 flex-col"
      onFocus={activate}
      onPointerDown={activate}
    >
      <div className="flex h-8 shrink-0 items-center gap-1 border-b bg-background pr-1">
        <TerminalTabs isActivePane={isActivePane} pane={pane} state={state} task={task} />
        {isActivePane && <PaneActions pane={pane} state={state} task={task} />}
      </div>
      {paneTerminalIds(pane).map(id => (
        <TerminalSessionView
          key={id}
          hasEnded={statuses[id] === 'exited'}
          id={id}
          isInFront={active && isActivePane && id === shownId}
          isShown={id === shownId}
          task={task}
        />
      ))}
    </section>
  )
}

function PaneActions({ pane, state, task }: Omit<TerminalPaneViewProps, 'active'>) {
  const { root } = state.layout
  const title = task.titleOf(state, paneActiveTerminalId(pane))
  const tooMany =
    allTerminalIds(root).length >= LIMITS.sessions
      ? `Maximum of ${LIMITS.sessions} terminal sessions reached`
      : undefined
  const noTab =
    paneTerminalIds(pane).length >= LIMITS.tabsPerPane
      ? `Maximum of ${LIMITS.tabsPerPane} tabs in this pane reached`
      : tooMany
  const noSplit =
    terminalPaneIds(root).length >= LIMITS.panes ? `Maximum of ${LIMITS.panes} panes reached` : tooMany
  return (
    <div className="flex shrink-0 items-center text-muted-foreground" data-terminal-pane-actions>
      <PaneAction
        hint="New terminal tab"
        label={`New terminal tab in ${title} pane`}
        refusal={noTab}
        onClick={() => task.addTab(pane.id)}
      >
        <PlusIcon />
      </PaneAction>
      <PaneAction
        hint="Split right"
        label={`Split ${title} right`}
        refusal={noSplit}
        onClick={() => task.split(pane.id, 'horizontal')}
      >
        <SquareSplitHorizontalIcon />
      </PaneAction>
      <PaneAction
        hint="Split down"
        label={`Split ${title} down`}
        refusal={noSplit}
        onClick={() => task.split(pane.id, 'vertical')}
      >
        <SquareSplitVerticalIcon />
      </PaneAction>
    </div>
  )
}

function PaneAction({
  children,
  hint,
  label,
  onClick,
  refusal,
}: {
  children: ReactNode
  hint: string
  label: string
  onClick: () => void
  refusal: string | undefined
}) {
  return (
    <Tooltip>
      {/* Around the button: one that is disabled hears no pointer, and has to say why. */}
      <TooltipTrigger asChild>
        <span className="flex">
          <Button
            aria-disabled={refusal !== undefined}
            aria-label={label}
            size="icon-sm"
            variant="ghost"
            onClick={refusal === undefined ? onClick : undefined}
          >
            {children}
          </Button>
        </span>
      </TooltipTrigger>
      <TooltipContent>{refusal ?? hint}</TooltipContent>
    </Tooltip>
  )
}

function TerminalSessionView({
  hasEnded,
  id,
  isInFront,
  isShown,
  task,
}: {
  hasEnded: boolean
  id: string
  isInFront: boolean
  isShown: boolean
  task: TerminalTask
}) {
  const container = useRef<HTMLDivElement>(null)
  // Before it offers to take the keyboard.
  useLayoutEffect(
    () => (container.current ? task.sessions.attachTerminalSession(id, container.current) : undefined),
    [id, task],
  )
  useTakesLetters(isInFront, {
    element: () => container.current,
    focus: () => task.sessions.focus(id),
  })
  return (
    <div
      className={cn('relative min-h-0 flex-1 bg-background py-1 pl-2', !isShown && 'hidden')}
      role="tabpanel"
      id={`${id}.panel`}
      aria-labelledby={`${id}.tab`}
    >
      <div ref={container} className="terminal-view size-full overflow-hidden" />
      {hasEnded && (
        <Button
          className="absolute right-4 bottom-3 shadow-floating"
          onClick={() => task.sessions.restartTerminalSession(id)}
        >
          Restart
        </Button>
      )}
    </div>
  )
}
