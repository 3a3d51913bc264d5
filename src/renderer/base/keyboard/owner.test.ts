import { afterEach, beforeEach, expect, test } from 'vitest'
import { loan, turn } from './memory.ts'
import {
  addTaker,
  giveKeyboard,
  goalOfKeys,
  goToPlace,
  type LetterTaker,
  letterTaker,
  typeLater,
} from './owner.ts'

/** Each area takes letters as `useTakesLetters` says it. */
const add = (id: string, more: Partial<LetterTaker> = {}) =>
  added.push(
    addTaker({ current: { element: () => document.getElementById(id), focus: () => undefined, ...more } }),
  )
const added: (() => void)[] = []
const removeAll = () => {
  for (const remove of added.splice(0)) remove()
}

beforeEach(() => {
  document.body.innerHTML = `
    <div data-keyboard-place="page">
      <section data-keyboard-area inert><textarea id="hidden"></textarea></section>
      <section data-keyboard-area id="area"><textarea id="text"></textarea></section>
    </div>
    <aside data-keyboard-place="beside"><div data-keyboard-area><textarea id="chat"></textarea></div></aside>
    <input id="name" />`
})
afterEach(() => {
  removeAll()
  turn.end()
  loan.end()
  goToPlace('page')
})

test('one thing takes letters: what is shown in the place where the user is', () => {
  for (const id of ['hidden', 'text', 'chat']) add(id)
  expect(letterTaker()?.element()?.id).toBe('text')
  goToPlace('beside')
  expect(letterTaker()?.element()?.id).toBe('chat')
  document.querySelector('aside')!.remove()
  expect(letterTaker()?.element()?.id).toBe('text')
})

test('what waits keeps its order, whatever it has waited for', async () => {
  const text = document.getElementById('text')!
  const heard: string[] = []
  text.addEventListener('keydown', event => {
    event.preventDefault()
    heard.push(event.key)
  })
  const press = (key: string) => typeLater(new KeyboardEvent('keydown', { cancelable: true, key }))
  add('name', { element: () => null, isAbove: true })
  press('a')
  removeAll()
  press('b')
  add('text', { focus: () => text.focus() })
  giveKeyboard()
  await expect.poll(() => heard).toEqual(['a', 'b'])
})

test('what is typed waits for what is about to be there, and for nothing else', () => {
  expect([letterTaker(), goalOfKeys()]).toEqual([undefined, document.getElementById('area')])
  add('text')
  // A name is being saved.
  add('name', { element: () => null, isAbove: true })
  expect([letterTaker(), goalOfKeys()]).toEqual([undefined, null])
  removeAll()
  add('text')
  turn.begin(new Promise(() => undefined), false, () => undefined)
  expect([letterTaker(), goalOfKeys()]).toEqual([undefined, null])
  turn.end()
  const tell = loan.begin(() => undefined)
  expect([letterTaker(), goalOfKeys()]).toEqual([undefined, null])
  tell(true)
  expect(letterTaker()?.type).toBeDefined()
  loan.end()
  expect(letterTaker()?.element()?.id).toBe('text')
  // As in Files, without a file.
  document.getElementById('area')!.remove()
  expect([letterTaker(), goalOfKeys()]).toEqual([undefined, undefined])
})
