/*
 * Plays presses, moves and waits on a small page with two lists and checks which buttons get a
 * click. One pretended clock, time, serves both performance.now and the events. Before each test
 * the page is built anew and the mouse comes to rest on row one; the test then acts from there.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { dropStrayPresses, MISSED_PRESS } from './stray-presses.ts'

// Called once for all tests, so what it remembers of pointer and rows passes from one into the
// next.
dropStrayPresses(window)
let clicks: string[]
let time = 0

afterEach(() => vi.restoreAllMocks())
beforeEach(() => {
  vi.spyOn(performance, 'now').mockImplementation(() => time)
  clicks = []
  document.body.innerHTML = `
    <ul><li><button id="one"></button></li><li><button id="two"></button></li><li><button id="three"></button></li></ul>
    <ul><li><button id="other"></button></li></ul>`
  for (const button of document.querySelectorAll('button')) button.onclick = () => clicks.push(button.id)
  // It lies under the pointer.
  Object.assign(document.querySelector('ul')!, { matches: () => true })
  // Time is never set back. A minute outlasts the 15,000 ms that a press in the test before may
  // still explain a new row. The detour over 999 makes row one count as reached by hand, wherever
  // the mouse was left.
  time += 60_000
  aimAt('one', 999)
  aimAt('one', mouse.clientX)
  time += 2_000
})

const mouse = { bubbles: true, cancelable: true, clientX: 5, pointerType: 'mouse' }
/**
 * An event's own timeStamp would be real time, so a property on the event covers it. A scroll
 * starts at the list, since followAim asks whether its target is hovered.
 */
function send(type: string, at: string, more: PointerEventInit = {}, timeStamp = time): void {
  const event = new PointerEvent(type, { ...mouse, ...more })
  Object.defineProperty(event, 'timeStamp', { value: timeStamp })
  const element = document.getElementById(at)!
  const target = type === 'scroll' ? element.closest('ul')! : element
  target.dispatchEvent(event)
}
const come = (id: string, clientX = mouse.clientX) => send('pointerover', id, { clientX })
/**
 * The click is sent even where the pointerdown missed. With a detail of 0 it would count as no
 * pointer's click, and followAim wouldn't lead it back to the pressed row.
 */
function press(id: string, released = id, more?: PointerEventInit): void {
  send('pointerdown', id, more)
  send('pointerup', released, more)
  send('click', released, { detail: 1, ...more })
}
const wait = (ms: number) => {
  time += ms
}
const aimAt = (id: string, clientX: number) => {
  come(id, clientX)
  send('pointermove', id, { clientX })
}
/** A hand is never quite still. */
const tremble = (id: string) => send('pointermove', id)

// Each case has the end of its name, its deeds and the ids clicked, in order. Row two, come under
// a resting mouse, is missed after 400 ms and counts after 600, as NOTICE_MS is 500. Pressing a
// button allows the next row 15,000 ms, so 9,000 will do; once that row has come, the limit is 500
// again.
test.each<[string, (() => void)[], string[]]>([
  ['the row that it was aimed at', [() => press('one')], ['one']],
  ['none that somebody else has just brought there', [() => press('two')], []],
  ['none that he can’t have seen yet', [() => come('two'), () => wait(400), () => press('two')], []],
  ['one that he has seen come', [() => come('two'), () => wait(600), () => press('two')], ['two']],
  ['one that was away for a moment', [() => come('two'), () => wait(100), () => press('one')], ['one']],
  ['that one when it is pressed again', [() => press('two'), () => wait(400), () => press('two')], ['two']],
  [
    'the next row, where he has closed the first, however long that takes',
    [() => press('one'), () => wait(9_000), () => come('two'), () => press('two')],
    ['one', 'two'],
  ],
  [
    'the next row also where he has gone on to it before the first went away',
    [
      () => press('one'),
      () => wait(100),
      () => aimAt('two', 9),
      () => wait(900),
      () => press('three', 'three', { clientX: 9 }),
    ],
    ['one', 'three'],
  ],
  [
    'none that comes after that one',
    [() => press('one'), () => wait(900), () => come('two'), () => wait(900), () => press('three')],
    ['one'],
  ],
  [
    'what the wheel has brought, though the list glides on for a while',
    [
      () => send('wheel', 'one'),
      ...['two', 'one', 'three', 'two', 'three'].flatMap(id => [
        () => wait(200),
        () => send('scroll', id),
        () => come(id),
        () => tremble(id),
      ]),
      () => wait(100),
      () => press('one'),
    ],
    ['one'],
  ],
  [
    'what Enter has brought, which an input method tells with the time of an earlier one',
    [() => send('keydown', 'one', {}, 0), () => come('two'), () => press('two')],
    ['two'],
  ],
  ['what stands in another list, which he has opened', [() => press('other')], ['other']],
  ['what lies under a finger', [() => press('two', 'two', { pointerType: 'touch' })], ['two']],
  ['the row that went away before the button came up', [() => press('one', 'two')], ['one']],
])('a press is for %s', (_, deeds, pressed) => {
  for (const deed of deeds) deed()
  expect(clicks).toEqual(pressed)
})

// The first press misses, and the event starts at the row that was met. That press also settles
// that the row has been seen, so the second one counts and sends no other.
test('what was pressed instead hears of it', () => {
  const hear = vi.fn()
  document.body.addEventListener(MISSED_PRESS, ({ target }) => hear((target as Element).id))
  press('two')
  wait(900)
  press('two')
  expect(hear.mock.calls).toEqual([['two']])
})
