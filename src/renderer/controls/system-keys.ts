import { isMac } from './is-mac.ts'

/**
 * What a key means on this system. Elsewhere Control is for shortcuts, and leads further in a text. On a Mac the one is
 * Command, the other Option or Command, and Control with a letter edits: a shortcut that takes it takes that from the text.
 */
type Press = Pick<KeyboardEvent, 'altKey' | 'ctrlKey' | 'key' | 'metaKey'>

/** With a letter it is a shortcut. */
export const hasCommand = ({ ctrlKey, metaKey }: Pick<Press, 'ctrlKey' | 'metaKey'>): boolean =>
  isMac ? metaKey && !ctrlKey : ctrlKey && !metaKey

/** The keys that a Mac's letters stand for, with Control. */
const MAC_LETTERS: Record<string, string> = {
  a: 'Home',
  b: 'ArrowLeft',
  d: 'Delete',
  e: 'End',
  f: 'ArrowRight',
  h: 'Backspace',
  // Up to the end of the line, and there like Delete.
  k: 'Delete',
  n: 'ArrowDown',
  p: 'ArrowUp',
}

/** The name of the key that does the same in a text. */
export function editingKey({ altKey, ctrlKey, key, metaKey }: Press): string {
  const isLetter = isMac && ctrlKey && !altKey && !metaKey
  return (isLetter && MAC_LETTERS[key.toLowerCase()]) || key
}

type Move = [direction: string, reach: string]

/** How far each key leads alone, with Control or Option, and with Command. */
const MOVES: Record<string, [direction: string, alone: string, further: string, toEnd: string]> = {
  ArrowDown: ['forward', 'line', 'paragraph', 'documentboundary'],
  ArrowLeft: ['left', 'character', 'word', 'lineboundary'],
  ArrowRight: ['right', 'character', 'word', 'lineboundary'],
  ArrowUp: ['backward', 'line', 'paragraph', 'documentboundary'],
  End: ['forward', 'lineboundary', 'documentboundary', 'documentboundary'],
  Home: ['backward', 'lineboundary', 'documentboundary', 'documentboundary'],
}

/** Where a key leads the cursor in a text, in the words of `Selection.modify`. */
export function cursorMove(press: Press): Move | undefined {
  const { altKey, ctrlKey, key, metaKey } = press
  const name = editingKey(press)
  const move = MOVES[name]
  const isOther = isMac ? ctrlKey && name === key : altKey || metaKey
  if (!move || isOther) return undefined
  const [direction, alone, further, toEnd] = move
  if (metaKey) return [direction, toEnd]
  return [direction, (isMac ? altKey : ctrlKey) ? further : alone]
}
