import { type FocusEvent, useRef } from 'react'

type FocusHandler = (event: Event) => void

interface FocusHandlers {
  onCloseAutoFocus?: FocusHandler
  onOpenAutoFocus?: FocusHandler
}

/** An item of a menu is gone once it has opened something; what stays is the button that the menu belongs to. */
function lastingElement(element: Element | null): Element | null {
  const buttonId = element?.closest('[role="menu"]')?.getAttribute('aria-labelledby')
  const button = buttonId ? document.getElementById(buttonId) : null
  return button && button !== element ? lastingElement(button) : element
}

const isFocusLost = () => document.activeElement === null || document.activeElement === document.body

/**
 * Closing takes a moment. Whoever has turned to something else by its end stays there: keys that are meant for it
 * would otherwise press the button that the overlay belongs to.
 */
export function unlessFocusMoved(onCloseAutoFocus?: FocusHandler): FocusHandler {
  return event => {
    onCloseAutoFocus?.(event)
    if (!isFocusLost()) event.preventDefault()
  }
}

/**
 * An item opens what it names while its menu still keeps the keyboard to itself, and takes it back from a terminal or
 * a field that has just appeared. They get it as soon as the menu lets go.
 */
export function passFocusOn({ currentTarget: menu, relatedTarget: wanted }: FocusEvent<HTMLElement>): void {
  if (!(wanted instanceof HTMLElement) || menu.contains(wanted)) return
  setTimeout(() => {
    const isClosed = !menu.isConnected || menu.dataset.state === 'closed'
    if (isClosed && (isFocusLost() || menu.contains(document.activeElement)))
      wanted.focus({ preventScroll: true })
  })
}

/**
 * Gives the focus back to where it was. The dialog kit itself only knows the trigger inside a dialog, so
 * one that is opened by a command or a menu would leave the focus nowhere.
 */
export function useFocusReturn({
  onCloseAutoFocus,
  onOpenAutoFocus,
}: FocusHandlers): Required<FocusHandlers> {
  const previous = useRef<Element | null>(null)
  return {
    onOpenAutoFocus(event) {
      previous.current = lastingElement(document.activeElement)
      onOpenAutoFocus?.(event)
    },
    onCloseAutoFocus(event) {
      unlessFocusMoved(onCloseAutoFocus)(event)
      const element = previous.current
      previous.current = null
      if (event.defaultPrevented) return
      if (element instanceof HTMLElement && element !== document.body && element.isConnected) {
        event.preventDefault()
        element.focus({ preventScroll: true })
      }
    },
  }
}
