import type { KeyboardEvent } from 'react'

const ITEMS = ':is([role^="menuitem"], [role="option"]):not([data-disabled])'

/**
 * The kit goes on to another item only in a later task. On a busy page Enter is heard before that, and would choose the item
 * that was just left.
 */
export function moveAtOnce(event: KeyboardEvent): void {
  const { altKey, ctrlKey, defaultPrevented, key, metaKey, shiftKey, target } = event
  const item = target as HTMLElement
  const list = item.matches(ITEMS) && item.closest('[role="menu"], [role="listbox"]')
  // The menu that this one belongs to hears its keys, too.
  if (!list || defaultPrevented || altKey || ctrlKey || metaKey || shiftKey) return
  const items = [...list.querySelectorAll<HTMLElement>(ITEMS)]
  const at = items.indexOf(item)
  const places: Record<string, number> = {
    ArrowDown: at + 1,
    ArrowUp: at - 1,
    End: items.length - 1,
    Home: 0,
  }
  if (!(key in places)) return
  event.preventDefault()
  items[places[key]!]?.focus()
}
