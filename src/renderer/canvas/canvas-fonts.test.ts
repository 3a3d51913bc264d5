import { DefaultFontFaces } from 'tldraw'
import { expect, test } from 'vitest'
import { canvasFontFaces } from './canvas-fonts.ts'

test('a text that is bold as a whole waits for the bold font: its words would be broken, measured in another one', () => {
  const { normal } = DefaultFontFaces.tldraw_draw
  expect(canvasFontFaces([normal.normal], '700')).toEqual([normal.bold])
  expect(canvasFontFaces([normal.normal], '400')).toEqual([normal.normal])
})
