import type { EditCommand } from '../../shared/window-records.ts'

/** The history of one mounted editor, which Undo and Redo of the Edit menu go through while it is on the screen. */
export interface EditHistory extends Record<EditCommand, () => unknown> {
  /** What the editor is drawn in. */
  element: () => Element | null | undefined
}

const histories = new Set<EditHistory>()

/** The answered function ends the offer. */
export function offerEditHistory(history: EditHistory): () => void {
  histories.add(history)
  return () => histories.delete(history)
}

/** A field that is being typed in keeps its own history; else the editor around the keyboard counts, or the one in view. */
function historyInUse(focused: Element | null): EditHistory | undefined {
  if (focused?.matches('input, textarea')) return undefined
  const around = [...histories].find(({ element }) => element()?.contains(focused))
  if (around || (focused instanceof HTMLElement && focused.isContentEditable)) return around
  return [...histories].find(({ element }) => element()?.checkVisibility({ visibilityProperty: true }))
}

export function runEditCommand(command: EditCommand): void {
  const history = historyInUse(document.activeElement)
  if (history) history[command]()
  else document.execCommand(command)
}
