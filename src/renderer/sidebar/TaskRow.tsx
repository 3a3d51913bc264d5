import { PinIcon, XIcon } from 'lucide-react'
import { type KeyboardEvent, memo, useState } from 'react'
import { isPlaceholderDocumentTitle } from '../../shared/document/index.ts'
import { tabFileDescriptor } from '../../shared/tasks/task-model.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { cn } from '../controls/cn.ts'
import { requestClose } from '../shell/close-task.ts'
import { setTaskPinned } from '../shell/group-tasks.ts'
import { logged } from '../shell/logged.ts'
import { selectTask } from '../shell/show-task.ts'
import { canRenameTask, titleTargetOf } from '../shell/WorkspaceTabHeader.tsx'
import { clearRenameRequest } from '../shell/workspace-store.ts'
import { InlineRenameInput } from './InlineRenameInput.tsx'
import { sidebarRowActionClass, sidebarRowClass, sidebarRowSelectedClass } from './sidebar-row.ts'
import { TabIcon } from './TabIcon.tsx'
import { SidebarIconSlot } from './TasksSectionControls.tsx'
import { dispatchTitleDraftEvent, useTitleDraft } from './title-drafts.ts'

export const RENAME_MAX_LENGTH = 80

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
  const title = useTitleDraft(target, tab.title) || 'Untitled'
  const [renaming, setRenaming] = useState(renameRequested)
  if (renameRequested && !renaming) setRenaming(true)
  const file = tabFileDescriptor(tab)
  const icon = (
    <SidebarIconSlot compact>
      <TabIcon tab={{ ...tab, fileName: file && tab.title, fileType: file?.fileType }} />
    </SidebarIconSlot>
  )
  const canRename = canRenameTask(tab)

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
  if (renaming && canRename) {
    const initial = tab.kind === 'document' && isPlaceholderDocumentTitle(tab.title) ? '' : tab.title
    return (
      <div
        aria-selected={isActive}
        className={rowClass}
        data-task-node-id={`tab:${tab.id}`}
        role="treeitem"
        tabIndex={-1}
      >
        {icon}
        <InlineRenameInput
          ariaLabel={`Rename ${tab.title || 'Untitled'}`}
          cancelOnEmptyBlur={tab.kind !== 'browser'}
          commitEmpty={tab.kind === 'browser'}
          deferFocus
          maxLength={RENAME_MAX_LENGTH}
          placeholder="Untitled"
          value={initial}
          onCancel={() => {
            dispatchTitleDraftEvent('corvana:workspace-title-cancel', { target })
            endRenaming()
          }}
          onCommit={text => {
            dispatchTitleDraftEvent('corvana:workspace-title-commit', { target, title: text })
            endRenaming()
          }}
          onDraft={text => dispatchTitleDraftEvent('corvana:workspace-title-draft', { target, title: text })}
        />
      </div>
    )
  }

  function handleKey(event: KeyboardEvent) {
    if (event.target !== event.currentTarget) return
    if (event.key === 'Enter' || event.key === ' ') void selectTask(tab.id)
    else if (event.key === 'F2' && canRename) setRenaming(true)
    else if (event.key === 'Delete') close()
    else return
    event.preventDefault()
  }

  const actionLabel = `${tab.pinned ? 'Unpin' : 'Close'} ${title}`
  return (
    <div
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
      onDoubleClick={() => setRenaming(canRename)}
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
