import type { CanvasSearch } from './canvas-search.ts'

/**
 * The way to what the workspace page shows, for code that is no component. The router itself knows all pages, and
 * a module that they use can't import it back.
 */
interface WorkspaceRouter {
  /** The search of the workspace page, also while another page lies over it. */
  search: () => CanvasSearch
  /** False while another page lies over it. */
  isShown: () => boolean
  show: (search: CanvasSearch, options: { replace?: boolean }) => Promise<void>
  /** Changes what the workspace page will show once the page over it is left. */
  showLater: (search: CanvasSearch) => void
}

let router: WorkspaceRouter = {
  search: () => ({}),
  isShown: () => true,
  show: async () => undefined,
  showLater: () => undefined,
}

export function provideWorkspaceRouter(provided: WorkspaceRouter): void {
  router = provided
}

export function currentCanvasSearch(): CanvasSearch {
  return router.search()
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
    else router.showLater(search)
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
