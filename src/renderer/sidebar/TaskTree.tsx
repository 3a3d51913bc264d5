import type { KeyboardEvent } from 'react'
import { groupIdFromOrderNode, tabIdFromOrderNode } from '../../shared/tasks/sidebar-order.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import type { OpenWorkspace } from '../shell/workspace-store.ts'
import { TaskGroupRow } from './TaskGroupRow.tsx'
import { TaskRow } from './TaskRow.tsx'

const ROWS = '[data-task-node-id]'

/** The arrow keys walk the rows; the row that has the focus answers all other keys. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>(ROWS)]
  const index = rows.indexOf(event.target as HTMLElement)
  if (index === -1) return
  const next = { ArrowDown: index + 1, ArrowUp: index - 1, End: rows.length - 1, Home: 0 }[event.key]
  if (next === undefined) return
  event.preventDefault()
  rows[next]?.focus()
}

/** The rows of one zone of the sidebar. */
export function TaskTree({
  label,
  nodeIds,
  workspace,
}: {
  label: string
  nodeIds: readonly string[]
  workspace: OpenWorkspace
}) {
  const { activeTabId, expandedGroupIds, groups, projectId, renameRequest, tabs } = workspace
  const tabsById = new Map(tabs.map(tab => [tab.id, tab]))
  const groupsById = new Map(groups.map(group => [group.id, group]))
  const shownIds = nodeIds.flatMap(nodeId => {
    const group = groupsById.get(groupIdFromOrderNode(nodeId) ?? '')
    return group && expandedGroupIds.has(group.id)
      ? [nodeId, ...group.tabIds.map(id => `tab:${id}`)]
      : [nodeId]
  })
  const activeNode = `tab:${activeTabId}`
  const tabStop = shownIds.includes(activeNode) ? activeNode : shownIds[0]

  const row = (tab: WorkspaceTab, isGrouped: boolean) => (
    <TaskRow
      key={tab.id}
      isActive={tab.id === activeTabId}
      isGrouped={isGrouped}
      isTabStop={tabStop === `tab:${tab.id}`}
      renameRequested={renameRequest?.kind === 'tab' && renameRequest.id === tab.id}
      tab={tab}
    />
  )
  return (
    <div
      aria-label={label}
      className="flex flex-col gap-[var(--dez-sidebar-row-gap,2px)]"
      role="tree"
      onKeyDown={moveFocus}
    >
      {nodeIds.map(nodeId => {
        const group = groupsById.get(groupIdFromOrderNode(nodeId) ?? '')
        if (!group) {
          const tab = tabsById.get(tabIdFromOrderNode(nodeId) ?? '')
          return tab && row(tab, false)
        }
        const isExpanded = expandedGroupIds.has(group.id)
        const members = isExpanded ? group.tabIds.flatMap(id => tabsById.get(id) ?? []) : []
        return (
          <div key={nodeId} className="contents">
            <TaskGroupRow
              group={group}
              isExpanded={isExpanded}
              isTabStop={tabStop === nodeId}
              projectId={projectId}
              renameRequested={renameRequest?.kind === 'group' && renameRequest.id === group.id}
            />
            {members.map(tab => row(tab, true))}
          </div>
        )
      })}
    </div>
  )
}
