/*
 * Runs the two searches of Settings against the real tables, so a change to a label, a search text
 * or a shortcut can change what is expected here.
 */
import { expect, test } from 'vitest'
import { filterShortcuts } from './keyboard-shortcuts.ts'
import { searchSettings } from './settings-search.ts'

const found = (query: string) =>
  Object.fromEntries(searchSettings(query).map(({ category, entries }) => [category.label, entries]))

test('a search finds settings by their names, by what they do and by their group', () => {
  const data = found(' DATA ')
  // The last two come from their group's name, "Data", which is why Archive has no entries below.
  expect(Object.keys(data)).toEqual(['General', 'Workspace', 'Browser', 'Archive', 'Import & export'])
  expect(data).toMatchObject({
    General: ['Usage data', 'Usage data collection', expect.stringMatching(/^Generate a new device ID/)],
    Browser: ['Clear browsing data'],
    Archive: [],
  })
  expect(found('theme')).toEqual({
    Appearance: [
      'Theme',
      'Dez themes',
      'Choose any sidebar theme color with the color picker',
      'Adjust theme transparency',
    ],
  })
  const mod = found('mod')
  // "Model" contains "mod", which brings in Provider.
  expect(Object.keys(mod)).toEqual(['Provider', 'Keyboard shortcuts'])
  // Seven Workspace shortcuts and three Browser ones, all with `Mod` among their keys.
  expect(mod['Keyboard shortcuts']).toHaveLength(10)
  expect(mod['Keyboard shortcuts']?.[0]).toBe('Workspace Show or hide the workspace sidebar. Mod Shift B')
  expect(found('no such setting')).toEqual({})
})

// `filterShortcuts` doesn't look at the keys, so "shift" finds nothing.
test.each([
  ['browser', ['Focus address field', 'Reload page', 'Find on page']],
  ['tab', ['Close active tab', 'Previous tab', 'Next tab', 'Select tab by number']],
  ['Task', ['New Task', 'Reopen closed Task']],
  ['shift', []],
])('the shortcuts that %j finds', (query, labels) => {
  expect(filterShortcuts(query).flatMap(({ items }) => items.map(({ label }) => label))).toEqual(labels)
})
