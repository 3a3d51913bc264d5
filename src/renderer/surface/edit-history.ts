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
  const around = [...histories].filter(({ element }) => element()?.contains(focused))
  if (around.length > 0) return innermost(around)
  if (focused instanceof HTMLElement && focused.isContentEditable) return undefined
  const inView = [...histories].filter(({ element }) =>
    element()?.checkVisibility({ visibilityProperty: true }),
  )
  return inView.find(({ element }) => !inView.some(other => isAround(other, element())))
}

function isAround({ element }: EditHistory, inner: Element | null | undefined): boolean {
  return inner != null && element() !== inner && Boolean(element()?.contains(inner))
}

/** A table inside a document has a history of its own. */
function innermost(around: readonly EditHistory[]): EditHistory | undefined {
  return around.find(one => !around.some(other => isAround(one, other.element())))
}

export function runEditCommand(command: EditCommand): void {
  const history = historyInUse(document.activeElement)
  if (history) history[command]()
  else document.execCommand(command)
}
