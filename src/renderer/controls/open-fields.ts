import { TEXT_FIELDS } from './stray-presses.ts'

/** Terminals tell their programs who has the keyboard. */
const FIELDS = `:is(${TEXT_FIELDS}):not(.xterm *)`

/**
 * A name, a cell or a topic ends when its field is left. Who looks into another program, to copy the name there, hasn't left
 * it: the field hears nothing, and he finds it as it was, with what is selected in it. So whoever listens to `blur` hears of
 * those alone who have gone on in Corvana. `onGone` tells that a web page or a small window has the keyboard, for which the
 * page is left in the same way. The answered function ends it.
 */
export function keepFieldsOpen(onGone: (tell: () => void) => () => void): () => void {
  const listeners = new AbortController()
  const options = { capture: true, signal: listeners.signal }
  /** The window has lost the keyboard, and this field would have it. */
  let left: Element | undefined
  let isGone = false
  let isTelling = false

  const tell = () => {
    const field = left
    left = undefined
    if (!field?.isConnected) return
    isTelling = true
    field.dispatchEvent(new FocusEvent('blur'))
    field.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
    window.dispatchEvent(new FocusEvent('blur'))
    isTelling = false
  }
  const leave = (event: FocusEvent) => {
    const { activeElement } = document
    const hasKeyboard = document.hasFocus()
    if (hasKeyboard) left = undefined
    if (hasKeyboard || isGone || isTelling || !activeElement?.matches(FIELDS)) return
    // A menu closes with the window, and its field with it.
    const isItsMenu = !(event.target instanceof Element) && activeElement.closest('[role="menu"]')
    if (event.target !== activeElement && !isItsMenu) return
    left = activeElement
    event.stopImmediatePropagation()
  }
  const comeBack = (event: FocusEvent) => {
    if (!(event.target instanceof Element)) {
      isGone = false
      // Something else was given the keyboard meanwhile.
      if (left !== document.activeElement) tell()
    } else if (event.target === left) {
      event.stopImmediatePropagation()
      if (event.type === 'focusin') left = undefined
    }
  }
  for (const type of ['blur', 'focusout'] as const) window.addEventListener(type, leave, options)
  for (const type of ['focus', 'focusin'] as const) window.addEventListener(type, comeBack, options)
  // Who closes the window has left it as well.
  window.addEventListener(
    'beforeunload',
    event => {
      // The page asks once more when all is saved: the same name would be given anew.
      if ('isOverdue' in event) return
      if (document.activeElement?.matches(FIELDS)) left = document.activeElement
      tell()
    },
    options,
  )
  const stop = onGone(() => {
    isGone = true
    tell()
  })
  return () => {
    listeners.abort()
    stop()
  }
}
