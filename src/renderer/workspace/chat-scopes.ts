import {
  type ChatScopeKey,
  chatScopeKey,
  chatScopeKeyForTask,
  fileChatScopeKey,
} from '../../shared/tasks/chat-scope.ts'
import { groupOfTask, groupProjectId } from '../../shared/tasks/task-groups.ts'
import type { TaskGroup, WorkspaceTab } from '../../shared/workspace-record.ts'
import type { WorkspaceFileRef } from '../base/window-events.ts'

/** What is in view, as far as a chat beside it is concerned. */
export interface ChatView {
  activeGroup: TaskGroup | null
  activeTab: WorkspaceTab | null
  /** The file that is being looked at, while no Task and no group is in view. */
  selectedFile: WorkspaceFileRef | null
  workspaceGroups: readonly TaskGroup[]
  workspaceTabs: readonly WorkspaceTab[]
}

/** Where selections of a surface belong. */
export function contextScopeOfView(view: ChatView): ChatScopeKey | undefined {
  const { activeGroup, activeTab, selectedFile, workspaceGroups, workspaceTabs } = view
  if (selectedFile) return fileChatScopeKey(selectedFile)
  if (activeGroup)
    return chatScopeKey(activeGroup, groupProjectId(activeGroup, workspaceTabs), activeGroup.id)
  return activeTab ? chatScopeKeyForTask(activeTab, workspaceGroups, workspaceTabs) : undefined
}

/** The chat that the view has beside it. A chat has none, and a start page outside groups neither. */
export function chatScopeOfView(view: ChatView): ChatScopeKey | undefined {
  const { activeTab, workspaceGroups } = view
  if (activeTab?.kind === 'agent') return undefined
  if (activeTab?.kind === 'new-tab' && !groupOfTask(workspaceGroups, activeTab.id)) return undefined
  return contextScopeOfView(view)
}

export function chatOpenStateKey(
  workspacePath: string | null,
  scope: ChatScopeKey | undefined,
): string | undefined {
  return scope === undefined ? undefined : JSON.stringify([workspacePath, scope])
}

export interface ChatAttachmentFile {
  filename: string
  mediaType: string
  type: 'file'
  url: string
}

/** The images and PDFs among what a view hands to the chat, each whole in its address. */
export function pickChatAttachmentFiles(files: unknown): ChatAttachmentFile[] {
  if (!Array.isArray(files)) return []
  return files.flatMap(file => {
    if (typeof file !== 'object' || file === null) return []
    const { filename, mediaType, type, url } = file as Record<string, unknown>
    if (type !== 'file' || typeof filename !== 'string') return []
    if (typeof mediaType !== 'string' || typeof url !== 'string') return []
    const isAccepted = mediaType.startsWith('image/') || mediaType === 'application/pdf'
    return isAccepted && url.startsWith(`data:${mediaType};base64,`)
      ? [{ filename, mediaType, type, url }]
      : []
  })
}
