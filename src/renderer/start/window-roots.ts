import type { ComponentType } from 'react'
import {
  loadAgentReadinessDialog,
  loadBrowserOverlay,
  loadCommandDialog,
  loadGlobalTabSearch,
  loadImagePreview,
  loadImportFileDialog,
  loadNewWorkspaceDialog,
  loadSaveToFilesDialog,
  loadWorkspaceCloseDialog,
  loadWorkspaceContextMenu,
} from '../windows/index.ts'

type LoadRoot = () => Promise<ComponentType>

interface WindowRoot {
  /** Absent while the window's page isn't built: the window stays empty, it must not run a second application. */
  load?: LoadRoot
  /** The window is larger than what it shows; the rest lets the main window through. */
  transparent?: true
}

/**
 * One root a window. Each is loaded on demand, so that a small overlay window never loads the canvas and
 * document kits.
 */
const OVERLAY_ROOTS: Record<string, WindowRoot> = {
  'native-command-dialog': { load: loadCommandDialog, transparent: true },
  'native-global-tab-search': { load: loadGlobalTabSearch, transparent: true },
  'native-image-preview': { load: loadImagePreview, transparent: true },
  'native-new-workspace-dialog': { load: loadNewWorkspaceDialog },
  'native-browser-overlay': { load: loadBrowserOverlay, transparent: true },
  'native-import-file-dialog': { load: loadImportFileDialog },
  'native-save-to-files-dialog': { load: loadSaveToFilesDialog },
  'native-workspace-close-dialog': { load: loadWorkspaceCloseDialog },
  'native-agent-readiness-dialog': { load: loadAgentReadinessDialog, transparent: true },
  'native-workspace-context-menu': { load: loadWorkspaceContextMenu },
}

const MAIN_ROOT: WindowRoot = {
  load: () => import('./MainWindowApp.tsx').then(module => module.MainWindowApp),
}

/** The root that a window's address asks for with `corvanaView`; any unknown value means the main window. */
export function windowRootFor(search: string): WindowRoot {
  const view = new URLSearchParams(search).get('corvanaView')
  return view !== null && Object.hasOwn(OVERLAY_ROOTS, view) ? OVERLAY_ROOTS[view]! : MAIN_ROOT
}
