/** A canvas is the application there: its tools are chosen by keys. */
const EDITORS = '[contenteditable=true], textarea, [role=application]'
const ANYTHING = 'input:not([type=hidden], [type=file]), [tabindex="0"]'
const LOADING = '[aria-busy=true], [data-slot=spinner]'
/** A surface that has loaded may still be about to draw its editor. Some have none. */
const EDITOR_PATIENCE_MS = 500
const PATIENCE_MS = 15_000

/** What lies in a hidden Task isn't marked itself. */
const shownSlot = () => document.querySelector('#workspace-page-frame section:not([inert], [inert] *)')

/** The title bar of a Task does other things. */
function fieldIn(slot: Element, fields: string): HTMLElement | undefined {
  const found = [...slot.querySelectorAll<HTMLElement>(fields)]
  return found.find(element => !element.closest('header, [inert]') && element.checkVisibility())
}

/**
 * Puts the keyboard into the Task that was just shown, once its surface is there. Whoever has turned to something else by
 * then stays there.
 */
export function focusShownTask(): void {
  const before = document.activeElement
  const startedAt = performance.now()
  let loadedAt: number | undefined
  let focused: HTMLElement | undefined
  const tryAgain = () => {
    const { activeElement } = document
    // Still there a moment later: it doesn't belong to the Task that was shown before.
    if (focused && activeElement === focused) return
    if (activeElement !== before && activeElement !== document.body) return
    const now = performance.now()
    const slot = shownSlot()
    if (slot && !slot.querySelector(LOADING)) {
      loadedAt ??= now
      const hasNoEditor = now - loadedAt > EDITOR_PATIENCE_MS
      focused = fieldIn(slot, EDITORS) ?? (hasNoEditor ? fieldIn(slot, ANYTHING) : undefined)
      focused?.focus({ preventScroll: true })
    } else loadedAt = undefined
    if (now - startedAt < PATIENCE_MS) setTimeout(tryAgain, 50)
  }
  tryAgain()
}
