import { ValueStore } from '../base/value-store.ts'
import type { CanvasSearch } from './canvas-search.ts'

/**
 * The way to what the workspace page shows, for code that is no component. The router itself knows all pages, and
 * a module that they use can't import it back.
 */
interface WorkspaceRouter {
  /** False while another page lies over it. */
  isShown: () => boolean
  show: (search: CanvasSearch, options: { replace?: boolean }) => Promise<void>
}

let router: WorkspaceRouter = {
  isShown: () => true,
  show: async () => undefined,
}

/** What the workspace page shows, also while another page lies over it. */
export const canvasSearchStore = new ValueStore<CanvasSearch>({})

/** Another page, such as Settings, lies over the workspace. */
export const workspaceCovered = new ValueStore(false)

export function provideWorkspaceRouter(provided: WorkspaceRouter): void {
  router = provided
}

export function currentCanvasSearch(): CanvasSearch {
  return canvasSearchStore.get()
}

export function isWorkspaceShown(): boolean {
  return router.isShown()
}

/**
 * Turns the workspace page to something else. A page that lies over it, such as Settings, stays: only who means to
 * leave that one says so. A failure is logged with the given text; the page then stays as it was.
 */
export async function showCanvas(
  search: CanvasSearch,
  failure: string,
  { leaveCover = false, ...options }: { leaveCover?: boolean; replace?: boolean } = {},
): Promise<boolean> {
  try {
    if (leaveCover || router.isShown()) await router.show(search, options)
    else canvasSearchStore.set(search)
    return true
  } catch (error) {
    console.warn(failure, error)
    return false
  }
}

/** Leaves the page that lies over the workspace, which is as it was left. */
export function returnToWorkspace(): Promise<boolean> {
  return showCanvas(currentCanvasSearch(), 'Failed to return to the workspace.', { leaveCover: true })
}
