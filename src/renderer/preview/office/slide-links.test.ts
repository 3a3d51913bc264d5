import { expect, test } from 'vitest'
import { areaOf } from './slide-links.ts'

const NAMES =
  'xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main" ' +
  'xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"'
const inches = (count: number) => count * 914_400
const place = (name: string, x: number, y: number) => `<a:${name} x="${inches(x)}" y="${inches(y)}"/>`
const size = (name: string, cx: number, cy: number) => `<a:${name} cx="${inches(cx)}" cy="${inches(cy)}"/>`

test('a link on a shape in groups lies where they have put the shape', () => {
  const group = (measures: string, content: string) =>
    `<p:grpSp><p:grpSpPr><a:xfrm>${measures}</a:xfrm></p:grpSpPr>${content}</p:grpSp>`
  const shape = `<p:sp><p:spPr><a:xfrm>${place('off', 3, 1)}${size('ext', 1, 1)}</a:xfrm></p:spPr></p:sp>`
  const inner = place('off', 1, 1) + size('ext', 4, 2) + place('chOff', 2, 0) + size('chExt', 2, 2)
  const outer = place('off', 0, 1) + size('ext', 1, 1) + place('chOff', 0, 0) + size('chExt', 2, 2)
  const slide = new DOMParser().parseFromString(
    `<p:spTree ${NAMES}>${group(outer, group(inner, shape))}</p:spTree>`,
    'application/xml',
  )
  const [found] = slide.getElementsByTagName('p:sp')
  expect(areaOf(found!, 'href="#"')).toContain('left:144px;top:192px;width:96px;height:48px')
})
