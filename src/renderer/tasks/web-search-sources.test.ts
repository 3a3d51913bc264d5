import { beforeEach, expect, it } from 'vitest'
import {
  addCustomSearchSource,
  allSearchSources,
  defaultSearchSourceIds,
  removeCustomSearchSource,
  saveDefaultSearchSources,
  searchTabTitle,
  searchUrlsForQuery,
  WEB_SEARCH_STORAGE_KEYS,
} from './web-search-sources.ts'

beforeEach(() => localStorage.clear())

it('opens each known source once, and the default one when none is known', () => {
  expect(searchUrlsForQuery('  ', ['bing'])).toEqual([])
  const found = searchUrlsForQuery(' a&b ', ['bing', 'gone', 'bing'])
  expect(found).toEqual([{ id: 'bing', label: 'Bing', url: 'https://www.bing.com/search?q=a%26b' }])
  expect(searchUrlsForQuery('a', ['gone']).map(source => source.id)).toEqual(['google'])
})

it('takes sources of the user’s own', () => {
  const template = 'https://s.org/{{query}}?again={{query}}'
  const source = addCustomSearchSource('  My   wiki ', template)!
  expect(source.label).toBe('My wiki')
  // `$&` would be read as a pattern by a plain text replacement.
  expect(source.url('$& x')).toBe('https://s.org/%24%26%20x?again=%24%26%20x')
  saveDefaultSearchSources([source.id, 'gone'])
  expect(defaultSearchSourceIds()).toEqual([source.id])
  removeCustomSearchSource(source.id)
  expect(defaultSearchSourceIds()).toEqual(['google'])
})

it.each([
  ['', 'https://s.org/{{query}}'],
  ['x'.repeat(49), 'https://s.org/{{query}}'],
  ['a', 'https://s.org/'],
  ['a', 'ftp://s.org/{{query}}'],
  ['a', '{{query}}'],
])('refuses the source %j at %s', (label, template) => {
  expect(addCustomSearchSource(label, template)).toBeUndefined()
})

it('reads past what it does not understand', () => {
  const good = { id: 'custom-1', label: 'a', urlTemplate: 'https://s.org/{{query}}' }
  localStorage.setItem(WEB_SEARCH_STORAGE_KEYS.custom, JSON.stringify([null, { ...good, id: 'x' }, good]))
  expect(allSearchSources().filter(source => source.isCustom)).toHaveLength(1)
  localStorage.setItem(WEB_SEARCH_STORAGE_KEYS.custom, '{')
  expect(allSearchSources()).toHaveLength(9)
})

it('names the group of results', () => {
  expect(searchTabTitle('  two   words ')).toBe('two words · Search')
  expect(searchTabTitle(' ')).toBe('New Search')
})
