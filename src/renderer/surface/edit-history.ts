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

/**
 * What the user does there has no history, and what is shown beside it isn't meant: a moved file would take back the last
 * typing in a note.
 */
const WITHOUT_HISTORY = '[data-edit-history="none"]'
/** Noted as it is used: the row of a file that was moved takes the keyboard with it. */
let placeInUse: Element | null = null
const noteUse = ({ target }: Event) => {
  placeInUse = target instanceof Element ? target.closest(WITHOUT_HISTORY) : null
}
// For as long as the page lives.
window.addEventListener('focusin', noteUse, true)
window.addEventListener('pointerdown', noteUse, true)

export function runEditCommand(command: EditCommand): void {
  const isInField = document.activeElement?.matches('input, textarea')
  if (placeInUse && !isInField && !placeInUse.closest('[inert]')) return
  const history = historyInUse(document.activeElement)
  if (history) history[command]()
  else document.execCommand(command)
}
