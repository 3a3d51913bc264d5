import { type FocusEvent, useLayoutEffect, useRef } from 'react'

/** The removal is chosen there, or confirmed. */
const LAYER = ':is([role="alertdialog"], [role="menu"])'

/** A closing layer gives the focus back later, to what is gone by then. */
const isFocusLost = () => {
  const at = document.activeElement
  return !at || at === document.body || at.matches(`:disabled, ${LAYER}[data-state="closed"] *`)
}

const buttonsOf = (entry: Element | undefined) => [...(entry?.querySelectorAll<HTMLElement>('button') ?? [])]

/**
 * A button that takes its entry out of a list takes the focus with it. Who has come there by keyboard goes on at the same
 * button of the next entry; in the field above the list, if none is left or the button was one for all of them.
 */
export function useFocusInList<List extends HTMLElement>() {
  const list = useRef<List>(null)
  const last = useRef<{ button: Element; buttonIndex: number; entryIndex: number }>(undefined)
  const entries = () => [...(list.current?.querySelectorAll('li') ?? [])]

  useLayoutEffect(() => {
    if (!last.current || !isFocusLost()) return
    const { button, buttonIndex, entryIndex } = last.current
    if (button.isConnected && !button.matches(':disabled')) return
    const next = entryIndex < 0 ? undefined : (entries()[entryIndex] ?? entries().at(-1))
    const element = next
      ? (buttonsOf(next)[buttonIndex] ?? buttonsOf(next).at(-1))
      : list.current?.querySelector('input')
    element?.focus()
  })

  return {
    ref: list,
    onBlur({ relatedTarget }: FocusEvent) {
      if (relatedTarget && !relatedTarget.closest(LAYER)) last.current = undefined
    },
    onFocus({ target: button }: FocusEvent) {
      // The focus of an entry's menu comes by here too.
      if (!list.current?.contains(button)) return
      const entryIndex = entries().findIndex(entry => entry.contains(button))
      const buttons: Element[] = buttonsOf(entries()[entryIndex])
      last.current = button.matches(':focus-visible')
        ? { button, buttonIndex: buttons.indexOf(button), entryIndex }
        : undefined
    },
  }
}
