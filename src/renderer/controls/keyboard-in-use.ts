const IN_USE = [
  'input, textarea, [contenteditable="true"], [role="dialog"][data-state="open"], [role="menu"][data-state="open"]',
  // Somebody goes through the rows with the arrow keys. What the row of the shown page has opened may take over.
  '[role="treeitem"]:focus-visible:not([aria-current])',
].join()

/** Whether the user is typing or choosing somewhere. What appears by itself then leaves the focus alone. */
export function isKeyboardInUse(): boolean {
  return Boolean(document.activeElement?.closest(IN_USE))
}
