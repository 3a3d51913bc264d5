import type { Page } from 'playwright-core'

/** What went wrong with the keyboard in the current test, whatever that is about. */
export const keyboardFaults: string[] = []

/** Runs in the main window's page, before any script of its own. */
function watchKeys(): void {
  const report = (fault: string) => {
    // The welcome and other pages without a place for letters leave the keyboard to the browser.
    if (!document.querySelector('[data-keyboard-place]')) return
    ;(window as unknown as { reportKeyboardFault(fault: string): void }).reportKeyboardFault(fault)
  }
  const nameOf = (target: EventTarget | null) =>
    target instanceof Element
      ? `<${target.localName}> "${target.ariaLabel ?? target.textContent?.trim().slice(0, 40)}"`
      : 'the document'

  const isEarlyField = (target: EventTarget | null) =>
    target instanceof Element && target.matches('[data-early-keys]')

  /** Where each key has gone down. Those that the page keeps from everybody have ended at the window. */
  const heardBy = new Map<string, WeakRef<EventTarget>>()
  document.addEventListener(
    'keydown',
    ({ code, repeat, target }) => repeat || heardBy.set(code, new WeakRef(target!)),
    true,
  )
  document.addEventListener(
    'keyup',
    ({ code, target }) => {
      const before = heardBy.get(code)?.deref() ?? target
      if (before !== target && !isEarlyField(target))
        report(`${code} went down in ${nameOf(before)} and came up in ${nameOf(target)}.`)
    },
    true,
  )

  /** By a press beside it, or by Escape. */
  let hasLeftText = false
  window.addEventListener('pointerdown', () => (hasLeftText = true), true)
  window.addEventListener('focusin', () => (hasLeftText = false), true)
  /** The last key that has found no place to write in. */
  let stray: WeakRef<KeyboardEvent> | undefined
  window.addEventListener(
    'keydown',
    event => {
      const { code, isTrusted, target } = event
      if (!isTrusted) {
        // The page has led the key on while it was heard, so somebody was there to take it.
        const key = stray?.deref()
        if (key?.code === code && key.eventPhase !== Event.NONE && target !== document.body)
          report(`${code} was typed in ${nameOf(key.target)}, though ${nameOf(target)} was there.`)
        return
      }
      const early = document.querySelector('[data-early-keys]')
      if (early && target !== early)
        report(`${code} was typed in ${nameOf(target)}, and early keys were still waited for.`)
      stray = target === early || (target === document.body && !hasLeftText) ? new WeakRef(event) : undefined
      if (code === 'Escape') hasLeftText = true
    },
    true,
  )
}

export async function watchKeyboard(page: Page): Promise<void> {
  await page.exposeFunction('reportKeyboardFault', (fault: string) => void keyboardFaults.push(fault))
  await page.addInitScript(watchKeys)
  await page.evaluate(watchKeys)
}
