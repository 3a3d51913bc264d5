/*
 * Parses small tables and checks the columns and row lengths they are given, also for absurd
 * spans.
 */
import { expect, test } from 'vitest'
import { limitMergedCells, placeCells } from './merged-cells.ts'

const rowsOf = (html: string) => [
  ...new DOMParser().parseFromString(`<table>${html}</table>`, 'text/html').querySelectorAll('tr'),
]

test('cells stand beside those that reach down from above', () => {
  const rows = rowsOf(`
    <tr><td rowspan=2>a</td><td colspan=2>b</td><td rowspan=0>c</td></tr>
    <tr><td>d</td><td>e</td></tr>
    <tr><td>f</td></tr>`)
  const places = placeCells(rows).map(({ cells, length }) => [
    cells.map(({ cell, column }) => `${column}${cell.textContent}`).join(' '),
    length,
  ])
  // a holds column 0 for two rows and c, with rowspan 0, holds column 3, so d starts at 1 and its
  // row is 4 long.
  expect(places).toEqual([
    ['0a 1b 3c', 4],
    ['1d 2e', 4],
    ['0f', 1],
  ])
})

test('no page makes a table of a billion places', () => {
  const wide = `<tr>${'<td colspan=1000000000 rowspan="1000000000">x</td>'.repeat(200)}</tr>`
  const lengths = placeCells(rowsOf(wide.repeat(10))).map(({ length }) => length)
  // The first row ends at 299: 100 columns for its first cell, then one for each of the other 199.
  expect(Math.max(...lengths)).toBeLessThan(500)
  expect(limitMergedCells(`<table>${wide}</table>`)).toContain('colspan="100" rowspan="1"')
})
