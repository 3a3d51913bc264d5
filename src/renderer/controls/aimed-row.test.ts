import { beforeEach, expect, test } from 'vitest'
import { dropStrayPresses } from './stray-presses.ts'

dropStrayPresses(window)
let clicks: string[]

beforeEach(() => {
  clicks = []
  document.body.innerHTML = '<ul><li><button id="one"></button></li><li><button id="two"></button></li></ul>'
  for (const button of document.querySelectorAll('button')) button.onclick = () => clicks.push(button.id)
  // Beside both, and long after the last press.
  send('pointermove', document.body, { clientX: 999 })
})

const mouse = { bubbles: true, cancelable: true, clientX: 5, pointerType: 'mouse' }
let time = 0
function send(type: string, at: Element | string, more: PointerEventInit = {}): void {
  const event = new PointerEvent(type, { ...mouse, ...more })
  Object.defineProperty(event, 'timeStamp', { value: time })
  const element = typeof at === 'string' ? document.getElementById(at)! : at
  element.dispatchEvent(event)
}
function press(id: string, released = id, more?: PointerEventInit): void {
  time += 1_000
  send('pointerdown', id, more)
  send('click', released, { detail: 1, ...more })
}

test.each<[string, (() => void)[], string[]]>([
  ['the row that it was aimed at', [() => press('one')], ['one']],
  ['none that has come there since', [() => press('two')], []],
  ['that one when it is pressed again', [() => press('two'), () => press('two')], ['two']],
  [
    'the next row, where the user has closed the first',
    [() => press('one'), () => press('two')],
    ['one', 'two'],
  ],
  [
    'what came there as he scrolled',
    [() => send('wheel', 'one'), () => send('pointerover', 'two'), () => press('two')],
    ['two'],
  ],
  ['what lies under a finger', [() => press('two', 'two', { clientX: 6, pointerType: 'touch' })], ['two']],
  ['the row that went away before the button came up', [() => press('one', 'two')], ['one']],
])('a press is for %s', (_, deeds, pressed) => {
  send('pointermove', 'one')
  for (const deed of deeds) deed()
  expect(clicks).toEqual(pressed)
})

test('only the first row that comes behind a press was brought by it', () => {
  send('pointermove', 'one')
  press('one')
  send('pointerover', 'two')
  press('one')
  expect(clicks).toEqual(['one'])
})
