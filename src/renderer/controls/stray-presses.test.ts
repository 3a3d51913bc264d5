/*
 * Plays presses and keys against `dropStrayPresses` and checks which still get through. Its
 * listeners sit on the window in the capture phase and those here on the body, so `heard` holds
 * just what wasn't dropped. One clock stamps the events and runs on from test to test, because the
 * last press is remembered beyond the test that made it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { dropStrayPresses } from './stray-presses.ts'

// Once for all tests: nothing takes these listeners off again.
dropStrayPresses(window)
const heard: string[] = []
let time = 0

beforeEach(() => {
  heard.length = 0
  // Far beyond the 300 ms of a double click, so a test's first press never follows the last one of
  // the test before.
  time += 10_000
  document.body.innerHTML = `
    <p id="text">Words</p>
    <button id="one" type="button"></button><button id="two" type="button"></button>
    <form><button id="send"></button></form>
    <div role="menu" data-state="closed"><div id="item" role="menuitem" tabindex="0"></div></div>
    <textarea id="field"></textarea>`
  for (const type of ['pointerdown', 'click', 'keydown']) document.body.addEventListener(type, listen)
})
afterEach(() => {
  for (const type of ['pointerdown', 'click', 'keydown']) document.body.removeEventListener(type, listen)
})
function listen({ target, type }: Event): void {
  heard.push(`${type} ${(target as Element).id}`)
}

function send(id: string, event: Event): void {
  // An own property hides the event's real time, so the intervals are exact.
  Object.defineProperty(event, 'timeStamp', { value: time })
  document.getElementById(id)!.dispatchEvent(event)
}

/**
 * Each press comes 100 ms after the one before, at the same place unless `x` says otherwise.
 * `detail` is the system's count of clicks.
 */
function press(id: string, detail: number, x = 0): void {
  time += 100
  const place = { bubbles: true, cancelable: true, clientX: x }
  send(id, new MouseEvent('pointerdown', place))
  send(id, new MouseEvent('click', { ...place, detail }))
}

const clicks = () => heard.filter(one => one.startsWith('click')).map(one => one.slice(6))

// In the long row the presses come at 0, 100, up to 700 ms. Those on `two` up to 500 ms still
// count for `one` and are dropped; at 600 ms the hurry is over, and the last two are heard.
test.each([
  ['what has come under the pointer is not meant', ['one', 'two'], ['one']],
  ['nor is it after a press beside', ['text', 'two'], ['text']],
  ['a button that goes on from step to step takes each', ['one', 'one', 'one'], ['one', 'one', 'one']],
  ['nor is it by a third press', ['one', 'two', 'two'], ['one']],
  [
    'there are few: who goes on means each',
    ['one', 'two', 'two', 'two', 'two', 'two', 'one', 'two'],
    ['one', 'one', 'two'],
  ],
  ['a word is selected by two, and its line by three', ['text', 'text', 'text'], ['text', 'text', 'text']],
  ['a form is sent once', ['send', 'send'], ['send']],
  ['a menu that closes takes none', ['item'], []],
])('of a double click, %s', (_, pressed, acted) => {
  for (const [index, id] of pressed.entries()) press(id, index + 1)
  expect(clicks()).toEqual(acted)
})

test('two clicks in a hurry, and two at one place, are what they are', () => {
  press('one', 1)
  press('two', 1)
  press('one', 1, 300)
  press('one', 2, 300)
  expect(clicks()).toEqual(['one', 'two', 'one', 'one'])
})

test('who presses what he has seen come there presses once, also where the system counts two', () => {
  const counts: number[] = []
  const count = ({ detail }: MouseEvent) => counts.push(detail)
  document.body.addEventListener('click', count)
  press('one', 1)
  // With the 100 ms that `press` adds this makes 350, so the second press stands for itself and
  // its count of 2 becomes 1.
  time += 250
  press('two', 2)
  send('two', new MouseEvent('dblclick', { bubbles: true, detail: 2 }))
  document.body.removeEventListener('click', count)
  expect(clicks()).toEqual(['one', 'two'])
  expect(counts).toEqual([1, 1])
})

test('the box of a to-do takes each press, though its note draws it anew', () => {
  const todo = '<div data-content-type="checkListItem"><input id="box"></div>'
  document.body.innerHTML = `<div data-id="todo">${todo}</div>`
  press('box', 1)
  // The input is a new element now, but the block with `data-id` is the same, and the press is
  // remembered by that.
  document.querySelector('[data-id]')!.innerHTML = todo
  press('box', 2)
  expect(clicks()).toEqual(['box', 'box'])
})

test('a dialog is not closed by the second press of what has opened it, nor pressed by one from another window', () => {
  press('one', 1)
  press('text', 2)
  expect(heard).toEqual(['pointerdown one', 'click one'])
  // It lies 300 px away, so a count of 2 means that its first press went to another window.
  press('two', 2, 300)
  expect(clicks()).toEqual(['one'])
})

// The last column counts the keydowns heard, the first one included: 1 means that the repeat was
// dropped.
test.each([
  ['one', 'two', 'Enter', 1],
  ['one', 'one', 'Enter', 1],
  ['field', 'one', 'Enter', 1],
  ['field', 'field', 'Enter', 2],
  ['one', 'two', 'ArrowDown', 2],
])('a key that is held down on %s and then %s: %s', (first, then, key, times) => {
  const options = { bubbles: true, cancelable: true, code: key, key }
  send(first, new KeyboardEvent('keydown', options))
  send(then, new KeyboardEvent('keydown', { ...options, repeat: true }))
  expect(heard.length).toBe(times)
})
