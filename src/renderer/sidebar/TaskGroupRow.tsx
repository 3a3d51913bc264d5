import { ChevronRightIcon, FileInputIcon, PinIcon, PlusIcon, XIcon } from 'lucide-react'
import { type KeyboardEvent, memo, useState } from 'react'
import type { TabKind, TaskGroup } from '../../shared/workspace-record.ts'
import { cn } from '../controls/cn.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../controls/dropdown-menu.tsx'
import { requestDeleteGroup } from '../shell/archive-tasks.ts'
import { createWorkspaceTab } from '../shell/create-task.ts'
import { setGroupPinned } from '../shell/group-tasks.ts'
import { logged } from '../shell/logged.ts'
import { openImportFileDialog } from '../shell/open-links.ts'
import { clearRenameRequest, setGroupExpanded } from '../shell/workspace-store.ts'
import { sidebarRowActionClass, sidebarRowClass } from './sidebar-row.ts'
import { TaskGroupFolderIcon } from './TabIcon.tsx'
import { SidebarIconSlot } from './TasksSectionControls.tsx'
import { TitleInput } from './TitleInput.tsx'
import { NEW_TASK_MENU_ITEMS } from './task-kinds.ts'
import { useTitleDraft } from './title-drafts.ts'

/** The row of a Task group, above its Tasks. */
export const TaskGroupRow = memo(function TaskGroupRow({
  group,
  isExpanded,
  isTabStop,
  projectId,
  renameRequested,
}: {
  group: TaskGroup
  isExpanded: boolean
  isTabStop: boolean
  projectId: string
  renameRequested: boolean
}) {
  const target = { kind: 'group', id: group.id } as const
  const title = useTitleDraft(target, group.title)
  const [renaming, setRenaming] = useState(renameRequested)
  if (renameRequested && !renaming) setRenaming(true)

  function endRenaming() {
    setRenaming(false)
    clearRenameRequest(target)
  }
  const setExpanded = (expanded: boolean) => setGroupExpanded(projectId, group.id, expanded)
  const remove = () => logged('Failed to delete the group.', requestDeleteGroup(group.id))

  if (renaming) {
    return (
      <div
        aria-expanded={isExpanded}
        className={sidebarRowClass}
        data-task-node-id={`group:${group.id}`}
        role="treeitem"
        tabIndex={-1}
      >
        <SidebarIconSlot compact>
          <TaskGroupFolderIcon className="size-4" />
        </SidebarIconSlot>
        <TitleInput deferFocus target={target} title={group.title} onDone={endRenaming} />
      </div>
    )
  }

  function handleKey(event: KeyboardEvent) {
    if (event.target !== event.currentTarget) return
    if (event.key === 'Enter' || event.key === ' ') setExpanded(!isExpanded)
    else if (event.key === 'ArrowRight' && !isExpanded) setExpanded(true)
    else if (event.key === 'ArrowLeft' && isExpanded) setExpanded(false)
    else if (event.key === 'F2') setRenaming(true)
    else if (event.key === 'Delete') remove()
    else return
    event.preventDefault()
    event.stopPropagation()
  }

  const actionLabel = group.pinned ? `取消置顶${group.title}` : `删除${group.title}`
  return (
    <div
      aria-expanded={isExpanded}
      aria-label={title}
      className={cn('group/row', sidebarRowClass)}
      data-task-node-id={`group:${group.id}`}
      role="treeitem"
      tabIndex={isTabStop ? 0 : -1}
      title={title}
      onClick={() => setExpanded(!isExpanded)}
      onKeyDown={handleKey}
    >
      <span className="relative mx-0.5 size-4 shrink-0" data-task-group-leading-icon="">
        <TaskGroupFolderIcon className="absolute inset-0 size-4 transition-opacity duration-200 group-hover/row:opacity-0" />
        <ChevronRightIcon
          aria-hidden
          className={cn(
            'absolute inset-0 size-4 text-muted-foreground opacity-0 transition-[opacity,rotate] duration-200 group-hover/row:opacity-100',
            isExpanded && 'rotate-90',
          )}
          data-group-chevron=""
        />
      </span>
      <span className="min-w-0 flex-1 truncate">{title}</span>
      <AddToGroupMenu group={group} />
      <button
        type="button"
        aria-label={actionLabel}
        className={cn(sidebarRowActionClass, '-mr-1 -ml-1.5')}
        tabIndex={-1}
        title={actionLabel}
        onClick={event => {
          event.stopPropagation()
          if (group.pinned) setGroupPinned(group.id, false)
          else remove()
        }}
      >
        {group.pinned ? <PinIcon className="fill-current" /> : <XIcon />}
      </button>
    </div>
  )
})

function AddToGroupMenu({ group }: { group: TaskGroup }) {
  const label = `向${group.title}添加资源`
  function create(kind: TabKind) {
    const options = { renameAfterCreate: true, source: 'task' as const }
    logged('Failed to create task resource.', createWorkspaceTab(kind, group.id, options))
  }
  const items = (list: readonly (typeof NEW_TASK_MENU_ITEMS.all)[number][]) =>
    list.map(({ icon: Icon, kind, label }) => (
      <DropdownMenuItem key={kind} onSelect={() => create(kind)}>
        <Icon />
        {label}
      </DropdownMenuItem>
    ))
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps presses in the menu from reaching the row
    <span
      className="contents"
      onClick={event => event.stopPropagation()}
      onKeyDown={event => event.stopPropagation()}
    >
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <button
            type="button"
            aria-label={label}
            className={sidebarRowActionClass}
            data-task-group-create-resource=""
            tabIndex={-1}
            title={label}
          >
            <PlusIcon />
          </button>
        </DropdownMenuTrigger>
        {/* The new Task takes the focus for its title. */}
        <DropdownMenuContent align="end" className="w-40" onCloseAutoFocus={event => event.preventDefault()}>
          {items(NEW_TASK_MENU_ITEMS.content)}
          <DropdownMenuSeparator />
          {items(NEW_TASK_MENU_ITEMS.tools)}
          <DropdownMenuSeparator />
          <DropdownMenuItem
            onSelect={() => logged('Failed to open the import dialog.', openImportFileDialog(group))}
          >
            <FileInputIcon />
            Import file
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
    </span>
  )
}
