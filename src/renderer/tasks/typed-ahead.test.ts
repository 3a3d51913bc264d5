import { expect, test } from 'vitest'
import { holdTypedText, takeTypedLine, takeTypedText } from './typed-ahead.ts'

const press = (...keys: string[]) => {
  for (const key of keys) document.body.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, key }))
}

test('what is typed before its surface is there is kept, until it is taken or the user turns elsewhere', () => {
  press('x')
  holdTypedText()
  press('l', 's', ' ', 'é', 'Backspace', 'Shift', 'Enter')
  expect(takeTypedText()).toBe('ls é\x7f\r')
  press('x')
  expect(takeTypedText()).toBe('')

  for (const turnAway of [() => press('Escape'), () => window.dispatchEvent(new Event('pointerdown'))]) {
    holdTypedText()
    press('a')
    turnAway()
    press('b')
    expect(takeTypedText()).toBe('')
  }

  holdTypedText()
  press('a', 'b', 'Backspace', 'ArrowLeft', 'c', 'Enter', 'd')
  expect(takeTypedLine()).toEqual({ isEntered: true, text: 'ac' })
})
