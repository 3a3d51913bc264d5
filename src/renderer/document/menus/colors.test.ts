/*
 * Checks the recent colours and the highlight colour by way of localStorage, which is emptied
 * before each test so that nothing carries over.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  highlightColor,
  readRecentDocumentColors,
  rememberHighlightColor,
  rememberRecentColor,
} from './colors.ts'

beforeEach(() => localStorage.clear())

test('the five colours used last are kept, each once', () => {
  localStorage.setItem('corvana:document-last-used-color', '{"color":"red","kind":"text"}')
  expect(readRecentDocumentColors()).toEqual([{ color: 'red', kind: 'text' }])
  // The second blue moves to the front instead of taking another place, and purple then pushes out
  // red, the oldest.
  for (const color of ['blue', 'green', 'pink', 'gray', 'blue', 'purple']) {
    rememberRecentColor({ color, kind: 'background' })
  }
  expect(readRecentDocumentColors().map(({ color }) => color)).toEqual([
    'purple',
    'blue',
    'gray',
    'pink',
    'green',
  ])
  // The older key still holds red, but isn't asked once the newer one exists.
  localStorage.setItem('corvana:document-recent-colors', '{broken')
  expect(readRecentDocumentColors()).toEqual([])
})

test('the highlight key uses the background that a block was given last', () => {
  expect(highlightColor()).toBe('yellow')
  rememberHighlightColor('green')
  rememberHighlightColor('default')
  expect(highlightColor()).toBe('green')
})
