import { beforeEach, expect, test, vi } from 'vitest'
import { Reading } from './reading.ts'

let reading: Reading
let field: HTMLTextAreaElement
const scrollBy = vi.fn()

beforeEach(() => {
  localStorage.clear()
  document.body.innerHTML = '<div style="overflow-y: auto"><p>An answer</p></div><textarea></textarea>'
  const answer = document.querySelector('div')!
  Object.defineProperty(answer, 'clientHeight', { value: 400 })
  answer.scrollBy = scrollBy
  field = document.querySelector('textarea')!
  scrollBy.mockClear()
  reading = new Reading()
})
const press = () => reading.begin(document.querySelector('p')!, () => field.focus())
const taken = (keys: string[]) => keys.filter(key => reading.takes(new KeyboardEvent('keydown', { key })))

test('only who writes with an input method is in the message right behind a press into an answer', () => {
  press()
  expect(document.activeElement).not.toBe(field)
  reading.noteComposition()
  press()
  expect(document.activeElement).toBe(field)
})

test('he scrolls the answer until he writes', () => {
  reading.noteComposition()
  press()
  expect(taken(['ArrowDown', ' ', 'ArrowUp', 'n', ' ', 'ArrowUp'])).toEqual(['ArrowDown', ' ', 'ArrowUp'])
  expect(scrollBy).toHaveBeenCalledTimes(3)
  press()
  field.blur()
  expect(taken(['ArrowDown'])).toEqual([])
})

test('what is selected in an answer stays so', () => {
  reading.noteComposition()
  document.getSelection()!.selectAllChildren(document.querySelector('p')!)
  press()
  expect(document.activeElement).not.toBe(field)
})
