import { afterEach, expect, it, vi } from 'vitest'
import { keptText, keptValue } from './kept-value.ts'

afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

const sizes = keptValue('sizes', stored => (Array.isArray(stored) ? stored : undefined), [1])

it('reads back what it wrote, and the fallback where nothing usable is stored', () => {
  expect(sizes.read()).toEqual([1])
  expect(sizes.write([2, 3])).toBe(true)
  expect(sizes.read()).toEqual([2, 3])
  for (const unusable of ['[2', '{}', 'null']) {
    localStorage.setItem('sizes', unusable)
    expect(sizes.read()).toEqual([1])
  }
  sizes.write(undefined)
  expect(localStorage.length).toBe(0)
  const id = keptText('id', text => text, undefined)
  id.write('007')
  expect([id.read(), localStorage.getItem('id')]).toEqual(['007', '007'])
})

it('stops nobody when the storage is full or switched off', () => {
  const fail = () => {
    throw new DOMException('full', 'QuotaExceededError')
  }
  vi.stubGlobal('localStorage', { getItem: fail, removeItem: fail, setItem: fail })
  expect([sizes.read(), sizes.write([2]), sizes.write(undefined)]).toEqual([[1], false, false])
})
