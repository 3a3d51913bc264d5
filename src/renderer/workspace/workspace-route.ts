import { endTurn } from '../base/keyboard.ts'
import { ValueStore } from '../base/value-store.ts'
import type { CanvasSearch } from './canvas-search.ts'

/** The router knows all pages that lie over the workspace, and a module that they use can't import it back. */
interface WorkspaceRouter {
  /** False while another page lies over it. */
  isShown: () => boolean
  /** Leaves that page. */
  show: () => Promise<void>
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
 * Turns the workspace page to something else, which is there before the next key. A page that lies over it, such as
 * Settings, stays.
 */
export function showCanvas(search: CanvasSearch): void {
  canvasSearchStore.set(search)
  endTurn()
}

/** Leaves the page that lies over the workspace. */
export async function returnToWorkspace(): Promise<void> {
  try {
    if (!router.isShown()) await router.show()
  } catch (error) {
    console.warn('Failed to return to the workspace.', error)
  }
}
