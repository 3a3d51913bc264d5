/**
 * For buttons that go when they are clicked, or whose turn may end at any moment. The second click of a double click meets
 * whatever has taken the button's place, and nobody means that.
 */
export function onFirstClick(act: () => void): (event: { detail: number }) => void {
  return ({ detail }) => {
    if (detail < 2) act()
  }
}
