/** What takes presses by itself; a row with buttons in it is one thing, and each of its buttons another. */
const CONTROLS =
  'a, button, input, label, select, summary, [role="button"], [role="link"], [role="option"], [role="switch"], [role="tab"], [role="treeitem"], [role^="menuitem"]'
const CLOSING =
  ':is([role="alertdialog"], [role="dialog"], [role="listbox"], [role="menu"])[data-state="closed"]'
const TEXT = 'input, textarea, [contenteditable]:not([contenteditable="false"])'
/** Keys that choose, send or delete. The others, as the arrow keys, are meant to go on from one thing to the next. */
const DECIDING_KEYS = ['Enter', ' ', 'Delete', 'Backspace']
/** Longer than any system lets the second press of a double click take. */
const DOUBLE_CLICK_MS = 1000

interface Press {
  /** Where the first press of a double click was. */
  begunOn: Element | null
  control: Element | null
  time: number
}

const elementOf = ({ target }: Event) => (target instanceof Element ? target : undefined)
const isClosing = (event: Event) => Boolean(elementOf(event)?.closest(CLOSING))

function drop(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}

/**
 * A press may take away what it was for, and something else then stands in its place: the next row's "Delete", another
 * question's "Allow". The second press of a double click, or a key that is still held down, would meet that, and nobody
 * means it. So both count for what they began on alone, and nothing that is closing takes any. For this to hold, a button
 * that comes to belong to another item has to be another element: it needs that item's key.
 */
export function dropStrayPresses(page: Window): void {
  let press: Press | undefined
  let before: Press | undefined
  const heldKeys = new Map<string, EventTarget | null>()

  // A press that opens a menu may never come to be a `mousedown`.
  page.addEventListener(
    'pointerdown',
    event => {
      const control = elementOf(event)?.closest(CONTROLS) ?? null
      before = press
      press = { begunOn: control, control, time: event.timeStamp }
    },
    true,
  )
  const isStray = (count: number) => {
    // A key's click, and a script's, has no press before it.
    if (!press || count < 2) return false
    // The first press may have been in a small window that lay here.
    press.begunOn = before && press.time - before.time < DOUBLE_CLICK_MS ? before.begunOn : null
    // A form is sent once, also while that takes a moment.
    const isSent = press.control instanceof HTMLButtonElement && press.control.type === 'submit'
    return isSent || press.control !== press.begunOn
  }
  for (const type of ['mousedown', 'mouseup', 'click', 'dblclick'] as const) {
    page.addEventListener(type, event => (isClosing(event) || isStray(event.detail)) && drop(event), true)
  }
  page.addEventListener(
    'keydown',
    event => {
      const { code, key, repeat, target } = event
      if (!DECIDING_KEYS.includes(key)) return
      if (!repeat) heldKeys.set(code, target)
      else if (heldKeys.get(code) !== target || !elementOf(event)?.matches(TEXT)) drop(event)
    },
    true,
  )
}
