import { expect, test } from 'vitest'
import { holdTypedText, takeTypedLine, takeTypedText } from './typed-ahead.ts'

const press = (...keys: string[]) => {
  for (const key of keys) document.body.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, key }))
}

test('what is typed before its surface is there is kept, until it is taken or the user turns elsewhere', () => {
  let isShown = true
  const hold = () => holdTypedText(() => isShown)
  press('x')
  hold()
  press('l', 's', ' ', 'é', 'Backspace', 'Shift', 'Enter')
  expect(takeTypedText()).toBe('ls é\x7f\r')
  press('x')
  expect(takeTypedText()).toBe('')

  const leave = () => {
    isShown = false
  }
  for (const turnAway of [
    () => press('Escape'),
    () => window.dispatchEvent(new Event('pointerdown')),
    leave,
  ]) {
    hold()
    press('a')
    turnAway()
    press('b')
    expect(takeTypedText()).toBe('')
  }

  isShown = true
  hold()
  press('a', 'b', 'Backspace', 'ArrowLeft', 'c', 'Enter', 'd')
  expect(takeTypedLine()).toEqual({ isEntered: true, text: 'ac' })

  // Another terminal takes the keyboard before a further key comes: it must not run what was meant for the first.
  hold()
  press('a', 'Enter')
  leave()
  expect(takeTypedText()).toBe('')
})
