/**
 * What the other surfaces use of the main window's shell. `shell` and `sidebar` are two halves of one thing and
 * import each other's files; everyone else comes through here. Overlay windows import the single file that they
 * need, or they would load the whole main window.
 */

export { type ArchiveHandle, agentConversationId } from './agent-session-archive.ts'
export { agentStatuses, isAgentRunning } from './agent-statuses.ts'
export * from './analytics.ts'
export {
  dispatchAgentArchiveRestoreRequest,
  dispatchClosedDraftArchiveRequest,
  trackClosedDraftContentDeleted,
} from './archive-requests.ts'
export { archiveAgentTask, deleteTaskGroup } from './archive-tasks.ts'
export { type CanvasSearch, canvasSearchForTask } from './canvas-search.ts'
export { type ChatAttachmentFile, pickChatAttachmentFiles } from './chat-scopes.ts'
export { closeTask, requestClose } from './close-task.ts'
export {
  type CreateTaskOptions,
  createWorkspaceTab,
  duplicateTask,
  isBegunHere,
  openFileAsTask,
  transformLauncherTab,
} from './create-task.ts'
export { deleteWorkspaceEntries } from './delete-file.ts'
export { flushTaskData, requestFocusFileTask } from './editor-requests.ts'
export { useFileIndex } from './file-index.ts'
export { rebaseTreeEntries } from './file-moves.ts'
export {
  createTaskGroup,
  groupCreatedTasks,
  moveTasks,
  reserveTaskGroupForAgent,
  ungroupTaskGroup,
} from './group-tasks.ts'
export { openImagePreview } from './image-preview.ts'
export { ipc } from './ipc.ts'
export {
  BrowserLogoutPendingError,
  enterGuestMode,
  finishLogin,
  isBrowserLogoutOpen,
  isBrowserLogoutPending,
  isSignedIn,
  isSigningOut,
  signOut,
  startLogin,
  takeLoginCallbacks,
  useLoginSession,
} from './login-session.ts'
export { loadInAdvance } from './on-demand.ts'
export { activateWorkspaceSession, openAndShowWorkspace, openProjectWorkspace } from './open-project.ts'
export { PanelResizeHandle } from './PanelResizeHandle.tsx'
export * from './panel-widths.ts'
export {
  changePinnedFiles,
  followDeletedEntries,
  moveEntries,
  onChangeAround,
  renameFolder,
  settleEditors,
} from './project-files.ts'
export { renameTarget } from './rename-target.ts'
export { saveProjectAsset } from './save-project-asset.ts'
export { openFilePreview, openNewTaskPage, revealTask, selectTask } from './show-task.ts'
export { showTasksSection } from './shown-files.ts'
export type { ChatDockProps, StartPageProps, SurfaceProps } from './surfaces.ts'
export { WorkspaceTabHeader } from './WorkspaceTabHeader.tsx'
export * from './window-events.ts'
export {
  type AgentBridge,
  type PendingChatMessage,
  useOptionalWorkspaceChat,
  useWorkspaceChat,
  type WorkspaceChatContextValue,
} from './workspace-chat.tsx'
export { returnToWorkspace, showCanvas } from './workspace-route.ts'
export {
  getWorkspace,
  getWorkspaceOf,
  type OpenWorkspace,
  useWorkspace,
  wakeTasks,
} from './workspace-store.ts'
