import type { MultiTableRow } from '../../shared/multi-table/index.ts'
import type { RowDropTarget } from './editor-types.ts'

/** Where things that are dragged come to stand. A list in which nothing moves is answered itself. */

export type VerticalSide = 'top' | 'bottom'

export function moveColumn<Item>(items: Item[], from: number, to: number, side: 'left' | 'right'): Item[] {
  return moveBeside(items, from, to, side === 'left' ? 'top' : 'bottom')
}

export function moveBeside<Item>(items: Item[], from: number, to: number, side: VerticalSide): Item[] {
  const item = items[from]
  if (item === undefined || to < 0 || from === to) return items
  const others = items.filter((_, index) => index !== from)
  const target = from < to ? to - 1 : to
  return others.toSpliced(side === 'top' ? target : target + 1, 0, item)
}

/** Moves records together, in the order in which they are stored. */
export function moveRowBlock(
  rows: MultiTableRow[],
  movedIds: readonly string[],
  targetId: string,
  side: VerticalSide,
): MultiTableRow[] {
  const ids = new Set(movedIds)
  const moved = rows.filter(({ id }) => ids.has(id))
  const others = rows.filter(({ id }) => !ids.has(id))
  const target = others.findIndex(({ id }) => id === targetId)
  if (moved.length === 0 || target === -1) return rows
  const result = others.toSpliced(side === 'top' ? target : target + 1, 0, ...moved)
  return result.every((row, index) => row === rows[index]) ? rows : result
}

/** What a drag carries: every selected record when it begins on one of them, else the grabbed one alone. */
export function draggedRowIds(
  shownIds: readonly string[],
  selected: Readonly<Record<string, boolean>>,
  grabbedId: string,
): string[] {
  const carried = selected[grabbedId] ? shownIds.filter(id => selected[id]) : []
  return carried.length > 0 ? carried : [grabbedId]
}

export function verticalDropSide(pointerY: number, element: Element): VerticalSide {
  const { height, top } = element.getBoundingClientRect()
  return pointerY < top + height / 2 ? 'top' : 'bottom'
}

export interface ListDropTarget {
  id: string
  side: RowDropTarget['side']
}

/** The bar that shows between two items of a list where the dragged one would go. The item is positioned relatively. */
export function reorderDropIndicatorClass(target: ListDropTarget | undefined, itemId: string): string {
  if (target?.id !== itemId) return ''
  const place = target.side === 'top' ? 'after:-top-1' : 'after:-bottom-1'
  return `after:absolute after:inset-x-0 after:h-0.5 after:rounded-full after:bg-(--multi-table-accent) ${place}`
}
