/*
 * Checks that all listeners of one event share a single read of its detail.
 */
import { expect, test } from 'vitest'
import { onWindowEvent } from './window-events.ts'

test('what comes from the bridge script is copied once, however many hear it', () => {
  const heard: unknown[] = []
  const stops = [1, 2].map(() => onWindowEvent('corvana:workspace-sync', detail => heard.push(detail)))
  const event = new Event('corvana:workspace-sync')
  // The getter makes a new object at each read, so a second read would fail the identity check
  // below.
  Object.defineProperty(event, 'detail', { get: () => ({ refreshes: [] }) })
  window.dispatchEvent(event)
  for (const stop of stops) stop()
  expect(heard).toHaveLength(2)
  expect(heard[0]).toBe(heard[1])
})
