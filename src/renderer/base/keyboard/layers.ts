/** What the keyboard can be in: fields, and what lies over the page for a while, as a menu or a dialog. */

export const FIELDS = ':is(input, textarea):not([readonly], :disabled), select, [contenteditable="true"]'

/** They keep the keyboard to themselves, and let go by themselves. A panel may be one within another. */
const LAYERS = ':is([role="menu"], [role="listbox"], [role="dialog"], [role="alertdialog"])'
const CLOSING = `${LAYERS}[data-state="closed"]`
/** They have it also while a list within them closes. Others come up beside a text that goes on. */
const OPENED = `${LAYERS}[data-state="open"]`

export const isUsable = (element: Element | null | undefined): element is Element =>
  element?.isConnected === true && !element.closest('[inert]') && element.checkVisibility?.() !== false

export const layerOf = (element: Element): Element | null => element.closest(LAYERS)

/** It fades out, and has the keyboard only until its end. */
export const isClosing = (element: Element): boolean => element.closest(CLOSING) !== null

export function openLayer(): Element | undefined {
  const at = document.activeElement
  const remaining = at?.closest(CLOSING)?.parentElement ?? at
  return remaining?.closest(LAYERS) ?? [...document.querySelectorAll(OPENED)].findLast(isUsable)
}
