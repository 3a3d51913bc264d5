/*
 * Checks typeInto on a real textarea: each case writes the field as text with bars for the cursor
 * or selection, and listeners must hear of the final value.
 */
import { expect, test } from 'vitest'
import { typeInto } from './type-into.ts'

test.each([
  ['a letter', 'ab|cd', 'x', 'abx|cd'],
  ['a letter over a selection', 'a|bc|d', 'x', 'ax|d'],
  ['a deleted letter', 'ab|cd', 'Backspace', 'a|cd'],
  ['a deleted picture of two characters', 'a😀|b', 'Backspace', 'a|b'],
  ['a deleted selection', 'a|bc|d', 'Backspace', 'a|d'],
  ['nothing before the cursor', '|ab', 'Backspace', '|ab'],
])('%s', (_, before, key, after) => {
  const field = document.createElement('textarea')
  // One bar leaves two pieces and a bare cursor. Two bars leave three: "a|bc|d" becomes "abcd"
  // with 1 to 3 selected.
  const [start, selected = '', end] = before.split('|')
  field.value = end === undefined ? start! + selected : start! + selected + end
  field.setSelectionRange(start!.length, start!.length + (end === undefined ? 0 : selected.length))
  let told = ''
  field.addEventListener('input', () => {
    told = field.value
  })
  typeInto(field, key)
  const cursor = field.selectionStart
  expect(`${field.value.slice(0, cursor)}|${field.value.slice(cursor)}`).toBe(after)
  expect(told).toBe(field.value)
})
