import type { MouseEvent } from 'react'

/** For buttons that go when they are clicked, or whose turn may end at any moment. */

/** The second click of a double click meets whatever has taken the button's place, and nobody means that. */
export function onFirstClick(act: () => void): (event: { detail: number }) => void {
  return ({ detail }) => {
    if (detail < 2) act()
  }
}

/** The keyboard would go with the button, and the next words with it. */
export function keepFocus(event: MouseEvent): void {
  event.preventDefault()
}
