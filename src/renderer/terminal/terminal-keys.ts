import type { Terminal } from '@xterm/xterm'
import { shortcutKey } from '../../shared/shortcut-key.ts'
import { copyToClipboard } from '../base/use-copy.ts'

/**
 * The few keys that a terminal doesn't hand to its program. False leaves a key to the page. Control with Shift reaches no
 * program anyway, and for them Control+Tab is no other key than Tab.
 */
export function handleTerminalKey(
  event: KeyboardEvent,
  terminal: Pick<Terminal, 'getSelection'>,
  { hasEnded, leave }: { hasEnded: boolean; leave: () => void },
): boolean {
  const { altKey, ctrlKey, key, metaKey, shiftKey, type } = event
  // Nobody waits for it any more, and the way to "Restart" is free.
  if (hasEnded && key === 'Tab') return false
  if (!ctrlKey || altKey || metaKey) return true
  if (key === 'Tab' && !shiftKey) {
    event.preventDefault()
    if (type === 'keydown') leave()
    return false
  }
  if (!shiftKey) return true
  switch (shortcutKey(event)) {
    case 'c': {
      event.preventDefault()
      const text = terminal.getSelection()
      if (type === 'keydown' && text) void copyToClipboard(text)
      return false
    }
    // The page pastes by itself, and the emulator hears of it.
    case 'v':
      return false
    default:
      return true
  }
}
