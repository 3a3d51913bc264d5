import { holdKeys } from '../base/early-keys.ts'
import { isMac } from '../controls/is-mac.ts'

/**
 * Who opens a terminal types at once, and its surface needs a moment to be there. What is typed meanwhile is kept, as a
 * terminal would hear it, for whoever takes the keyboard.
 */

const KEYS: Readonly<Record<string, string>> = {
  ArrowDown: '\x1b[B',
  ArrowLeft: '\x1b[D',
  ArrowRight: '\x1b[C',
  ArrowUp: '\x1b[A',
  Backspace: '\x7f',
  Enter: '\r',
  Tab: '\t',
}

let held: { isWanted: () => boolean; take: () => string[] } | undefined

function textOf({ altKey, ctrlKey, key, metaKey }: KeyboardEvent): string | undefined {
  if (metaKey) return undefined
  // On a Mac many keyboards have | and @ with Option.
  if (altKey) return isMac && !ctrlKey && [...key].length === 1 ? key : undefined
  if (ctrlKey) return /^[a-z]$/i.test(key) ? String.fromCharCode(key.charCodeAt(0) & 31) : undefined
  return [...key].length === 1 ? key : KEYS[key]
}

const isWriting = () => document.activeElement?.matches('input, textarea, [contenteditable="true"]') ?? false

/**
 * From now on, until somebody takes it, the user turns to something else or too much time has passed. Once `isWanted`
 * says no, it was meant for a terminal that the user has left: no other one may run it.
 */
export function holdTypedText(isWanted: () => boolean): void {
  held?.take()
  const take = holdKeys(event => {
    if (event.key !== 'Escape' && isWanted()) return isWriting() ? undefined : textOf(event)
    take()
    return undefined
  })
  held = { isWanted, take }
}

export function takeTypedText(): string {
  const text = held?.take().join('')
  return text && held?.isWanted() ? text : ''
}

/** The same for a field of one line: what stands there, and whether it was sent off with Enter. */
export function takeTypedLine(): { text: string; isEntered: boolean } {
  // Arrows would have moved in an empty field.
  const [line = '', ...rest] = takeTypedText()
    .replaceAll(/\x1b\[./g, '')
    .split('\r')
  let text = ''
  for (const character of line) {
    if (character === '\x7f') text = text.slice(0, -1)
    else if (character >= ' ') text += character
  }
  return { isEntered: rest.length > 0, text }
}
