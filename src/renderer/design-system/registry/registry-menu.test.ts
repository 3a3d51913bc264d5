/*
 * Checks the search and the grouping of the menu against the real registry data, so new entries
 * can change the expected results.
 */
import { expect, test } from 'vitest'
import { previewOf } from '../previews/RegistryItemPreview.tsx'
import { REGISTRY_ITEMS } from '../registry-data.ts'
import { matchingItems, REGISTRY_SIDEBAR_GROUPS } from './registry-menu.ts'

// Titles come in the order of the groups, then of the registry; blanks and case in the search
// don't count.
test.each([
  [' DIALOG ', ['Alert Dialog', 'Dialog']],
  ['logo', ['Brand Logo']],
  ['nature', []],
])('searching %j finds %j', (search, titles) => {
  const found = REGISTRY_SIDEBAR_GROUPS.flatMap(({ type }) => matchingItems(type, search))
  expect(found.map(({ title }) => title)).toEqual(titles)
})

test('every entry of the menu has something to show', () => {
  const listed = REGISTRY_SIDEBAR_GROUPS.flatMap(({ type }) => matchingItems(type))
  // Exactly one entry has a type that no group lists.
  expect(listed).toHaveLength(REGISTRY_ITEMS.length - 1)
  expect(listed.filter(item => !previewOf(item))).toEqual([])
})
