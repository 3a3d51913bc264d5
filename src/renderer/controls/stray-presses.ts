import { followAim, rowOf } from './aimed-row.ts'

/** What takes presses by itself; a row with buttons in it is one thing, and each of its buttons another. */
const CONTROLS =
  'a, button, input, label, select, summary, [role="button"], [role="link"], [role="option"], [role="switch"], [role="tab"], [role="treeitem"], [role^="menuitem"]'
const CLOSING =
  ':is([role="alertdialog"], [role="dialog"], [role="listbox"], [role="menu"])[data-state="closed"]'
export const TEXT_FIELDS = 'input, textarea, [contenteditable]:not([contenteditable="false"])'
/** Keys that choose, send or delete. The others, as the arrow keys, are meant to go on from one thing to the next. */
export const DECIDING_KEYS = ['Enter', ' ', 'Delete', 'Backspace']
/** Told to what a press was dropped on that had been aimed at something else: so is what is typed behind it. */
export const MISSED_PRESS = 'corvana:missed-press'
/** Who presses again later has seen what lies there by then. Systems take that for a double click for longer. */
const DOUBLE_CLICK_MS = 300
/** Some press three times for one. Who goes on for longer means each press: he closes one row after the other. */
const HURRY_MS = 600
const DOUBLE_CLICK_PX = 10

interface Press {
  control: number
  /** Its place has been pressed before, when something else lay there. */
  isAnew: boolean
  /** What the first press met, where this one follows it at the same place. */
  begunOn: number
  /** It meets another row than it was aimed at. */
  isMissed: boolean
  /** It may be a second one. Else the first one was in a small window that lay here. */
  isNear: boolean
  sendsForm: boolean
  /** When the first one of those came that follow each other quickly. */
  since: number
  time: number
  x: number
  y: number
}

/** An element that is remembered itself would keep the whole page in memory that it stood in. */
const numbers = new WeakMap<EventTarget, number>()
let lastNumber = 0
const NOTHING = 0

function numberOf(target: EventTarget | null | undefined): number {
  if (!target) return NOTHING
  const known = numbers.get(target)
  if (known !== undefined) return known
  lastNumber += 1
  numbers.set(target, lastNumber)
  return lastNumber
}

/** What a press is for. A note draws the box of a to-do anew each time it is ticked; its block stays. */
function controlOf(element: Element | undefined): Element | null | undefined {
  const control = element?.closest(CONTROLS)
  return (
    control?.closest('[data-content-type="checkListItem"]')?.closest('[data-id]') ?? control ?? rowOf(element)
  )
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
  const heldKeys = new Map<string, number>()
  const misses = followAim(page)

  page.addEventListener(
    'pointerdown',
    event => {
      const { clientX: x, clientY: y, timeStamp: time } = event
      const element = controlOf(elementOf(event))
      const control = numberOf(element)
      const sendsForm = element instanceof HTMLButtonElement && element.type === 'submit'
      const before = press
      const isNear = before !== undefined && Math.hypot(x - before.x, y - before.y) < DOUBLE_CLICK_PX
      const isQuick = isNear && time - before.time < DOUBLE_CLICK_MS
      const since = isQuick ? before.since : time
      const isSecond = isQuick && time - since < HURRY_MS
      const begunOn = isSecond ? before.begunOn : control
      const isMissed = misses(event) || (isSecond && before.isMissed)
      const isAnew = isNear && !isSecond && control !== before.control
      press = { begunOn, control, isAnew, isMissed, isNear, sendsForm, since, time, x, y }
      // A dialog that the first one has opened would close again: this is beside it.
      if (isMissed || (begunOn !== NOTHING && control === NOTHING)) drop(event)
      if (isMissed) event.target?.dispatchEvent(new Event(MISSED_PRESS, { bubbles: true }))
    },
    true,
  )

  /** The system knows best which press is a second one. */
  const isStrayClick = ({ detail: count }: MouseEvent) => {
    // A key's click, and a script's, has no press before it.
    if (!press || count === 0) return false
    const { begunOn, control, isMissed, isNear, sendsForm } = press
    if (count === 1) press.begunOn = control
    if (isMissed || count === 1) return isMissed
    // A form is sent once, also while that takes a moment.
    return sendsForm || control !== begunOn || (control !== NOTHING && !isNear)
  }
  for (const type of ['mousedown', 'click', 'dblclick'] as const) {
    const hear = (event: MouseEvent) => {
      const isAnew = event.detail > 1 && press?.isAnew
      // Lists and cells take it for the second press of a double click, too.
      if (isAnew) Object.defineProperty(event, 'detail', { value: 1 })
      if ((isAnew && type === 'dblclick') || isClosing(event) || isStrayClick(event)) drop(event)
    }
    page.addEventListener(type, hear, true)
  }
  page.addEventListener('contextmenu', event => event.button === 2 && press?.isMissed && drop(event), true)
  page.addEventListener(
    'mousedown',
    event => {
      // The first press may have opened a field for a name, and the second would take the keyboard from it.
      if (event.detail > 1 && elementOf(event)?.closest('button')) event.preventDefault()
    },
    true,
  )

  page.addEventListener(
    'keydown',
    event => {
      const { code, key, repeat, target } = event
      if (!DECIDING_KEYS.includes(key)) return
      const element = elementOf(event)
      const isPressed = element && !element.matches(TEXT_FIELDS) && element.closest(CONTROLS)
      if (!repeat) heldKeys.set(code, numberOf(target))
      else if (isPressed || heldKeys.get(code) !== numberOf(target)) drop(event)
    },
    true,
  )
}
