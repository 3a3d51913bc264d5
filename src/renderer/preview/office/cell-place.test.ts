import { expect, it } from 'vitest'
import { cellPlace } from './cell-place.ts'

const workbook = {
  rangeOf: (name: string) => (name === 'Total' ? "'Ada''s list'!$B$3:$B$9" : undefined),
  sheets: ['Budget', 'Guests', 'Ada’s list', "Ada's list"],
}

it.each([
  ['B3', { column: 1, row: 2, sheet: 1 }],
  ['budget!$AA$10', { column: 26, row: 9, sheet: 0 }],
  ["'Ada''s list'!A1:C4", { column: 0, row: 0, sheet: 3 }],
  ['Total', { column: 1, row: 2, sheet: 3 }],
  ['Hidden!A1', undefined],
  ['Nothing', undefined],
])('a link to %s leads to %j', (address, place) => {
  expect(cellPlace(address, 1, workbook)).toEqual(place)
})
