/*
 * Draws a link to a created Task, from the receipt and the workspace's current tabs. The title
 * follows the workspace as long as the Task is found there. A click sends a window event instead
 * of following the href.
 */
import type { MouseEvent } from 'react'
import { findTask, shownTaskTitle } from '../../../shared/tasks/task-model.ts'
import type { WorkspaceTab } from '../../../shared/workspace-record.ts'
import { sendWindowEvent } from '../../base/window-events.ts'
import { FileIcon } from '../../icons/FileIcon.tsx'
import { useWorkspace } from '../../workspace/workspace-store.ts'
import { type CreatedTaskReceipt, taskPlace } from './activity/created-task.ts'

/**
 * An empty title becomes undefined too, as does a missing tab. The caller falls back with ??,
 * which would keep an empty string and leave the link without a name.
 */
function shownTitleOf(tabs: readonly WorkspaceTab[] | undefined, id: string): string | undefined {
  const tab = tabs && findTask(tabs, id)
  return (tab && shownTaskTitle(tab)) || undefined
}

/** The way to a Task that the agent has made. */
export function CreatedTaskCard({
  receipt: { id, kind, title: firstTitle },
}: {
  receipt: CreatedTaskReceipt
}) {
  // It may have been renamed since.
  const title = useWorkspace(workspace => shownTitleOf(workspace?.tabs, id)) ?? firstTitle
  // Serves both click and auxclick. The latter also fires for the right button, so only the middle
  // one (1) passes. preventDefault comes after that check and keeps the browser from following the
  // href itself.
  const open = (event: MouseEvent) => {
    if (event.type === 'auxclick' && event.button !== 1) return
    event.preventDefault()
    sendWindowEvent('corvana:workspace-open-task', { tabId: id })
  }
  return (
    <div className="chat-markdown">
      <a
        aria-label={`Open ${title}`}
        data-agent-created-task-link="true"
        data-markdown-file-link-layout="block"
        href={`#workspace-task-${encodeURIComponent(id)}`}
        onAuxClick={open}
        onClick={open}
      >
        <FileIcon className="size-4 shrink-0" tabKind={kind} />
        <span data-markdown-file-link-name="">{title}</span>
        <span data-markdown-file-link-path="">{taskPlace(kind)}</span>
      </a>
    </div>
  )
}
