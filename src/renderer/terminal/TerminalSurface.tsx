/*
 * Shows a terminal Task, or an offer to start it while it hasn't begun on this computer. Once
 * begun, a single TerminalTask holds the state, and the layout tree in that state is drawn
 * recursively: splits become resizable panel groups, and the leaves become panes. A dragged
 * boundary is reported to the task rather than kept here.
 */
import '@xterm/xterm/css/xterm.css'
import './terminal.css'
import { useEffect, useRef, useState } from 'react'
import type { TerminalLayoutNode, TerminalSplit } from '../../shared/terminal-layout.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { useStoreValue } from '../base/value-store.ts'
import { ResizableHandle, ResizablePanel, ResizablePanelGroup } from '../controls/resizable.tsx'
import type { SurfaceProps } from '../surface/surface-props.ts'
import { UnbegunTask } from '../surface/UnbegunTask.tsx'
import { WorkspaceTabHeader } from '../surface/WorkspaceTabHeader.tsx'
import { useBegunOnThisComputer } from '../tasks/begun-tasks.ts'
import { TerminalPaneView } from './TerminalPaneView.tsx'
import { TerminalTask, type TerminalTaskState } from './terminal-task.ts'

/** A Task of kind `terminal`: the user's own shell, in panes and tabs. */
export function TerminalSurface({ active, tab }: Pick<SurfaceProps, 'active' | 'tab'>) {
  const isBegun = useBegunOnThisComputer(tab.id)
  return (
    <>
      <WorkspaceTabHeader tab={tab} />
      {isBegun ? (
        <TerminalPanes active={active} tab={tab} />
      ) : (
        <UnbegunTask
          action="Start terminal"
          active={active}
          tab={tab}
          text="This terminal hasn't run on this computer yet."
        />
      )}
    </>
  )
}

function TerminalPanes({ active, tab }: { active: boolean; tab: WorkspaceTab }) {
  const frame = useRef<HTMLElement>(null)
  // The initializer runs once per mount, so later renders share the same task. It sees only the
  // first `tab`; a changed title reaches the task through the effect below.
  const [task] = useState(
    () =>
      new TerminalTask(tab, sessionId => {
        // The id stands inside a quoted selector, so quotes or backslashes in it have to be
        // escaped. Nothing is focused while that tab is being renamed, because its button is then
        // replaced by an input.
        frame.current?.querySelector<HTMLElement>(`[data-terminal-tab="${CSS.escape(sessionId)}"]`)?.focus()
      }),
  )
  useEffect(() => {
    task.taskTitle = tab.title
  }, [tab.title, task])
  useEffect(() => () => task.dispose(), [task])
  const state = useStoreValue(task.state)
  return (
    <section
      ref={frame}
      aria-label="Terminals"
      className="flex min-h-0 flex-1 bg-background"
      // A boundary takes the keyboard when it is dragged, and leaves it nowhere afterwards.
      onBlur={({ relatedTarget, target }) => {
        // No `relatedTarget` means that focus went to no other element. Moving on from a boundary
        // to a real control with the Tab key is left alone.
        if (!relatedTarget && target.role === 'separator') task.returnToTerminal()
      }}
    >
      <TerminalNode active={active} node={state.layout.root} state={state} task={task} />
    </section>
  )
}

interface TerminalNodeProps {
  active: boolean
  node: TerminalLayoutNode
  state: TerminalTaskState
  task: TerminalTask
}

function TerminalNode({ node, ...props }: TerminalNodeProps) {
  // The key is the node's id, so another split that comes to stand in the same place mounts a new
  // group, with its own default sizes.
  return node.type === 'split' ? (
    <TerminalSplitView key={node.id} node={node} {...props} />
  ) : (
    <TerminalPaneView key={node.id} pane={node} {...props} />
  )
}

const SMALLEST_PANEL = { horizontal: '320px', vertical: '112px' }

function TerminalSplitView({ node, ...props }: TerminalNodeProps & { node: TerminalSplit }) {
  const { direction, first, id, second, sizes } = node
  const [firstPanel, secondPanel] = [`${id}.first`, `${id}.second`]
  const minSize = SMALLEST_PANEL[direction]
  return (
    <ResizablePanelGroup
      defaultLayout={{ [firstPanel]: sizes[0], [secondPanel]: sizes[1] }}
      orientation={direction}
      onLayoutChanged={(layout, { isUserInteraction }) => {
        // Only the user's own drags are stored, not layouts that the group settles by itself. A
        // missing or zero size is dropped too.
        const [size, rest] = [layout[firstPanel], layout[secondPanel]]
        if (isUserInteraction && size && rest) props.task.resizeSplit(id, [size, rest])
      }}
    >
      <ResizablePanel className="flex" id={firstPanel} minSize={minSize}>
        <TerminalNode node={first} {...props} />
      </ResizablePanel>
      <ResizableHandle
        aria-label={direction === 'horizontal' ? 'Resize terminal columns' : 'Resize terminal rows'}
      />
      <ResizablePanel className="flex" id={secondPanel} minSize={minSize}>
        <TerminalNode node={second} {...props} />
      </ResizablePanel>
    </ResizablePanelGroup>
  )
}
