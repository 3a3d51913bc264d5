/**
 * What the page's start uses of the small windows over the main one. Each page is a bundle of its own, so that a
 * window loads no more than it shows.
 */
export { cancelThisWindow } from './cancel-window.ts'

export const loadBrowserOverlay = async () =>
  (await import('./BrowserOverlayWindow.tsx')).BrowserOverlayWindow

export const loadWorkspaceContextMenu = async () =>
  (await import('./WorkspaceContextMenuWindow.tsx')).WorkspaceContextMenuWindow

export const loadNewWorkspaceDialog = async () =>
  (await import('./NewWorkspaceDialogWindow.tsx')).NewWorkspaceDialogWindow

export const loadImportFileDialog = async () =>
  (await import('./ImportFileDialogWindow.tsx')).ImportFileDialogWindow

export const loadWorkspaceCloseDialog = async () =>
  (await import('./WorkspaceCloseDialogWindow.tsx')).WorkspaceCloseDialogWindow

export const loadAgentReadinessDialog = async () =>
  (await import('./AgentReadinessDialogWindow.tsx')).AgentReadinessDialogWindow

export const loadImagePreview = async () => (await import('./ImagePreviewWindow.tsx')).ImagePreviewWindow

export const loadCommandDialog = async () => (await import('./CommandDialogWindow.tsx')).CommandDialogWindow

export const loadGlobalTabSearch = async () =>
  (await import('./GlobalTabSearchWindow.tsx')).GlobalTabSearchWindow

export const loadSaveToFilesDialog = async () =>
  (await import('./SaveToFilesDialogWindow.tsx')).SaveToFilesDialogWindow
