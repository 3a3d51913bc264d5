const IN_USE =
  'input, textarea, [contenteditable="true"], [role="dialog"][data-state="open"], [role="menu"][data-state="open"]'

/** Whether the user is typing or choosing somewhere. What appears by itself then leaves the focus alone. */
export function isKeyboardInUse(): boolean {
  return Boolean(document.activeElement?.closest(IN_USE))
}
