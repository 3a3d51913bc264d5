import { expect, test } from 'vitest'
import { type BlockRecord, createBlockMaker } from '../block-record.ts'
import { createDocumentEditor } from '../document-schema.ts'
import { markdownToBlocks } from './markdown-reader.ts'
import { blocksToStoredMarkdown } from './markdown-writer.ts'
import { createRandomDocument } from './random-document.ts'
import { storedForm } from './stored-form.ts'

/** Set ROUND_TRIP_DOCUMENTS for a long run, and ROUND_TRIP_SEED to begin at the document that failed. */
const documentCount = Number(process.env.ROUND_TRIP_DOCUMENTS ?? 1000)
const firstSeed = Number(process.env.ROUND_TRIP_SEED ?? 1)

const editor = createDocumentEditor()
const make = createBlockMaker(editor)

function withoutIds(blocks: readonly BlockRecord[]): unknown[] {
  return blocks.map(({ id: _, children, ...block }) => ({ ...block, children: withoutIds(children) }))
}

test('documents made of Markdown marks come back equal and are written the same again', {
  timeout: 3_600_000,
}, () => {
  for (let seed = firstSeed; seed < firstSeed + documentCount; seed++) {
    const document = createRandomDocument(seed, 1 + (seed % 8), make)
    const markdown = blocksToStoredMarkdown({ document, schema: editor.schema })
    const read = markdownToBlocks(editor, markdown)
    const expected = withoutIds(storedForm(document, make))
    expect(withoutIds(read), `seed ${seed}:\n${markdown}`).toEqual(expected)
    expect(blocksToStoredMarkdown({ document: read, schema: editor.schema }), `seed ${seed}`).toBe(markdown)
  }
})
