import { expect, test } from 'vitest'
import { textItem } from '../blocks/block-record.ts'
import { outlineIndentLevels, outlineItemsOf } from './outline-items.ts'

const heading = (level: number, text: string) => ({
  id: text || 'empty',
  type: 'heading',
  props: { level },
  content: text ? [textItem(` ${text} `)] : [],
})

test('all headings with a text are listed, but not the title', () => {
  const blocks = [heading(1, 'Title'), heading(2, 'Plan'), heading(3, ''), heading(1, 'Next')]
  expect(outlineItemsOf(blocks)).toEqual([
    { id: 'Plan', level: 2, text: 'Plan' },
    { id: 'Next', level: 1, text: 'Next' },
  ])
  expect(outlineItemsOf(blocks.slice(0, 1))).toEqual([])
})

test('an item stands in below the heading that it belongs to, two steps at most', () => {
  const levels = [1, 3, 2, 4, 5, 1].map(level => ({ level }))
  expect(outlineIndentLevels(levels)).toEqual([0, 1, 1, 2, 2, 0])
})
