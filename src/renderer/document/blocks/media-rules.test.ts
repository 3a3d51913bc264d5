/*
 * Checks the rules behind media and code blocks on literal inputs: resizing, splitting file names,
 * telling PDFs, unwrapping formulas, and the picture and colour marks of a diagram.
 */
import { expect, test } from 'vitest'
import { diagramPicture, formulaSource } from './code-tools.ts'
import { diagramMarks } from './diagram-marks.ts'
import { isPdfFile, splitFileName } from './file-name.ts'
import { pulledWidth, type WidthPull } from './media-width.ts'

const pull: WidthPull = { isCentred: false, maxWidth: 600, scale: 1, side: 'right', startWidth: 300 }

// Starting at 300, a travel of 30 at half scale counts as 60, hence 360. A travel of 900 would
// give 1200 and is capped at `maxWidth`; -900 would give -600 and is raised to 64.
test.each<[string, Partial<WidthPull>, number, number]>([
  ['to the right', {}, 30, 330],
  ['on both sides', { isCentred: true }, 30, 360],
  ['on the left', { side: 'left' }, 30, 270],
  ['no wider than the text', {}, 900, 600],
  ['never to nothing', {}, -900, 64],
  ['on a canvas that is drawn at half its size', { scale: 0.5 }, 30, 360],
])('a picture is pulled %s', (_, change, travel, width) => {
  expect(pulledWidth({ ...pull, ...change }, travel)).toBe(width)
})

test.each([
  ['report', 'rep', 'ort'],
  ['archive.tar.gz', 'archive.tar', '.gz'],
  ['.env', '.e', 'nv'],
])('the name %s keeps its end', (name, stem, extension) => {
  expect(splitFileName(name)).toEqual({ extension, stem })
})

// The ending of `files/c.pdf` does not count as that of a web address does, and an empty address
// is no PDF even under a PDF name.
test.each([
  ['Report.PDF', 'asset:sha256-0', true],
  ['Report', 'https://a.b/c.pdf?d', true],
  ['Report', 'files/c.pdf', false],
  ['Report.pdf', '', false],
])('%s at %j is a PDF: %j', (name, url, isPdf) => {
  expect(isPdfFile({ name, url })).toBe(isPdf)
})

test.each(['x^2', ' $$x^2$$ ', '\\[ x^2 \\]', '$$\nx^2\n$$'])('%j is one formula', text => {
  expect(formulaSource(text)).toBe('x^2')
})

test('a diagram becomes a picture of its own proportions', () => {
  const picture = diagramPicture('<svg viewBox="0 0 800 400" style="max-width: 800px;"><br></svg>')
  expect(picture).toMatchObject({ maxWidth: '800px', proportion: '800 / 400' })
  expect(diagramPicture('<svg></svg>').proportion).toBe('16 / 9')
})

test('words of a diagram have their colours', () => {
  const source = 'flowchart LR\n  A[My graph] -->|yes| B{b}'
  const words = diagramMarks(source).map(({ from, look, to }) => `${look}: ${source.slice(from, to)}`)
  // The order counts and is not that of the source: `b` comes before `yes`. The word `graph` is
  // covered by two marks.
  expect(words).toEqual([
    'keyword: flowchart',
    'keyword: graph',
    'label: My graph',
    'label: b',
    'branch: yes',
    'operator: -->',
  ])
})
