import { beforeEach, expect, test } from 'vitest'
import { HeadStart } from './head-start.ts'

let start: HeadStart
beforeEach(() => {
  localStorage.clear()
  document.body.innerHTML = '<p>An answer</p><div tabindex="0"></div><textarea></textarea>'
  start = new HeadStart()
})
const find = (name: string) => document.querySelector<HTMLElement>(name)!
const begin = () =>
  start.begin(() => {
    find('textarea').focus()
    // As browsers do.
    document.getSelection()!.collapse(find('textarea'))
  })

test('only who writes with an input method is in the text before he writes', () => {
  find('div').focus()
  for (const accent of ['é', '~']) start.noteComposed(accent)
  begin()
  expect(document.activeElement).toBe(find('div'))
  start.noteComposed('你')
  begin()
  expect(document.activeElement).toBe(find('textarea'))
})

test.each(['div', 'body'])(
  'what else he does finds the keyboard and the selection as they were, in %s',
  pressed => {
    start.noteComposed('việt')
    find(pressed).focus()
    document.getSelection()!.selectAllChildren(find('p'))
    begin()
    start.end()
    expect(document.activeElement).toBe(find(pressed))
    expect(String(document.getSelection())).toBe('An answer')
  },
)

test('his word stays where it has begun', () => {
  start.noteComposed('việt')
  find('div').focus()
  begin()
  start.stay()
  start.end()
  expect(document.activeElement).toBe(find('textarea'))
})
