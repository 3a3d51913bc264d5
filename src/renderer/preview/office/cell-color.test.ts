import { expect, it } from 'vitest'
import { cellColor, paletteOf } from './cell-color.ts'

const palette = paletteOf(
  '<a:dk1> <a:sysClr val="windowText" lastClr="000000"/> </a:dk1><a:accent1><a:srgbClr val="4F81BD"/></a:accent1>',
)

it.each([
  [{ rgb: 'FFDDEBF7' }, '#DDEBF7'],
  [{ theme: '1' }, '#000000'],
  [{ theme: '4', tint: '0.7999' }, 'color-mix(in srgb, white 80%, #4F81BD)'],
  [{ theme: '4', tint: '-0.25' }, 'color-mix(in srgb, black 25%, #4F81BD)'],
  [{ theme: '7' }, undefined],
  [{ rgb: 'red;}' }, undefined],
  [{ indexed: '10' }, '#FF0000'],
  [{ indexed: '64' }, undefined],
  [undefined, undefined],
])('%j is shown as %s', (color, shown) => {
  expect(cellColor(color, palette)).toBe(shown)
})
