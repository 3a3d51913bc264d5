import { expect, it } from 'vitest'
import { fitText, SHRINKS } from './slide-fit.ts'

const slide = (content: string, height = 40) => `<div class="slide">
<div style="left: 0px;
    top: 100px;
    width: 400px;
    height: ${height}px;
    font-size: 24pt;
    white-space: pre-wrap;
    ">${content}</div>
</div>`

const sizeOf = (page: string) => Number(/font-size: ([\d.]+)pt/.exec(page)![1])
const words = 'word '.repeat(20)

it.each([
  ['shrinks in its box', words + SHRINKS, 40, 8, 15],
  ['is larger than its box', words, 40, 24, 24],
  ['fits in its box', `word${SHRINKS}`, 40, 24, 24],
  ['grows with its text', words + SHRINKS, 0, 24, 24],
  ['would run out of the slide', `<li>${words}</li>`.repeat(5), 40, 12, 20],
])('text that %s', (_, content, height, least, most) => {
  const fitted = fitText(slide(content, height), 500)
  expect(sizeOf(fitted)).toBeGreaterThanOrEqual(least)
  expect(sizeOf(fitted)).toBeLessThanOrEqual(most)
  expect(fitted).toContain(content.replace(SHRINKS, ''))
  expect(fitted).not.toContain(SHRINKS)
})
