import type { KeyboardEvent } from 'react'

const LISTS = ':is([role="menu"], [role="listbox"])'
const ITEMS = ':is([role^="menuitem"], [role="option"]):not([data-disabled])'
const SEARCH_MS = 1_000

/** The letters that an item of each list was looked for by last. */
const searches = new WeakMap<Element, { letters: string; time: number }>()

function placeByLetters(items: readonly HTMLElement[], at: number, letters: string): number {
  const isOneLetter = letters === letters[0]!.repeat(letters.length)
  const wanted = isOneLetter ? letters[0]! : letters
  const fits = ({ textContent }: HTMLElement) => textContent.trim().toLowerCase().startsWith(wanted)
  // The same letter leads from one to the next.
  const from = isOneLetter ? at + 1 : Math.max(0, at)
  const next = items.findIndex((item, place) => place >= from && fits(item))
  return next < 0 ? items.findIndex(fits) : next
}

/**
 * The kit goes on to another item only in a later task. On a busy page Enter is heard before that, and would choose the item
 * that was just left.
 */
export function moveAtOnce(event: KeyboardEvent): void {
  const { altKey, ctrlKey, defaultPrevented, key, metaKey, shiftKey, target, timeStamp } = event
  const item = target as HTMLElement
  const list = item.matches(`${ITEMS}, ${LISTS}`) && item.closest(LISTS)
  // The menu that this one belongs to hears its keys, too.
  if (!list || defaultPrevented || altKey || ctrlKey || metaKey) return
  const items = [...list.querySelectorAll<HTMLElement>(ITEMS)]
  const at = items.indexOf(item)
  const search = searches.get(list)
  const before = search && timeStamp - search.time < SEARCH_MS ? search.letters : ''
  // A blank chooses, unless it stands within a name.
  if ([...key].length === 1 && (key !== ' ' || before)) {
    const letters = before + key.toLowerCase()
    searches.set(list, { letters, time: timeStamp })
    event.preventDefault()
    items[placeByLetters(items, at, letters)]?.focus()
    return
  }
  const places: Record<string, number> = {
    ArrowDown: at + 1,
    ArrowUp: at - 1,
    End: items.length - 1,
    Home: 0,
  }
  if (shiftKey || at < 0 || !(key in places)) return
  event.preventDefault()
  items[places[key]!]?.focus()
}
