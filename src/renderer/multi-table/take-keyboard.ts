/**
 * Refs for what is typed into. The keyboard goes there the moment that the element is on the page: a key of
 * somebody who types at full speed would be lost in the time that an effect takes.
 */

export function takeKeyboard(element: HTMLElement | null): void {
  element?.focus({ preventScroll: true })
}

export function takeKeyboardAtEnd(element: HTMLInputElement | HTMLTextAreaElement | null): void {
  takeKeyboard(element)
  element?.setSelectionRange(element.value.length, element.value.length)
}

export function takeKeyboardSelecting(element: HTMLInputElement | null): void {
  takeKeyboard(element)
  element?.select()
}

/** The keys that follow are meant for the table as a whole, and for none of its cells. */
export function leaveCells(from: Element): void {
  takeKeyboard(from.closest<HTMLElement>('[data-multi-table-editor]'))
}
