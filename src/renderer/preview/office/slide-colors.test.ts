import { expect, it } from 'vitest'
import { within } from './elements.ts'
import { restoreColors, themeColors } from './slide-colors.ts'

const parse = (xml: string) =>
  new DOMParser().parseFromString(`<p:x xmlns:a="urn:a" xmlns:p="urn:p">${xml}</p:x>`, 'application/xml')

const theme = themeColors(
  parse(
    `<a:clrScheme><a:dk1><a:sysClr lastClr="101010"/></a:dk1><a:accent1><a:srgbClr val="4472C4"/></a:accent1></a:clrScheme>`,
  ),
)
const line = '<a:ln><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill></a:ln>'
const solid = (change = '') => `<a:solidFill><a:schemeClr val="accent1">${change}</a:schemeClr></a:solidFill>`

it.each([
  // As its style says.
  ['', 'accent2'],
  ['<a:noFill/>', undefined],
  [solid(), 'accent1'],
  [solid('<a:lumMod val="20000"/><a:lumOff val="80000"/>'), 'dae3f3ff'],
  [solid('<a:alpha val="50000"/>'), '4472c480'],
  [
    '<a:gradFill><a:gs><a:srgbClr val="104080"/></a:gs><a:gs><a:srgbClr val="FFFFFF"/></a:gs></a:gradFill>',
    '104080',
  ],
])('a shape with the ground %j is drawn on %s', (ground, color) => {
  const style =
    '<p:style><a:fillRef idx="1"><a:schemeClr val="accent2"/></a:fillRef><a:fontRef><a:srgbClr val="EEEEEE"/></a:fontRef></p:style>'
  const slide = parse(`<p:sp><p:spPr>${ground}${line}</p:spPr>${style}<p:txBody><a:p/></p:txBody></p:sp>`)
  restoreColors(slide, theme)
  // The kit takes the first.
  const [fill] = within(within(slide, 'spPr')[0], 'solidFill')
  expect(fill?.children[0]?.getAttribute('val')).toBe(color)
  const [letters] = within(within(slide, 'txBody')[0], 'defRPr')
  expect(within(letters, 'srgbClr')[0]?.getAttribute('val')).toBe('EEEEEE')
})

it('a picture that fills a shape is drawn below its text', () => {
  const slide = parse('<p:sp><p:spPr><a:blipFill><a:blip/></a:blipFill></p:spPr></p:sp>')
  restoreColors(slide, theme)
  const [picture, shape] = slide.documentElement.children
  expect([picture?.localName, shape?.localName]).toEqual(['pic', 'sp'])
  expect(within(picture, 'blip')).toHaveLength(1)
})
