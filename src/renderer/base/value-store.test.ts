/*
 * Covers how `ValueStore` tells its subscribers when one of them throws, or when they change in
 * the middle of a round.
 */
import { expect, test, vi } from 'vitest'
import { ValueStore } from './value-store.ts'

test('a subscriber that throws keeps the change from nobody else', () => {
  const store = new ValueStore(0)
  const reported = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const failure = new Error('cannot draw')
  store.subscribe(() => {
    throw failure
  })
  const seen: number[] = []
  store.subscribe(() => seen.push(store.get()))
  store.set(1)
  // The store holds 1 already, so nobody is told again.
  store.set(1)
  expect(seen).toEqual([1])
  expect(reported.mock.calls).toEqual([[expect.any(String), failure]])
  reported.mockRestore()
})

test('subscribers come and go while others are told', () => {
  const store = new ValueStore(0)
  const told: string[] = []
  // As React does it when a component changes what it reads.
  let leave = store.subscribe(subscribeAnew)
  function subscribeAnew() {
    told.push('anew')
    leave()
    leave = store.subscribe(subscribeAnew)
    leaveLast()
  }
  const last = () => told.push('last')
  const leaveLast = store.subscribe(last)
  // The same function once more, as a subscription of its own: `leaveLast` ends only the first.
  store.subscribe(last)
  store.set(1)
  expect(told).toEqual(['anew', 'last'])
  store.set(2)
  // Subscribing anew has put that one at the end of the set, so the order is reversed in the
  // second round.
  expect(told).toEqual(['anew', 'last', 'last', 'anew'])
})
