/*
 * Checks that windows of a text join up again, that a changed text or a missing version is
 * refused, and where the size limit lies.
 */
import { expect, test } from 'vitest'
import { readResourceWindow } from './resource-window.ts'

test('a long text comes in parts that belong together', () => {
  const text = 'é'.repeat(40_000)
  const first = readResourceWindow(text, {})
  expect(first).toMatchObject({ hasMore: true, nextOffset: 16_000 })
  // 16,000 + 32,000 lies past the end, so the second window stops at 40,000.
  const next = { expectedVersion: first.version, maxChars: 32_000, offset: first.nextOffset }
  const second = readResourceWindow(text, next)
  expect(first.content + second.content).toBe(text)
  expect(second.hasMore).toBe(false)
  expect(() => readResourceWindow(`${text}!`, next)).toThrow('Resource changed')
  expect(() => readResourceWindow(text, { offset: 1 })).toThrow('continuation version is missing')
})

test('limits', () => {
  expect(readResourceWindow('', {})).toEqual({
    content: '',
    hasMore: false,
    nextOffset: 0,
    version: '0-811c9dc5',
  })
  // `é` takes two bytes in UTF-8, which makes 1,048,578 bytes, two over the limit.
  expect(() => readResourceWindow('é'.repeat(524_289), {})).toThrow('Resource exceeds the 1 MiB text limit.')
})
