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
export function holdKeys<Key>(read: (event: KeyboardEvent) => Key | undefined): () => Key[] {
  let keys: Key[] = []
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
    keys = []
  }
  const timer = setTimeout(drop, PATIENCE_MS)
  window.addEventListener('keydown', handleKey, true)
  window.addEventListener('pointerdown', drop, true)
  return () => {
    end()
    return keys.splice(0)
  }
}

/** Types into what has the keyboard, as if the user did it now. */
async function typeKeys(keys: readonly string[]): Promise<void> {
  const field = document.activeElement
  if (!field?.matches(FIELDS)) return
  let text = ''
  const write = async () => {
    if (text) document.execCommand('insertText', false, text)
    text = ''
    // An editor reads it from the page before it hears of the next key.
    await Promise.resolve()
  }
  for (const key of keys) {
    if (isCharacter(key)) {
      text += key
      continue
    }
    await write()
    const press = new KeyboardEvent('keydown', { bubbles: true, cancelable: true, key })
    if (field.dispatchEvent(press) && key === 'Backspace') document.execCommand('delete')
    // It may have emptied the field, which is drawn only then.
    await Promise.resolve()
  }
  await write()
}

let endHold = () => {}

/**
 * Whoever has the keyboard now is about to lose it. What is typed goes to the field that gets it next. The answered
 * function is for one that keeps the keyboard after all.
 */
export function keepKeysForNextField(): () => void {
  endHold()
  const before = document.activeElement
  const isBetween = () => document.activeElement === before || document.activeElement === document.body
  const takeKeys = holdKeys(({ altKey, ctrlKey, key, metaKey }) => {
    const isShortcut = (ctrlKey || metaKey) && !altKey && isCharacter(key)
    // The user goes on with something else, for which the keys before it were not meant.
    if (isShortcut || key === 'Escape' || key === 'Tab') endHold()
    const isText = isCharacter(key) ? !altKey : key === 'Enter' || key === 'Backspace'
    return isText && !(ctrlKey || metaKey) && isBetween() ? key : undefined
  })
  // Whoever gives a field the keyboard may still be placing its cursor.
  const passOn = () => queueMicrotask(() => void typeKeys(takeKeys()))
  document.addEventListener('focusin', passOn, { once: true })
  endHold = () => {
    takeKeys()
    document.removeEventListener('focusin', passOn)
  }
  return () => {
    document.removeEventListener('focusin', passOn)
    passOn()
  }
}

/** The user has asked for a window of its own, which is opened meanwhile: all that he types is meant for that. */
export async function keepKeysForWindow(opened: Promise<unknown>): Promise<void> {
  const takeKeys = holdKeys(({ ctrlKey, key, metaKey }) => (ctrlKey || metaKey ? undefined : key))
  try {
    await opened
  } finally {
    const keys = takeKeys()
    if (keys.length > 0) window.browser.passKeys(keys)
  }
}

/** For the page of such a window. */
export function takeEarlyKeys(): () => void {
  return window.browser.onKeysPassed(keys => {
    const field = document.activeElement
    const isBegun = field instanceof HTMLInputElement && field.selectionStart === field.selectionEnd
    // Its first letter may have come there already, and these belong before it.
    if (isBegun) field.setSelectionRange(0, 0)
    void typeKeys(keys).then(() => {
      if (isBegun) field.setSelectionRange(field.value.length, field.value.length)
    })
  })
}
