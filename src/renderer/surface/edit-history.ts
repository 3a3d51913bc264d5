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

/** The editor around the keyboard, or the one in view where the user is. */
function historyInUse(focused: Element | null): EditHistory | undefined {
  const around = [...histories].filter(({ element }) => element()?.contains(focused))
  if (around.length > 0) return innermost(around)
  const inView = [...histories].filter(({ element }) => {
    const editor = element()
    const isThere =
      !areaInUse?.isConnected || areaInUse.closest('[inert]') || areaInUse.contains(editor ?? null)
    return isThere && editor?.checkVisibility({ visibilityProperty: true })
  })
  return inView.find(({ element }) => !inView.some(other => isAround(other, element())))
}

function isAround({ element }: EditHistory, inner: Element | null | undefined): boolean {
  return inner != null && element() !== inner && Boolean(element()?.contains(inner))
}

/** A table inside a document has a history of its own. */
function innermost(around: readonly EditHistory[]): EditHistory | undefined {
  return around.find(one => !around.some(other => isAround(one, other.element())))
}

/** One press takes back the last step of the place that the user is in, and nothing beside it. Some have no steps. */
const AREA = '[data-keyboard-area], [data-edit-history="none"]'
/** Noted as it is used: the row of a file that was moved takes the keyboard with it. */
let areaInUse: Element | null = null
const noteUse = ({ target }: Event) => {
  areaInUse = target instanceof Element ? target.closest(AREA) : null
}

/** Text is typed there, which the browser takes back. A box isn't one. */
const TEXT_FIELD = 'input:not([type="checkbox"], [type="radio"]), textarea'

const isField = (element: Element | null): element is HTMLElement =>
  element instanceof HTMLElement && (element.matches(TEXT_FIELD) || element.isContentEditable)

export function runEditCommand(command: EditCommand): void {
  const { activeElement } = document
  const history = activeElement?.matches(TEXT_FIELD) ? undefined : historyInUse(activeElement)
  if (history) history[command]()
  else if (isField(activeElement)) undoTyping(activeElement, command)
}

/** The browser knows only the last typing in the whole page. What was typed elsewhere is put back before anybody hears. */
function undoTyping(field: HTMLElement, command: EditCommand): void {
  let isElsewhere = false
  const look = (event: Event) => {
    isElsewhere ||= event.target !== field
    if (isElsewhere) event.stopImmediatePropagation()
  }
  window.addEventListener('input', look, true)
  document.execCommand(command)
  if (isElsewhere) document.execCommand(command === 'undo' ? 'redo' : 'undo')
  window.removeEventListener('input', look, true)
  if (isElsewhere) field.focus({ preventScroll: true })
}

const COMMANDS: Readonly<Record<string, EditCommand>> = { historyRedo: 'redo', historyUndo: 'undo' }

/** The browser's own keys do the same wherever the keyboard is. */
function keepTypingElsewhere(event: InputEvent): void {
  const command = COMMANDS[event.inputType]
  const { activeElement } = document
  if (!command || event.target === activeElement) return
  event.preventDefault()
  if (!isField(activeElement)) runEditCommand(command)
}

// For as long as the page lives.
window.addEventListener('focusin', noteUse, true)
window.addEventListener('pointerdown', noteUse, true)
window.addEventListener('beforeinput', keepTypingElsewhere, true)
