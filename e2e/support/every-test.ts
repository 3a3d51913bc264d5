import { afterEach, expect } from 'vitest'
import { keyboardFaults } from './keyboard-watch.ts'

afterEach(() => {
  // One fault leads to others.
  expect(keyboardFaults.splice(0).slice(0, 5), 'Faults of the keyboard').toEqual([])
})
