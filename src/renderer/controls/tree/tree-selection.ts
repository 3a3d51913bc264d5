/** How clicks and keys change what is selected in a tree. `visibleIds` are the ids of its rows from top to bottom. */

/** `primary` chose one row, `toggle` added or took one away, `modified` chose a range. */
export type SelectionChange = 'modified' | 'primary' | 'toggle'

export interface SelectionStep {
  /** Where the next range starts. */
  anchorId: string
  change: SelectionChange
  selectedIds: string[]
}

export function selectIdRange(visibleIds: readonly string[], anchorId: string, id: string): string[] {
  const [from, to] = [visibleIds.indexOf(anchorId), visibleIds.indexOf(id)]
  if (from === -1 || to === -1) return [id]
  return visibleIds.slice(Math.min(from, to), Math.max(from, to) + 1)
}

export function toggleIdInList(ids: readonly string[], id: string): string[] {
  return ids.includes(id) ? ids.filter(other => other !== id) : [...ids, id]
}

export function selectInTree({
  anchorId,
  id,
  range,
  selectedIds,
  toggle,
  visibleIds,
}: {
  anchorId: string | undefined
  id: string
  /** Shift is held. */
  range: boolean
  selectedIds: readonly string[]
  /** Control, or Command, is held. */
  toggle: boolean
  visibleIds: readonly string[]
}): SelectionStep {
  if (range) {
    const ids = selectIdRange(visibleIds, anchorId ?? id, id)
    return {
      anchorId: anchorId ?? id,
      change: toggle ? 'toggle' : 'modified',
      selectedIds: toggle ? [...new Set([...selectedIds, ...ids])] : ids,
    }
  }
  if (toggle) return { anchorId: id, change: 'toggle', selectedIds: toggleIdInList(selectedIds, id) }
  return { anchorId: id, change: 'primary', selectedIds: [id] }
}
