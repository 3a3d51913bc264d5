import { expect, it } from 'vitest'
import { SHRINKS } from './slide-fit.ts'
import { restoreText } from './slide-text.ts'

const NAMES = ['a', 'mc', 'p'].map(name => `xmlns:${name}="urn:${name}"`).join(' ')
const run = (text: string) => `<a:r><a:t>${text}</a:t></a:r>`
const alternative = (newer: string, older: string) =>
  `<mc:AlternateContent><mc:Choice>${newer}</mc:Choice><mc:Fallback>${older}</mc:Fallback></mc:AlternateContent>`
const shrunk = (size: number, text: string) =>
  `<p:txBody><a:bodyPr><a:normAutofit fontScale="62500"/></a:bodyPr><a:r><a:rPr sz="${size}"/><a:t>${text}</a:t></a:r></p:txBody>`

it.each([
  ['<a:fld type="slidenum"><a:t>‹#›</a:t></a:fld>', run('3')],
  ['<a:fld type="datetime1"><a:t>May 1</a:t></a:fld>', run('May 1')],
  [
    `<a:tc gridSpan="2"><a:p>${run('one')}</a:p><a:p>${run('two')}</a:p></a:tc>`,
    `<a:tc gridSpan="2"><a:p>${run('one')}</a:p><a:p><a:br/>${run('two')}</a:p><a:tcPr hMerge="0" vMerge="0"><a:gridSpan val="2"/><a:rowSpan val="1"/></a:tcPr></a:tc>`,
  ],
  [shrunk(3200, 'text'), shrunk(2000, `${SHRINKS}text`)],
  [
    alternative(run('new'), run('old')),
    `<mc:AlternateContent><mc:Choice>${run('new')}</mc:Choice></mc:AlternateContent>`,
  ],
  [
    alternative('<p:contentPart/>', '<p:pic/>'),
    '<mc:AlternateContent><mc:Fallback><p:pic/></mc:Fallback></mc:AlternateContent>',
  ],
])('makes of %s %s', (before, after) => {
  const slide = new DOMParser().parseFromString(`<p:sld ${NAMES}>${before}</p:sld>`, 'application/xml')
  restoreText(slide, 3)
  const xml = new XMLSerializer().serializeToString(slide)
  expect(xml.replaceAll(/<\/?p:sld[^>]*>| xmlns:\w+="[^"]*"/g, '')).toBe(after)
})
