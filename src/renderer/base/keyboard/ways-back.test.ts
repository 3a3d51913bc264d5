/*
 * Tries both memories of `WaysBack` on a small page: elements are noted first, then the page is
 * altered, since the answers depend on its state when they are asked for.
 */
import { beforeEach, expect, test } from 'vitest'
import { WaysBack } from './ways-back.ts'

beforeEach(() => {
  document.body.innerHTML = `
    <button id="button"></button>
    <div id="menu" role="menu"><div id="item" role="menuitem"></div></div>
    <div id="submenu" role="menu"></div>
    <div id="page"><div id="table" tabindex="-1"><p><i id="cell" tabindex="0" aria-selected="true"></i></p></div></div>`
})
const find = (id: string) => document.getElementById(id)!

test('behind a submenu is what was before its menu, if that closes with it', () => {
  const ways = new WaysBack()
  ways.noteLayer(find('menu'), find('button'))
  ways.noteLayer(find('submenu'), find('item'))
  expect(ways.behind(find('submenu'))).toBe(find('item'))
  find('menu').dataset.state = 'closed'
  // The item lies in a menu that is closing now, so the search goes on with what was noted for
  // that menu.
  expect(ways.behind(find('submenu'))).toBe(find('button'))
})

test.each([
  ['is there', () => undefined, 'cell'],
  ['has gone', () => find('cell').remove(), 'table'],
  ['is no longer chosen', () => find('cell').setAttribute('aria-selected', 'false'), 'table'],
  ['has gone with its table', () => find('table').remove(), undefined],
])('who comes back to a page goes on in the cell, or where that was: it %s', (_, change, place) => {
  const ways = new WaysBack()
  // This notes the table too, as the nearest ancestor with tabindex -1, so it can still answer
  // once the cell can't.
  ways.noteWithin(find('page'), find('cell'))
  change()
  expect(ways.within(find('page'))?.id).toBe(place)
  ways.forget()
  expect(ways.within(find('page'))).toBeUndefined()
})
