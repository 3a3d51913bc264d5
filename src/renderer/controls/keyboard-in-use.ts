const IN_USE = [
  'input, textarea, [contenteditable="true"], [role="dialog"][data-state="open"]',
  // Somebody goes through the rows with the arrow keys. What the row of the shown page has opened may take over.
  '[role="treeitem"]:focus-visible:not([aria-current])',
].join()

/** Whether the user is typing or choosing somewhere. What appears by itself then leaves the focus alone. */
export function isKeyboardInUse(): boolean {
  const { activeElement } = document
  // It takes the keyboard a moment after it has opened, and closes when something else does.
  if (document.querySelector('[role="menu"][data-state="open"]')) return true
  // A page that has just been left has the focus until the next frame.
  return Boolean(activeElement?.closest(IN_USE)) && !activeElement?.closest('[inert]')
}
