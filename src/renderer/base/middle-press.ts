/** A terminal takes it wherever it is pressed. */
const TAKES_TEXT = 'input, textarea, .xterm'

/**
 * On Linux a middle press pastes what is selected anywhere. That is for the text under the pointer: elsewhere it would change
 * a cell or a message that happens to have the keyboard. The answered function ends it.
 */
export function keepMiddlePressInTexts(): () => void {
  const release = (event: MouseEvent) => {
    const { button, target } = event
    const isText = target instanceof HTMLElement && (target.isContentEditable || target.closest(TAKES_TEXT))
    if (button === 1 && !isText) event.preventDefault()
  }
  window.addEventListener('mouseup', release, true)
  return () => window.removeEventListener('mouseup', release, true)
}
