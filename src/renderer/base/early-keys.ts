/**
 * Who knows the application types on at once: into a field or window that he has just asked for, and that takes a moment
 * to be there. What he types until then waits for it.
 */

/** By then it has failed, and the keys are the page's again. */
const PATIENCE_MS = 20_000
const FIELDS = 'input, textarea, [contenteditable="true"]'

const isCharacter = (key: string) => [...key].length === 1

/** Keeps every key that `isEarly` from the page. What is given back ends that and tells them. */
function holdKeys(isEarly: (event: KeyboardEvent) => boolean): () => string[] {
  const keys: string[] = []
  const handleKey = (event: KeyboardEvent) => {
    if (event.isComposing || !isEarly(event)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    keys.push(event.key)
  }
  const stop = () => window.removeEventListener('keydown', handleKey, true)
  const timer = setTimeout(stop, PATIENCE_MS)
  window.addEventListener('keydown', handleKey, true)
  return () => {
    clearTimeout(timer)
    stop()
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
  }
  await write()
}

let endHold = () => {}

/** Whoever has the keyboard now is about to lose it. What is typed goes to the field that gets it next. */
export function keepKeysForNextField(): void {
  endHold()
  const before = document.activeElement
  const isBetween = () => document.activeElement === before || document.activeElement === document.body
  const takeKeys = holdKeys(
    ({ altKey, ctrlKey, key, metaKey }) =>
      isBetween() &&
      !(ctrlKey || metaKey) &&
      (isCharacter(key) ? !altKey : key === 'Enter' || key === 'Backspace'),
  )
  const passOn = () => {
    // Whoever gives a field the keyboard may still be placing its cursor.
    queueMicrotask(() => {
      const keys = takeKeys()
      end()
      void typeKeys(keys)
    })
  }
  document.addEventListener('focusin', passOn, { once: true })
  // What was typed long ago, or for something else, must not turn up in a field that the user turns to by then.
  const end = () => {
    clearTimeout(timer)
    takeKeys()
    document.removeEventListener('focusin', passOn)
    window.removeEventListener('keydown', endWithOtherKey, true)
    window.removeEventListener('pointerdown', end, true)
  }
  const endWithOtherKey = ({ altKey, ctrlKey, key, metaKey }: KeyboardEvent) => {
    const isShortcut = (ctrlKey || metaKey) && !altKey && isCharacter(key)
    if (isShortcut || key === 'Escape' || key === 'Tab') end()
  }
  const timer = setTimeout(end, PATIENCE_MS)
  window.addEventListener('keydown', endWithOtherKey, true)
  window.addEventListener('pointerdown', end, true)
  endHold = end
}

/** The user has asked for a window of its own, which is opened meanwhile: all that he types is meant for that. */
export async function keepKeysForWindow(opened: Promise<unknown>): Promise<void> {
  const takeKeys = holdKeys(({ ctrlKey, metaKey }) => !(ctrlKey || metaKey))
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
