const FIELDS = ['[contenteditable=true]', 'textarea', 'input:not([type=hidden])', '[tabindex="0"]']
const PATIENCE_MS = 3_000

/** What of a Task takes the keyboard. Its title bar does other things. */
function fieldOfShownTask(): HTMLElement | undefined {
  const slot = document.querySelector('#workspace-page-frame section:not([inert])')
  for (const field of FIELDS) {
    const found = [...(slot?.querySelectorAll<HTMLElement>(field) ?? [])].find(
      element => !element.closest('header') && element.checkVisibility(),
    )
    if (found) return found
  }
  return undefined
}

/**
 * Puts the keyboard into the Task that was just shown, once its surface is there. Whoever has turned to something else by
 * then stays there.
 */
export function focusShownTask(): void {
  const before = document.activeElement
  const endsAt = performance.now() + PATIENCE_MS
  const tryAgain = () => {
    if (document.activeElement !== before && document.activeElement !== document.body) return
    const field = fieldOfShownTask()
    if (field) field.focus({ preventScroll: true })
    else if (performance.now() < endsAt) setTimeout(tryAgain, 50)
  }
  tryAgain()
}
