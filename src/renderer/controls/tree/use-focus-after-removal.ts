import { type FocusEvent, useLayoutEffect, useRef } from 'react'

interface Row {
  readonly id: string
}

/**
 * A row that is deleted takes the focus with it, and the next arrow key would lead nowhere. The row that follows it
 * gets the focus instead, so that one after the other can be deleted.
 */
export function useFocusAfterRemoval(rows: readonly Row[], rowAttribute: string) {
  const tree = useRef<HTMLDivElement>(null)
  const leaving = useRef<{ id: string; order: readonly Row[] }>(undefined)

  useLayoutEffect(() => {
    const row = leaving.current
    if (!row || rows.some(({ id }) => id === row.id)) return
    leaving.current = undefined
    if (document.activeElement !== document.body) return
    const left = new Set(rows.map(({ id }) => id))
    const place = row.order.findIndex(({ id }) => id === row.id)
    const next =
      row.order.slice(place).find(({ id }) => left.has(id)) ??
      row.order.slice(0, place).findLast(({ id }) => left.has(id))
    if (next) tree.current?.querySelector<HTMLElement>(`[${rowAttribute}="${CSS.escape(next.id)}"]`)?.focus()
  }, [rowAttribute, rows])

  return {
    tree,
    /** A row may be deleted or dragged away from here on; before a deletion the user is asked in another window. */
    expectRemoval: (id: string) => {
      leaving.current = { id, order: rows }
    },
    /** It stays after all. */
    expectNone: () => {
      leaving.current = undefined
    },
    /**
     * The row, or the button in it that was pressed, gets the focus back when its window does. Any other place, as the field
     * for a new name, means that the user went on.
     */
    noteFocus: ({ target }: FocusEvent) => {
      const row = target.matches('input') ? null : target.closest(`[${rowAttribute}]`)
      if (row?.getAttribute(rowAttribute) !== leaving.current?.id) leaving.current = undefined
    },
  }
}
