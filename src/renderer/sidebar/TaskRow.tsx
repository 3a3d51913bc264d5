import { PinIcon, Volume2Icon, VolumeXIcon, XIcon } from 'lucide-react'
import { memo, type ReactNode, useEffect, useRef } from 'react'
import { isPlaceholderDocumentTitle } from '../../shared/document/index.ts'
import { tabOrderNodeId } from '../../shared/tasks/sidebar-order.ts'
import { shownTaskTitle, tabFileDescriptor } from '../../shared/tasks/task-model.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { logFailure } from '../base/log-failure.ts'
import { useStoreValue } from '../base/value-store.ts'
import type { AgentSessionStatus } from '../base/window-events.ts'
import { cn } from '../controls/cn.ts'
import { gapHitAreaClass } from '../controls/tree/row-gap.ts'
import type { TreeItemState } from '../controls/tree/SidebarTree.tsx'
import { AgentStatusBadge } from '../icons/AgentStatus.tsx'
import { AGENT_STATUS_NAMES } from '../icons/agent-status.ts'
import { useFileIconSize } from '../icons/file-icon-size.ts'
import { TitleInput } from '../surface/TitleInput.tsx'
import { requestClose } from '../tasks/close-task.ts'
import { groupReveals } from '../tasks/group-reveal.ts'
import { setTaskPinned } from '../tasks/group-tasks.ts'
import { TaskIcon } from '../tasks/TaskIcon.tsx'
import { titleTargetOf, useTitleDraft } from '../workspace/title-drafts.ts'
import { clearRenameRequest } from '../workspace/workspace-store.ts'
import { browserAudio } from './browser-audio.ts'
import {
  sidebarRowActionClass,
  sidebarRowActionsClass,
  sidebarRowClass,
  sidebarRowMarkedClass,
  sidebarRowQuietClass,
  sidebarRowSelectedClass,
} from './sidebar-row.ts'
import { SidebarIconSlot } from './TasksSectionControls.tsx'
import { taskMenuNode } from './task-menu.ts'

/** What the tree knows of a row by its place. */
export interface TaskTreeRowState extends TreeItemState {
  coversFollowingGap: boolean
  coversPrecedingGap: boolean
}

export interface TaskRowProps extends TaskTreeRowState {
  agentStatus: AgentSessionStatus | undefined
  /** The Task is the one on screen. */
  isActive: boolean
  renaming: boolean
  tab: WorkspaceTab
}

/** One Task in the sidebar. The tree around it answers its clicks and keys. */
export const TaskRow = memo(function TaskRow({
  agentStatus,
  coversFollowingGap,
  coversPrecedingGap,
  isActive,
  isSelected,
  isTabStop,
  level,
  renaming,
  tab,
}: TaskRowProps) {
  const nodeId = tabOrderNodeId(tab.id)
  const target = titleTargetOf(tab)
  const committed = shownTaskTitle(tab)
  const title = useTitleDraft(target, committed) || 'Untitled'
  const isMenuOpen = useStoreValue(taskMenuNode, open => open === nodeId)
  const revealStage = useStoreValue(groupReveals, ({ link }) =>
    link?.sourceTabId === tab.id ? link.stage : undefined,
  )
  const element = useRef<HTMLDivElement>(null)
  // Also a Task that was shown by the keyboard, or by the last run, has its row in view.
  useEffect(() => {
    if (isActive) element.current?.scrollIntoView({ block: 'nearest' })
  }, [isActive])

  const file = tabFileDescriptor(tab)
  const icon = (
    <SidebarIconSlot compact={useFileIconSize() === 16}>
      <TaskIcon tab={{ ...tab, fileName: file && tab.title, fileType: file?.fileType }} />
    </SidebarIconSlot>
  )
  const status = agentStatus && agentStatus !== 'stopped' ? AGENT_STATUS_NAMES[agentStatus] : undefined
  const isMarked = isMenuOpen || isSelected
  return (
    <div
      ref={element}
      aria-current={isActive ? 'page' : undefined}
      aria-level={level}
      aria-selected={isSelected}
      aria-label={renaming ? `Rename ${title}` : status ? `${title}, Agent ${status}` : title}
      className={cn(
        'group/row',
        sidebarRowClass,
        'pr-8',
        isActive ? sidebarRowSelectedClass : isMarked ? sidebarRowMarkedClass : sidebarRowQuietClass,
        gapHitAreaClass({ coversFollowingGap, coversPrecedingGap }),
        level > 1 && 'ml-[13px] w-[calc(100%-13px)]',
        // From the line of its new group into its place below it.
        revealStage !== undefined && 'transition-transform duration-300 ease-[cubic-bezier(0.16,1,0.3,1)]',
        revealStage !== undefined && revealStage < 2 && '-translate-x-[13px] -translate-y-8 transition-none',
      )}
      data-browser-link-group-motion={revealStage === undefined ? undefined : 'source'}
      data-browser-link-group-motion-stage={revealStage}
      data-task-context-open={isMenuOpen || undefined}
      data-task-node-id={nodeId}
      role="treeitem"
      tabIndex={isTabStop ? 0 : -1}
      title={renaming ? undefined : status ? `${title} — Agent ${status}` : title}
    >
      {icon}
      {renaming ? (
        <TitleInput
          canBeEmpty={tab.kind === 'browser'}
          label={committed || 'Untitled'}
          placeholder="Untitled"
          target={target}
          title={tab.kind === 'document' && isPlaceholderDocumentTitle(committed) ? '' : committed}
          onDone={() => clearRenameRequest({ kind: 'tab', id: tab.id })}
        />
      ) : (
        <>
          {tab.kind === 'browser' && <MuteButton tabId={tab.id} title={title} />}
          <span className="min-w-0 flex-1 truncate text-left" dir="auto">
            {title}
          </span>
          <span className={sidebarRowActionsClass}>
            <CloseOrUnpin isMenuOpen={isMenuOpen} tab={tab} title={committed || 'Untitled'} />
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

function CloseOrUnpin({ isMenuOpen, tab, title }: { isMenuOpen: boolean; tab: WorkspaceTab; title: string }) {
  const { id, pinned } = tab
  return (
    <TaskRowHoverAction
      icon={pinned ? <PinIcon className="fill-current" /> : <XIcon />}
      isShown={isMenuOpen}
      label={`${pinned ? 'Unpin' : 'Close'} ${title}`}
      onClick={() =>
        pinned ? setTaskPinned(id, false) : logFailure('Failed to close the Task.', requestClose(id))
      }
    />
  )
}

/** The button at the end of a row. It gives way to a drag. */
export function TaskRowHoverAction({
  icon,
  isShown,
  label,
  onClick,
}: {
  icon: ReactNode
  isShown: boolean
  label: string
  onClick: () => void
}) {
  return (
    <button
      type="button"
      aria-label={label}
      className={cn(sidebarRowActionClass, isShown && 'opacity-100')}
      tabIndex={-1}
      title={label}
      onClick={onClick}
    >
      {icon}
    </button>
  )
}

/** Shows while the page plays sound or is kept from it. */
function MuteButton({ tabId, title }: { tabId: string; title: string }) {
  const audio = useStoreValue(browserAudio, states => states.get(tabId))
  if (!audio?.isAudible && !audio?.isMuted) return null
  const label = `${audio.isMuted ? 'Unmute' : 'Mute'} ${title}`
  const Icon = audio.isMuted ? VolumeXIcon : Volume2Icon
  return (
    <button
      type="button"
      aria-label={label}
      className="focus-ring-inset -mx-1 flex size-5 shrink-0 items-center justify-center rounded-sm hover:bg-sidebar-foreground/10 [&_svg]:size-3.5"
      tabIndex={-1}
      title={label}
      onClick={() =>
        logFailure('Failed to mute the page.', window.browser.setAudioMuted(tabId, !audio.isMuted))
      }
    >
      <Icon />
    </button>
  )
}
