import type { BrowserBridge } from '../../shared/bridge-api.ts'

/** How each of the small windows is left without a choice, for when its page failed and can't offer that itself. */
const CANCEL: Record<string, (browser: BrowserBridge) => Promise<unknown>> = {
  'native-command-dialog': browser => browser.closeCommandDialog(),
  'native-global-tab-search': browser => browser.closeGlobalTabSearch(),
  'native-browser-overlay': browser => browser.closeBrowserFind(),
  'native-image-preview': browser => browser.closeImagePreview(),
  'native-new-workspace-dialog': browser => {
    // Nobody is left who would say that the work is over.
    browser.setNewWorkspaceDialogBusy(false)
    return browser.closeNewWorkspaceDialog()
  },
  'native-import-file-dialog': browser => browser.closeImportFileDialog(),
  'native-save-to-files-dialog': browser => browser.closeSaveToFilesDialog(),
  'native-workspace-close-dialog': browser => browser.completeWorkspaceCloseDialog('cancel'),
  'native-workspace-context-menu': browser => browser.closeWorkspaceContextMenu(),
  'native-agent-readiness-dialog': async browser => {
    const request = await browser.getAgentReadinessDialogRequest()
    if (request) await browser.sendAgentReadinessDialogAction({ action: 'dismiss', ownerId: request.ownerId })
  },
}

/** Answers nothing in the main window, which has its own ways to be closed. */
export function cancelThisWindow(): (() => Promise<void>) | undefined {
  const cancel = CANCEL[new URLSearchParams(window.location.search).get('corvanaView') ?? '']
  if (!cancel) return undefined
  return async () => {
    try {
      await cancel(window.browser)
    } finally {
      // A working page has to be there for the next request.
      window.location.reload()
    }
  }
}
