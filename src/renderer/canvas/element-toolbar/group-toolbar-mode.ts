import type { TLShape } from 'tldraw'

/** Several shapes can be grouped and put in order, one group can be taken apart. */
export function groupToolbarMode(
  selected: readonly Pick<TLShape, 'isLocked' | 'type'>[],
): 'multi' | 'ungroup' | undefined {
  if (selected.length === 1 && selected[0]!.type === 'group') return 'ungroup'
  return selected.filter(({ isLocked }) => !isLocked).length > 1 ? 'multi' : undefined
}
