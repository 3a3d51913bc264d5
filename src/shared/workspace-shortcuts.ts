import { shortcutKey } from './shortcut-key.ts'
import type { WorkspaceShortcut } from './window-records.ts'

interface KeyInput {
  type: string
  code: string
  key: string
  alt: boolean
  control: boolean
  isComposing: boolean
  meta: boolean
  shift: boolean
}

const PLAIN: Record<string, WorkspaceShortcut> = {
  t: 'new-chat',
  l: 'focus-browser-address',
  r: 'reload-active-browser',
  w: 'close-active-tab',
}
/** With Shift the brackets arrive as braces on most layouts. */
const SHIFTED: Record<string, WorkspaceShortcut> = {
  '[': 'previous-tab',
  '{': 'previous-tab',
  ']': 'next-tab',
  '}': 'next-tab',
  t: 'reopen-closed-tab',
}

let keyboardInTerminal = false

export function setKeyboardInTerminal(inTerminal: boolean): void {
  keyboardInTerminal = inTerminal
}

/** Off macOS letters with Control mean something to the programs in a terminal, and stay theirs. */
export function workspaceShortcutForInput(
  input: KeyInput,
  platform: string,
  inTerminal = keyboardInTerminal,
): WorkspaceShortcut | undefined {
  const primary = platform === 'darwin' ? input.meta : input.control
  if (input.type !== 'keyDown' || input.isComposing || input.alt || !primary) return undefined
  const key = shortcutKey(input)
  if (input.shift) return SHIFTED[key]
  if (/^[1-9]$/.test(key)) return `select-tab-${key}` as WorkspaceShortcut
  return inTerminal && platform !== 'darwin' ? undefined : PLAIN[key]
}
