const EDITORS = '[contenteditable=true], textarea'
const ANYTHING = 'input:not([type=hidden], [type=file]), [tabindex="0"]'
/** Some surfaces have no editor; others take a moment until theirs is there. */
const EDITOR_PATIENCE_MS = 1_000
const PATIENCE_MS = 3_000

function fieldOfShownTask(fields: string): HTMLElement | undefined {
  // What lies in a hidden Task isn't marked itself.
  const slot = document.querySelector('#workspace-page-frame section:not([inert], [inert] *)')
  const found = [...(slot?.querySelectorAll<HTMLElement>(fields) ?? [])]
  // The title bar of a Task does other things.
  return found.find(element => !element.closest('header') && element.checkVisibility())
}

/**
 * Puts the keyboard into the Task that was just shown, once its surface is there. Whoever has turned to something else by
 * then stays there.
 */
export function focusShownTask(): void {
  const before = document.activeElement
  const startedAt = performance.now()
  let focused: HTMLElement | undefined
  const tryAgain = () => {
    const { activeElement } = document
    // It has the keyboard for good: neither was it still loading, nor did it belong to the Task shown before.
    if (focused && activeElement === focused) return
    if (activeElement !== before && activeElement !== document.body) return
    const waited = performance.now() - startedAt
    focused =
      fieldOfShownTask(EDITORS) ?? (waited > EDITOR_PATIENCE_MS ? fieldOfShownTask(ANYTHING) : undefined)
    focused?.focus({ preventScroll: true })
    if (waited < PATIENCE_MS) setTimeout(tryAgain, 50)
  }
  tryAgain()
}
