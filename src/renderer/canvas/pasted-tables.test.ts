import { expect, test } from 'vitest'
import { tablesAsLines } from './pasted-tables.ts'

test('a pasted table keeps the words of its cells apart, and what stands around it', () => {
  const cells =
    '<p>A</p><table><caption>Prices</caption><tr><td><b>Tea</b></td><td>2</td></tr><tr><td>Milk</td></tr></table>'
  expect(tablesAsLines(cells)).toBe('<p>A</p>Prices<div><b>Tea</b> 2 </div><div>Milk </div>')
})
