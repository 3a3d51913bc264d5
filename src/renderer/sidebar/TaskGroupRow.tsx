/*
 * Draws the row of a task group: icon, title, buttons on hover and the agents' status, or an input
 * in their place while the group is renamed. Place and selection come in as props. Title drafts,
 * the open menu, the reveal of a new group and the drag are read from shared stores, each narrowed
 * to this group. The row has no click, key or drag handler of its own and shows its id and state
 * through data and ARIA attributes. `AddToGroupMenu` supplies the "+" that creates or imports into
 * the group.
 */
import { ChevronRightIcon, FileInputIcon, PinIcon, XIcon } from 'lucide-react'
import { memo } from 'react'
import { groupOrderNodeId } from '../../shared/tasks/sidebar-order.ts'
import type { TabKind, TaskGroup } from '../../shared/workspace-record.ts'
import { logFailure } from '../base/log-failure.ts'
import { useStoreValue } from '../base/value-store.ts'
import type { AgentSessionStatus } from '../base/window-events.ts'
import { AnimatedTitleLabel } from '../controls/animated-title-label.tsx'
import { cn } from '../controls/cn.ts'
import { DropdownMenuItem, DropdownMenuSeparator } from '../controls/dropdown-menu.tsx'
import { gapHitAreaClass } from '../controls/tree/row-gap.ts'
import { openImportFileDialog } from '../files/open-links.ts'
import { AgentStatusBadge } from '../icons/AgentStatus.tsx'
import { TaskGroupFolderIcon } from '../icons/TabIcon.tsx'
import { NEW_TASK_MENU_ITEMS, type NewTaskMenuItem } from '../icons/task-kinds.ts'
import { TitleInput } from '../surface/TitleInput.tsx'
import { requestDeleteGroup } from '../tasks/archive-tasks.ts'
import { createWorkspaceTab } from '../tasks/create-task.ts'
import { groupRevealStage, groupReveals } from '../tasks/group-reveal.ts'
import { setGroupPinned } from '../tasks/group-tasks.ts'
import { useTitleDraft } from '../workspace/title-drafts.ts'
import { clearRenameRequest } from '../workspace/workspace-store.ts'
import { RevealedTitle } from './RevealedTitle.tsx'
import { PlusMenu } from './SidebarCreateMenu.tsx'
import {
  sidebarDropTargetClass,
  sidebarRowActionsClass,
  sidebarRowClass,
  sidebarRowMarkedClass,
  sidebarRowQuietClass,
} from './sidebar-row.ts'
import { TaskRowHoverAction, type TaskTreeRowState } from './TaskRow.tsx'
import { taskDrag } from './task-drag.ts'
import { taskMenuNode } from './task-menu.ts'

export interface TaskGroupRowProps extends TaskTreeRowState {
  agentStatus: AgentSessionStatus | undefined
  group: TaskGroup
  isExpanded: boolean
  /**
   * While true, the input replaces title, buttons and status badge, and the tooltip is dropped. It
   * ends when the input is done and clears the request in the workspace store.
   */
  renaming: boolean
}

/** A title that goes on below the buttons fades out before them, as long as they show. */
const TITLE_END_CLASS = cn(
  'group-focus-within/row:[mask-image:linear-gradient(to_left,transparent,black_2rem)]',
  'group-hover/row:[mask-image:linear-gradient(to_left,transparent,black_2rem)]',
  'group-data-task-context-open/row:[mask-image:linear-gradient(to_left,transparent,black_2rem)]',
)

/** The row of a Task group, above its Tasks. */
export const TaskGroupRow = memo(function TaskGroupRow({
  agentStatus,
  coversFollowingGap,
  coversPrecedingGap,
  group,
  isExpanded,
  isSelected,
  isTabStop,
  level,
  renaming,
}: TaskGroupRowProps) {
  // The group goes by two identities: this id in the menu and drag stores and in the DOM, `target`
  // for title drafts and rename requests.
  const nodeId = groupOrderNodeId(group.id)
  const target = { kind: 'group', id: group.id } as const
  // The row shows the draft while one is being typed, but the input below starts from the stored
  // `group.title`.
  const title = useTitleDraft(target, group.title)
  const isMenuOpen = useStoreValue(taskMenuNode, open => open === nodeId)
  // Undefined means that no reveal is running, and the ordinary label is used. A number goes to
  // `RevealedTitle`, which shows a grey bar below 3, the letters from 3 and the wave from 4.
  const stage = useStoreValue(groupReveals, reveals => groupRevealStage(reveals, group.id))
  // Takes the pointer away from the row until its title is visible: at stage 2 it can't be
  // clicked, at stage 3 it can. Without a `link` the comparison is simply false.
  const isOpening = useStoreValue(groupReveals, ({ link }) => link?.groupId === group.id && link.stage < 3)
  // True only if the drop would go into this group. A hover that resolves to another indicator
  // leaves the row unmarked, even when it lies over it.
  const isDropTarget = useStoreValue(taskDrag, ({ hover }) => {
    const resolution = hover?.resolution
    return resolution?.indicator === 'group' && resolution.targetNodeId === nodeId
  })
  // Spreading undefined adds nothing, so the two attributes come and go together.
  const dropAttributes = isDropTarget
    ? { 'data-sidebar-tree-drop-target': 'direct', 'data-task-drop-target': 'direct' }
    : undefined
  // One background wins: drop target before marked before quiet, so a selected row under a drag
  // looks like a target only. `isMenuOpen || undefined` matters because React would write `false`
  // out as an attribute, and the `group-data-task-context-open` classes react to its mere
  // presence. The last button depends on the pin: a pinned group offers unpinning, and deletion
  // takes its place once the pin is gone.
  return (
    <div
      {...dropAttributes}
      aria-expanded={isExpanded}
      aria-level={level}
      aria-selected={isSelected}
      aria-label={renaming ? `Rename ${title}` : title}
      className={cn(
        'group/row',
        sidebarRowClass,
        'pr-14',
        isDropTarget
          ? sidebarDropTargetClass
          : isMenuOpen || isSelected
            ? sidebarRowMarkedClass
            : sidebarRowQuietClass,
        gapHitAreaClass({ coversFollowingGap, coversPrecedingGap }),
        isOpening && 'pointer-events-none',
      )}
      data-task-context-open={isMenuOpen || undefined}
      data-task-node-id={nodeId}
      role="treeitem"
      tabIndex={isTabStop ? 0 : -1}
      title={renaming ? undefined : title}
    >
      <span className="relative mx-0.5 size-4 shrink-0" data-task-group-leading-icon="">
        <TaskGroupFolderIcon className="absolute inset-0 size-4 transition-opacity duration-200 in-data-dez-theme-dark:[filter:brightness(0)_invert()_opacity(75%)] group-hover/row:opacity-0 group-data-dragging/tasks:opacity-100" />
        <ChevronRightIcon
          aria-hidden
          className={cn(
            'absolute inset-0 size-4 opacity-0 transition-[opacity,rotate] duration-200 group-hover/row:opacity-100 group-data-dragging/tasks:opacity-0',
            isExpanded && 'rotate-90',
          )}
          data-group-chevron=""
        />
      </span>
      {renaming ? (
        <TitleInput target={target} title={group.title} onDone={() => clearRenameRequest(target)} />
      ) : (
        <>
          {stage === undefined ? (
            <AnimatedTitleLabel
              className={cn('flex-1 text-left', TITLE_END_CLASS)}
              labelKey={String(group.labelCheckedAt ?? '')}
              title={title}
            />
          ) : (
            <RevealedTitle stage={stage} title={title} />
          )}
          <span
            aria-hidden="true"
            className={cn(
              'pointer-events-none absolute inset-y-0 right-0 w-20 rounded-r-(--dez-sidebar-row-radius)',
              'bg-linear-to-r from-transparent to-white/25 transition-opacity duration-150 dark:to-white/5',
              !isMenuOpen && 'opacity-0',
            )}
            data-task-hover-actions-scrim=""
          />
          <span className={sidebarRowActionsClass}>
            <AddToGroupMenu group={group} isShown={isMenuOpen} />
            <TaskRowHoverAction
              icon={group.pinned ? <PinIcon className="fill-current" /> : <XIcon />}
              isShown={isMenuOpen}
              label={`${group.pinned ? '取消置顶' : '删除'}${group.title}`}
              onClick={() =>
                group.pinned
                  ? setGroupPinned(group.id, false)
                  : logFailure('Failed to delete the group.', requestDeleteGroup(group.id))
              }
            />
          </span>
          <AgentStatusBadge
            className={cn('group-hover/row:opacity-0', isMenuOpen && 'opacity-0')}
            status={agentStatus}
          />
        </>
      )}
    </div>
  )
})

/**
 * The "+" of a group's row. `isShown` keeps it visible while the row's menu is open, even after
 * the pointer has left, and `tabIndex` -1 keeps it out of the tab order, where the row itself is
 * the stop.
 */
function AddToGroupMenu({ group, isShown }: { group: TaskGroup; isShown: boolean }) {
  const create = (kind: TabKind) => {
    // `as const` keeps the source as the literal 'task'. In an object declared on its own it would
    // widen to string.
    const options = { renameAfterCreate: true, source: 'task' as const }
    // The menu entry doesn't wait for the promise. `logFailure` gets it together with the message
    // for a failure.
    logFailure('Failed to create task resource.', createWorkspaceTab(kind, group.id, options))
  }
  // Each call gives an array in a place of its own, so a kind has to be unique within one list,
  // not across both.
  const items = (list: readonly NewTaskMenuItem[]) =>
    list.map(({ icon: Icon, kind, label }) => (
      <DropdownMenuItem key={kind} onSelect={() => create(kind)}>
        <Icon />
        {label}
      </DropdownMenuItem>
    ))
  // The import gets the whole group, the created tabs only its id.
  return (
    <PlusMenu
      className={cn(isShown && 'opacity-100')}
      data-task-group-create-resource=""
      label={`向${group.title}添加资源`}
      tabIndex={-1}
    >
      {items(NEW_TASK_MENU_ITEMS.content)}
      <DropdownMenuSeparator />
      {items(NEW_TASK_MENU_ITEMS.tools)}
      <DropdownMenuSeparator />
      <DropdownMenuItem
        onSelect={() => logFailure('Failed to open the import dialog.', openImportFileDialog(group))}
      >
        <FileInputIcon />
        Import file
      </DropdownMenuItem>
    </PlusMenu>
  )
}
