/*
 * Checks that a newer `begin` takes the wait over from an older one, whose callback is then never
 * run.
 */
import { expect, test } from 'vitest'
import { Turn } from './turn.ts'

test('only what was asked for last ends the wait, whether it comes or fails', async () => {
  const turn = new Turn()
  const ended: unknown[] = []
  turn.begin(Promise.resolve(), true, hasCome => ended.push(['first', hasCome]))
  expect(turn.isInPlace).toBe(true)
  let fail = () => {}
  const second = new Promise<void>((_, reject) => {
    fail = reject
  })
  turn.begin(second, false, hasCome => ended.push(['second', hasCome]))
  // The first promise's handler has run after this, and has found another change in place.
  await Promise.resolve()
  expect([turn.isUnderWay, turn.isInPlace, ended]).toEqual([true, false, []])
  fail()
  await second.catch(() => undefined)
  expect([turn.isUnderWay, ended]).toEqual([false, [['second', false]]])
})
