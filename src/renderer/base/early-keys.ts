/**
 * Who knows the application types on at once: into a field or window that he has just asked for, and that takes a moment
 * to be there. What he types until then waits for it.
 */

/** By then it has failed, and the keys are the page's again. */
const PATIENCE_MS = 20_000
const FIELDS = 'input, textarea, [contenteditable="true"]'

const isCharacter = (key: string) => [...key].length === 1

/**
 * Keeps every key from the page that `read` has an answer for. What is given back ends that, and tells the answers. They
 * are dropped when the user turns to something else with the pointer, or when too much time has passed.
 */
export function holdKeys<Key>(
  read: (event: KeyboardEvent) => Key | undefined,
  keys: Key[] = [],
): () => Key[] {
  const handleKey = (event: KeyboardEvent) => {
    const key = event.isComposing ? undefined : read(event)
    if (key === undefined) return
    event.preventDefault()
    event.stopImmediatePropagation()
    keys.push(key)
  }
  const end = () => {
    clearTimeout(timer)
    window.removeEventListener('keydown', handleKey, true)
    window.removeEventListener('pointerdown', drop, true)
  }
  const drop = () => {
    end()
    keys.length = 0
  }
  const timer = setTimeout(drop, PATIENCE_MS)
  window.addEventListener('keydown', handleKey, true)
  window.addEventListener('pointerdown', drop, true)
  return () => {
    end()
    return keys.splice(0)
  }
}

/** What was typed for a field that isn't there yet. */
let waiting: string[] | undefined

/** Types into what has the keyboard, as if the user did it now. */
export async function typeKeys(keys: readonly string[]): Promise<void> {
  const field = document.activeElement
  if (!field?.matches(FIELDS)) return
  let text = ''
  const write = async () => {
    if (text) document.execCommand('insertText', false, text)
    text = ''
    // An editor reads it from the page before it hears of the next key.
    await Promise.resolve()
  }
  for (const [index, key] of keys.entries()) {
    if (isCharacter(key)) {
      text += key
      continue
    }
    await write()
    const press = new KeyboardEvent('keydown', { bubbles: true, cancelable: true, key })
    if (field.dispatchEvent(press) && key === 'Backspace') document.execCommand('delete')
    await Promise.resolve()
    // Enter has ended this field, and the rest is for the next one.
    if (waiting) return void waiting.unshift(...keys.slice(index + 1))
  }
  await write()
}

let endHold = () => {}

/**
 * Whoever has the keyboard now is about to lose it. What is typed goes to the field that gets it next. `isCertain`: there
 * will be one, also when something else, as a menu that closes, gives the keyboard back first. What is answered ends it,
 * and types into the field that still has the keyboard.
 */
export function keepKeysForNextField({ isCertain = false } = {}): () => void {
  // Nobody has taken what was typed for a field that turned out not to come.
  const keys = isCertain ? [] : [...(waiting ?? [])]
  endHold()
  const before = document.activeElement
  const isField = (element: unknown) => element instanceof Element && element.matches(FIELDS)
  const isBetween = () => {
    const { activeElement } = document
    return (
      activeElement === before || activeElement === document.body || (isCertain && !isField(activeElement))
    )
  }
  const takeKeys = holdKeys(({ altKey, ctrlKey, key, metaKey }) => {
    const isShortcut = (ctrlKey || metaKey) && !altKey && isCharacter(key)
    // The user goes on with something else, for which the keys before it were not meant.
    if (isShortcut || key === 'Escape' || key === 'Tab') end()
    const isText = isCharacter(key) ? !altKey : key === 'Enter' || key === 'Backspace'
    return isText && !(ctrlKey || metaKey) && isBetween() ? key : undefined
  }, keys)
  const end = () => {
    if (waiting === keys) waiting = undefined
    document.removeEventListener('focusin', passOn)
    return takeKeys()
  }
  const passOn = ({ target }: FocusEvent) => {
    if (isCertain && !isField(target)) return
    document.removeEventListener('focusin', passOn)
    // Whoever gives a field the keyboard may still be placing its cursor.
    queueMicrotask(() => void typeKeys(end()))
  }
  document.addEventListener('focusin', passOn)
  waiting = keys
  endHold = end
  return () => {
    if (waiting === keys) void typeKeys(end())
  }
}
