import { afterEach, beforeEach, expect, test } from 'vitest'
import { goal, goTo, keep, type LetterTaker, loan, settle, taker, takers, turn } from './owner.ts'

/** Each area takes letters as `useTakesLetters` says it. */
const add = (id: string, more: Partial<LetterTaker> = {}) =>
  takers.add({ current: { element: () => document.getElementById(id), focus: () => undefined, ...more } })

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
  takers.clear()
  turn.end()
  loan.end()
  goTo('page')
})

test('one thing takes letters: what is shown in the place where the user is', () => {
  for (const id of ['hidden', 'text', 'chat']) add(id)
  expect(taker()?.element()?.id).toBe('text')
  goTo('beside')
  expect(taker()?.element()?.id).toBe('chat')
  document.querySelector('aside')!.remove()
  expect(taker()?.element()?.id).toBe('text')
})

test('what waits keeps its order, whatever it has waited for', async () => {
  const text = document.getElementById('text')!
  const heard: string[] = []
  text.addEventListener('keydown', event => {
    event.preventDefault()
    heard.push(event.key)
  })
  const press = (key: string) => keep(new KeyboardEvent('keydown', { cancelable: true, key }))
  add('name', { element: () => null, isAbove: true })
  press('a')
  takers.clear()
  press('b')
  add('text', { focus: () => text.focus() })
  settle()
  await expect.poll(() => heard).toEqual(['a', 'b'])
})

test('what is typed waits for what is about to be there, and for nothing else', () => {
  expect([taker(), goal()]).toEqual([undefined, document.getElementById('area')])
  add('text')
  // A name is being saved.
  add('name', { element: () => null, isAbove: true })
  expect([taker(), goal()]).toEqual([undefined, null])
  takers.clear()
  add('text')
  turn.begin(new Promise(() => undefined), false, () => undefined)
  expect([taker(), goal()]).toEqual([undefined, null])
  turn.end()
  const tell = loan.begin(() => undefined)
  expect([taker(), goal()]).toEqual([undefined, null])
  tell(true)
  expect(taker()?.type).toBeDefined()
  loan.end()
  expect(taker()?.element()?.id).toBe('text')
  // As in Files, without a file.
  document.getElementById('area')!.remove()
  expect([taker(), goal()]).toEqual([undefined, undefined])
})
