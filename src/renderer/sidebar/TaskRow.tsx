import { PinIcon, XIcon } from 'lucide-react'
import { type KeyboardEvent, memo, useEffect, useRef, useState } from 'react'
import { isPlaceholderDocumentTitle } from '../../shared/document/index.ts'
import { shownTaskTitle, tabFileDescriptor } from '../../shared/tasks/task-model.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { cn } from '../controls/cn.ts'
import { requestClose } from '../shell/close-task.ts'
import { setTaskPinned } from '../shell/group-tasks.ts'
import { logged } from '../shell/logged.ts'
import { selectTask } from '../shell/show-task.ts'
import { titleTargetOf } from '../shell/WorkspaceTabHeader.tsx'
import { clearRenameRequest } from '../shell/workspace-store.ts'
import { sidebarRowActionClass, sidebarRowClass, sidebarRowSelectedClass } from './sidebar-row.ts'
import { TabIcon } from './TabIcon.tsx'
import { SidebarIconSlot } from './TasksSectionControls.tsx'
import { TitleInput } from './TitleInput.tsx'
import { useTitleDraft } from './title-drafts.ts'

/** One Task in the sidebar. */
export const TaskRow = memo(function TaskRow({
  isActive,
  isGrouped = false,
  isTabStop,
  renameRequested,
  tab,
}: {
  isActive: boolean
  isGrouped?: boolean
  /** Tab leads into the list at this row; the arrow keys go on from there. */
  isTabStop: boolean
  renameRequested: boolean
  tab: WorkspaceTab
}) {
  const target = titleTargetOf(tab)
  const committed = shownTaskTitle(tab)
  const title = useTitleDraft(target, committed) || 'Untitled'
  const [renaming, setRenaming] = useState(renameRequested)
  if (renameRequested && !renaming) setRenaming(true)
  const element = useRef<HTMLDivElement>(null)
  // Also a Task that was shown by the keyboard, or by the last run, has its row in view.
  useEffect(() => {
    if (isActive) element.current?.scrollIntoView({ block: 'nearest' })
  }, [isActive])
  const file = tabFileDescriptor(tab)
  const icon = (
    <SidebarIconSlot compact>
      <TabIcon tab={{ ...tab, fileName: file && tab.title, fileType: file?.fileType }} />
    </SidebarIconSlot>
  )

  function endRenaming() {
    setRenaming(false)
    clearRenameRequest({ kind: 'tab', id: tab.id })
  }
  function close() {
    logged('Failed to close the Task.', requestClose(tab.id))
  }

  const rowClass = cn(
    sidebarRowClass,
    isActive && sidebarRowSelectedClass,
    isGrouped && 'ml-[13px] w-[calc(100%-13px)]',
  )
  if (renaming) {
    return (
      <div
        ref={element}
        aria-selected={isActive}
        className={rowClass}
        data-task-node-id={`tab:${tab.id}`}
        role="treeitem"
        tabIndex={-1}
      >
        {icon}
        <TitleInput
          canBeEmpty={tab.kind === 'browser'}
          deferFocus
          label={committed || 'Untitled'}
          placeholder="Untitled"
          target={target}
          title={tab.kind === 'document' && isPlaceholderDocumentTitle(committed) ? '' : committed}
          onDone={endRenaming}
        />
      </div>
    )
  }

  function handleKey(event: KeyboardEvent) {
    if (event.target !== event.currentTarget) return
    if (event.key === 'Enter' || event.key === ' ') void selectTask(tab.id)
    else if (event.key === 'F2') setRenaming(true)
    else if (event.key === 'Delete') close()
    else return
    event.preventDefault()
  }

  const actionLabel = `${tab.pinned ? 'Unpin' : 'Close'} ${title}`
  return (
    <div
      ref={element}
      aria-label={title}
      aria-selected={isActive}
      className={cn('group/row relative', rowClass)}
      data-task-node-id={`tab:${tab.id}`}
      role="treeitem"
      tabIndex={isTabStop ? 0 : -1}
      title={title}
      onClick={event => {
        if (event.detail < 2) void selectTask(tab.id)
      }}
      onDoubleClick={() => setRenaming(true)}
      onKeyDown={handleKey}
    >
      {icon}
      <span className="min-w-0 flex-1 truncate">{title}</span>
      <button
        type="button"
        aria-label={actionLabel}
        className={cn(sidebarRowActionClass, '-mr-1')}
        tabIndex={-1}
        title={actionLabel}
        onClick={event => {
          event.stopPropagation()
          if (tab.pinned) setTaskPinned(tab.id, false)
          else close()
        }}
        onDoubleClick={event => event.stopPropagation()}
      >
        {tab.pinned ? <PinIcon className="fill-current" /> : <XIcon />}
      </button>
    </div>
  )
})
