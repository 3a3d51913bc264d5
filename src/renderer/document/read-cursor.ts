import type { EditorView } from 'prosemirror-view'

/** What the kit keeps to itself. */
interface KitView {
  domObserver: { flush: () => void; forceFlush: () => void }
}

/**
 * For who changes what is drawn by himself: the user may be moving the cursor just then. The kit hears of that a moment
 * later, and would set it back.
 */
export function readCursor(view: EditorView): void {
  const { domObserver } = view as unknown as KitView
  domObserver.forceFlush()
  domObserver.flush()
}
