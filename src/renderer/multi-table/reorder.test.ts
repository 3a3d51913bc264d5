/*
 * Pins where dragged columns and records land, and which records a drag carries. Where nothing
 * moves, toBe demands the very same array, because callers tell by identity that there is no
 * change.
 */
import { expect, test } from 'vitest'
import { draggedRowIds, moveBeside, moveColumn, moveRowBlock } from './reorder.ts'

test.each([
  ['ABC', 0, 2, 'right', 'BCA'],
  ['ABC', 2, 0, 'left', 'CAB'],
  ['ABC', 0, 1, 'left', 'ABC'],
  ['AHB', 2, 0, 'left', 'BAH'],
  ['ABC', 1, 1, 'right', 'ABC'],
  ['ABC', -1, 1, 'right', 'ABC'],
] as const)('%s: item %i goes to the %3$s of item %i', (items, from, to, side, result) => {
  // Left and right are the same to a list as top and bottom, so both functions must agree. In the
  // first row, taking out A leaves BC, C slips from 2 to 1, and A lands behind it.
  expect(moveColumn([...items], from, to, side).join('')).toBe(result)
  expect(moveBeside([...items], from, to, side === 'left' ? 'top' : 'bottom').join('')).toBe(result)
})

test('selected records move as a block, in their stored order', () => {
  const rows = ['1', '2', '3', '4', '5'].map(id => ({ cells: {}, id }))
  const moved = (ids: string[], target: string, side: 'top' | 'bottom') =>
    moveRowBlock(rows, ids, target, side)
      .map(({ id }) => id)
      .join('')
  // The ids come as 4, 2 but land as 2, 4: the stored order counts, not that of the selection.
  expect(moved(['4', '2'], '5', 'bottom')).toBe('13524')
  expect(moveRowBlock(rows, ['2', '3'], '4', 'top')).toBe(rows)
  expect(moveRowBlock(rows, ['2'], '2', 'top')).toBe(rows)
  expect(moveRowBlock(rows, ['2'], 'gone', 'top')).toBe(rows)
})

test('a drag carries the selected records only when it begins on one of them', () => {
  const shown = ['1', '2', '3']
  // The hidden record is selected but not among the shown ones, so it stays behind.
  expect(draggedRowIds(shown, { '3': true, '1': true, hidden: true }, '3')).toEqual(['1', '3'])
  expect(draggedRowIds(shown, { '1': true }, '2')).toEqual(['2'])
})
