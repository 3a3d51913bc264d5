const isNowhere = () => document.activeElement === document.body

/**
 * A button that can't be pressed while it works loses the keyboard, and whoever came to it by Tab his place. He has both
 * again when it can be pressed, unless he has turned to something else.
 */
export function keepFocusOfDisabled(page: Window): void {
  page.addEventListener('focusout', ({ target }) => {
    if (!(target instanceof HTMLElement) || !target.matches(':disabled')) return
    const observer = new MutationObserver(() => {
      if (target.matches(':disabled')) return
      observer.disconnect()
      if (isNowhere()) target.focus({ preventScroll: true })
    })
    observer.observe(target.closest('fieldset:disabled') ?? target, { attributeFilter: ['disabled'] })
    page.addEventListener('focusin', () => observer.disconnect(), { once: true })
  })
}
