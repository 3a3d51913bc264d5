/*
 * Runs keepFieldsOpen on DOM elements with a faked answer to who has the keyboard. Before each
 * test the input `name` is focused and writes the focus events it hears into `heard`, while the
 * stub given as `onGone` keeps `tell` for the tests to call as `turnToWebPage`. A test then turns
 * the window away or back and compares `heard`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { keepFieldsOpen } from './open-fields.ts'

let heard: string[]
let turnToWebPage: () => void
let stop: () => void
let name: HTMLElement
let other: HTMLElement

beforeEach(() => {
  heard = []
  name = document.createElement('input')
  other = document.createElement('button')
  document.body.replaceChildren(name, other)
  for (const type of ['blur', 'focusout', 'focus', 'focusin'])
    name.addEventListener(type, () => heard.push(type))
  name.focus()
  // Focusing the field was heard too, and the tests count from after it.
  heard.length = 0
  stop = keepFieldsOpen(tell => {
    turnToWebPage = tell
    return () => undefined
  })
})
afterEach(() => {
  stop()
  vi.restoreAllMocks()
})

/** As a browser tells it, in this order. */
function turnWindow(hasKeyboard: boolean): void {
  vi.spyOn(document, 'hasFocus').mockReturnValue(hasKeyboard)
  const types = hasKeyboard ? ['focus', 'focusin'] : ['blur', 'focusout']
  if (hasKeyboard) window.dispatchEvent(new FocusEvent('focus'))
  // Only the names longer than five letters, `focusin` and `focusout`, bubble.
  for (const type of types)
    document.activeElement?.dispatchEvent(new FocusEvent(type, { bubbles: type.length > 5 }))
  if (!hasKeyboard) window.dispatchEvent(new FocusEvent('blur'))
}

test.each<[string, () => void, string[]]>([
  ['another program, and back', () => turnWindow(true), []],
  ['a web page, or a small window', () => turnToWebPage(), ['blur', 'focusout']],
  [
    'another program while something else is given the keyboard',
    () => {
      other.focus()
      heard.length = 0
      turnWindow(true)
    },
    ['blur', 'focusout'],
  ],
])('a field whose user turns to %s hears of it as if he had left it, or not at all', (_, then, told) => {
  turnWindow(false)
  expect(heard).toEqual([])
  then()
  expect(heard).toEqual(told)
  heard.length = 0
  // The faked `hasFocus` has to go first, so that the step between two fields is judged by the
  // document's own answer.
  vi.restoreAllMocks()
  name.focus()
  other.focus()
  // Where `name` had lost the focus, getting it back is heard before these two.
  expect(heard.slice(-2)).toEqual(['blur', 'focusout'])
})

test('a web page may have the keyboard before this page has lost it', () => {
  turnToWebPage()
  // No field was held back when `tell` ran, so it told nothing; the events now pass because the
  // page already counts as left.
  turnWindow(false)
  expect(heard).toEqual(['blur', 'focusout'])
})
