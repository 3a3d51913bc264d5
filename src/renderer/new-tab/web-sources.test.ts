import { expect, test } from 'vitest'
import { WEB_SEARCH_SOURCES } from '../tasks/web-search-sources.ts'
import { isSameChoice, sourcesLabel } from './web-sources.ts'

test.each([
  [[], 'Google'],
  [['gone'], 'Google'],
  [['bing'], 'Bing'],
  [['zhihu', 'x'], 'Zhihu、X'],
  [['google', 'youtube', 'x', 'bing', 'baidu'], 'Google、YouTube +3'],
])('the sources %j read %j', (ids, label) => {
  expect(sourcesLabel(WEB_SEARCH_SOURCES, ids)).toBe(label)
})

test('another order is the same choice', () => {
  expect(isSameChoice(['x', 'bing'], ['bing', 'x'])).toBe(true)
  expect(isSameChoice(['x'], ['bing', 'x'])).toBe(false)
})
