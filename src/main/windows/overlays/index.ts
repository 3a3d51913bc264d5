import { attachToMainWindow } from '../main-window-parts.ts'
import { onQuitAccepted } from '../quit.ts'
import { agentReadinessDialog, registerAgentReadinessDialogMessages } from './agent-readiness-dialog.ts'
import { commandDialog, registerCommandDialogMessages } from './command-dialog.ts'
import { globalTabSearch, registerGlobalTabSearchMessages } from './global-tab-search.ts'
import { imagePreview, registerImagePreviewMessages } from './image-preview.ts'
import { importFileDialog, registerImportFileDialogMessages } from './import-file-dialog.ts'
import { newWorkspaceDialog, registerNewWorkspaceDialogMessages } from './new-workspace-dialog.ts'
import {
  closeOverlayWindows,
  letOverlayWindowsClose,
  type OverlayWindow,
  registerPassedKeys,
} from './overlay-window.ts'
import { registerSaveToFilesDialogMessages, saveToFilesDialog } from './save-to-files-dialog.ts'
import { registerWorkspaceCloseDialogMessages, workspaceCloseDialog } from './workspace-close-dialog.ts'
import { registerWorkspaceContextMenuMessages, workspaceContextMenu } from './workspace-context-menu.ts'

/**
 * Made once the main page stands, in this order, so that the first request finds a loaded page. A window joins when
 * its page exists: an empty one would only cost memory.
 */
const madeAhead: readonly OverlayWindow[] = [
  workspaceContextMenu,
  commandDialog,
  newWorkspaceDialog,
  workspaceCloseDialog,
  agentReadinessDialog,
  globalTabSearch,
  saveToFilesDialog,
  importFileDialog,
  imagePreview,
]

export function installOverlayWindows(): void {
  attachToMainWindow({
    makeAhead: async () => {
      // One after another: all at once they would take the processor from the main window while it opens the project.
      for (const overlay of madeAhead) await overlay.ready()
    },
    // Whatever they ask or offer is for the page that is gone.
    pageGone: closeOverlayWindows,
  })
  onQuitAccepted(letOverlayWindowsClose)
}

export function registerOverlayMessages(): void {
  registerPassedKeys()
  registerCommandDialogMessages()
  registerGlobalTabSearchMessages()
  registerImagePreviewMessages()
  registerNewWorkspaceDialogMessages()
  registerImportFileDialogMessages()
  registerSaveToFilesDialogMessages()
  registerWorkspaceCloseDialogMessages()
  registerAgentReadinessDialogMessages()
  registerWorkspaceContextMenuMessages()
}
