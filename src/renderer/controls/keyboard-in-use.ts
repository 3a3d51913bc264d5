const IN_USE = [
  'input, textarea, [contenteditable="true"], [role="dialog"][data-state="open"]',
  // Somebody goes through the rows with the arrow keys. What the row of the shown page has opened may take over.
  '[role="treeitem"]:focus-visible:not([aria-current])',
].join()

let kept: Element | undefined

/** Until its next key: who deletes one row after the other isn't led away by what is shown instead of a deleted one. */
export function keepKeyboardAt(row: Element): void {
  kept = row
  const letGo = () => {
    if (kept === row) kept = undefined
  }
  row.addEventListener('keydown', letGo, { once: true })
}

/** Whether the user is typing or choosing somewhere. What appears by itself then leaves the focus alone. */
export function isKeyboardInUse(): boolean {
  const { activeElement } = document
  if (kept && activeElement === kept) return true
  // It takes the keyboard a moment after it has opened, and closes when something else does.
  if (document.querySelector('[role="menu"][data-state="open"]')) return true
  // A page that has just been left has the focus until the next frame.
  return Boolean(activeElement?.closest(IN_USE)) && !activeElement?.closest('[inert]')
}
