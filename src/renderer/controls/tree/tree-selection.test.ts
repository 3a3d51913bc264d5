import { expect, it } from 'vitest'
import { selectInTree } from './tree-selection.ts'

const visibleIds = ['a', 'b', 'c', 'd']
const none = { range: false, toggle: false }

it.each<[string, Partial<Parameters<typeof selectInTree>[0]>, string[], string]>([
  ['a click chooses one row', none, ['c'], 'c'],
  ['Control takes a chosen row away', { toggle: true, id: 'b' }, ['a'], 'b'],
  ['Control adds a row at the end', { toggle: true }, ['b', 'a', 'c'], 'c'],
  ['Shift chooses from the last click on', { range: true, anchorId: 'd' }, ['c', 'd'], 'd'],
  ['the first Shift click starts a range', { range: true }, ['c'], 'c'],
  ['a range whose start is folded away is one row', { range: true, anchorId: 'gone' }, ['c'], 'gone'],
  ['both together add a range', { range: true, toggle: true, anchorId: 'd' }, ['b', 'a', 'c', 'd'], 'd'],
])('%s', (_, action, selectedIds, anchorId) => {
  const step = selectInTree({
    ...none,
    anchorId: undefined,
    id: 'c',
    selectedIds: ['b', 'a'],
    visibleIds,
    ...action,
  })
  expect(step).toMatchObject({ anchorId, selectedIds })
})
