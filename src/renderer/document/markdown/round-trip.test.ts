import { expect, test } from 'vitest'
import { BLOCK_KINDS } from '../blocks/block-kinds.ts'
import { type BlockRecord, createBlockMaker, inlineText } from '../blocks/block-record.ts'
import { createDocumentEditor } from '../document-schema.ts'
import { createRandomDocument } from '../testing/random-document.ts'
import { markdownToBlocks } from './markdown-reader.ts'
import { blocksToStoredMarkdown } from './markdown-writer.ts'
import { storedForm } from './stored-form.ts'
import { WrittenText } from './written-text.ts'

/** Set ROUND_TRIP_DOCUMENTS for a long run, and ROUND_TRIP_SEED to begin at the document that failed. */
const documentCount = Number(process.env.ROUND_TRIP_DOCUMENTS ?? 1000)
const firstSeed = Number(process.env.ROUND_TRIP_SEED ?? 1)
const timeout = 3_600_000

const editor = createDocumentEditor()
const make = createBlockMaker(editor)

function* randomDocuments(count: number, mostBlocks = 8) {
  for (let seed = firstSeed; seed < firstSeed + count; seed++) {
    yield { seed, document: createRandomDocument(seed, 1 + (seed % mostBlocks), make) }
  }
}

function withoutIds(blocks: readonly BlockRecord[]): unknown[] {
  return blocks.map(({ id: _, children, ...block }) => ({ ...block, children: withoutIds(children) }))
}

/** The texts of all blocks and cells, without the white space that Markdown may move. */
function textsOf(blocks: readonly BlockRecord[]): string[] {
  return blocks.flatMap(({ children, content }) => {
    const texts = Array.isArray(content)
      ? [content]
      : (content?.rows.flatMap(row => row.cells.map(cell => cell.content)) ?? [])
    return [...texts.map(text => inlineText(text).replace(/\s+/g, '')), ...textsOf(children)]
  })
}

test('every kind of block is tried', () => {
  const document = createRandomDocument(1, 500, make)
  const tried = new Set(document.map(({ type }) => type))
  const missing = Object.keys(BLOCK_KINDS).filter(type => !tried.has(type))
  expect(missing, 'random-document.ts has to make these, too').toEqual([])
})

test('documents made of Markdown marks come back equal and are written the same again', { timeout }, () => {
  for (const { document, seed } of randomDocuments(documentCount)) {
    const markdown = blocksToStoredMarkdown({ document, schema: editor.schema })
    const read = markdownToBlocks(editor, markdown)
    const expected = storedForm(document, make)
    expect(withoutIds(read), `seed ${seed}:\n${markdown}`).toEqual(withoutIds(expected))
    expect(blocksToStoredMarkdown({ document: read, schema: editor.schema }), `seed ${seed}`).toBe(markdown)

    // What Markdown has no form for is settled before anything is written; no text may get lost there either.
    const kept = textsOf(read).join('')
    let end = 0
    for (const text of textsOf(document)) {
      const start = kept.indexOf(text, end)
      expect(start, `seed ${seed}: "${text}"`).not.toBe(-1)
      end = start + text.length
    }
  }
})

test('a document that was saved and opened again is saved the same', { timeout }, () => {
  for (const { document, seed } of randomDocuments(documentCount / 4)) {
    editor.replaceBlocks(editor.document, document as never)
    const saved = blocksToStoredMarkdown(editor)
    editor.replaceBlocks(editor.document, markdownToBlocks(editor, saved) as never)
    expect(blocksToStoredMarkdown(editor), `seed ${seed}`).toBe(saved)
  }
})

test('whatever is edited, the text says what is shown', { timeout }, () => {
  // Of a longer one only a part is looked at.
  const documents = [...randomDocuments(documentCount / 4), ...randomDocuments(documentCount / 20, 50)]
  for (const { document, seed } of documents) {
    const written = new WrittenText(editor, blocksToStoredMarkdown({ document, schema: editor.schema }))
    let shown = written.blocks
    written.showAs(shown)
    for (const [step, other] of createRandomDocument(-seed, 4, make).entries()) {
      const place = (seed * 7 + step * 3) % shown.length
      const [before, after] = [shown.slice(0, place), shown.slice(place + 1)]
      const block = shown[place]!
      const edits = [
        [...before, other, block, ...after],
        [...before, { ...other, id: block.id }, ...after],
        [...before, ...after, block],
        shown.length > 1 ? [...before, ...after] : [other],
      ]
      shown = edits[(seed + step) % edits.length]!
      const read = markdownToBlocks(editor, written.write(shown))
      const expected = storedForm(shown, make)
      // The line to go on writing on is no part of the text yet.
      if (expected.length === read.length + 1) expected.pop()
      expect(withoutIds(read), `seed ${seed}, step ${step}`).toEqual(withoutIds(expected))
    }
  }
})
