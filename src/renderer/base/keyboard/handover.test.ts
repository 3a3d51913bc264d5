import { expect, test } from 'vitest'
import { Handover } from './handover.ts'

test('what is given the keyboard has it half a second later, until this page takes it back', () => {
  const handover = new Handover()
  expect([handover.isOnItsWay(0), handover.end()]).toEqual([false, false])
  handover.begin(1_000)
  expect([1_100, 1_499, 1_500].map(now => handover.isOnItsWay(now))).toEqual([true, true, false])
  expect([handover.end(), handover.isOnItsWay(1_100), handover.end()]).toEqual([true, false, false])
})
