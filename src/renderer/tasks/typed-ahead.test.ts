import { expect, test } from 'vitest'
import { holdTypedText, takeTypedText } from './typed-ahead.ts'

const type = (keys: readonly string[]) =>
  keys.map(key => window.dispatchEvent(new KeyboardEvent('keydown', { cancelable: true, key })))

test('what is typed for a terminal reaches no other one, and later keys are the page’s again', () => {
  let shown = 'first'
  holdTypedText(() => shown === 'first')
  expect(type(['l', 's', 'Enter'])).toEqual([false, false, false])
  expect(takeTypedText()).toBe('ls\r')

  holdTypedText(() => shown === 'first')
  type(['r', 'm', 'Enter'])
  shown = 'second'
  expect(type(['x'])).toEqual([true])
  expect(takeTypedText()).toBe('')
})
