/*
 * Checks how long code is divided, first with `codePartEnds` alone and then in the drawn page. The
 * ends that one call returns are handed to the next as the known ones, as happens while somebody
 * writes.
 */
import { expect, onTestFinished, test } from 'vitest'
import { createLiveEditor } from '../live-editor.ts'
import { codePartEnds } from './code-parts.ts'

/**
 * A line has 100 characters with its line feed, so 500 of them are 50,000, well over the 12,000
 * from which code is cut.
 */
const line = `${'x'.repeat(99)}\n`
const text = line.repeat(500)

test('long code is cut into parts of whole lines, which stay while it is written', () => {
  const ends = codePartEnds(text, [])
  expect(ends.length).toBeGreaterThan(10)
  expect(ends.every(end => text[end - 1] === '\n')).toBe(true)
  expect(codePartEnds(text, ends)).toEqual(ends)
  expect(codePartEnds(line.repeat(50), ends)).toEqual([])
  // A line feed that is gone joins two parts.
  const end = ends[3]!
  // The fourth end, 12,400, loses its line feed. The joined part has 6,199 characters, too few to
  // be cut again.
  const joined = text.slice(0, end - 1) + text.slice(end)
  const mapped = ends.map(other => (other >= end ? other - 1 : other))
  expect(codePartEnds(joined, mapped)).toEqual(mapped.toSpliced(3, 1))
})

test('no part ends where somebody writes, and what is left there is cut again', () => {
  const ends = codePartEnds(text, [])
  // One line on either side of the end at 9,300, which makes 9,200 to 9,400.
  const written = { from: ends[2]! - line.length, to: ends[2]! + line.length }
  const around = codePartEnds(text, ends, written)
  expect(around).toEqual(ends.toSpliced(2, 1))
  const all = codePartEnds(text, around, { from: 0, to: text.length })
  expect(all).toEqual([])
  expect(codePartEnds(text, all, written).length).toBeGreaterThan(10)
})

test('the last line feed of a part is a text of its own, over which the browser finds the line above', () => {
  const editor = createLiveEditor({ hasTitle: false, place: () => ({}) })
  const page = document.createElement('div')
  editor.mount(page)
  onTestFinished(() => editor.unmount())
  editor.replaceBlocks(editor.document, [{ type: 'codeBlock', content: text }])
  const edges = [...page.querySelectorAll('.document-code-part-end')]
  expect(edges.length).toBeGreaterThan(10)
  expect(new Set(edges.map(edge => edge.previousSibling?.textContent))).toEqual(new Set(['\n']))
})
