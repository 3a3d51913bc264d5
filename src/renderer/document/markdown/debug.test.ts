/*
 * Reads the Markdown file named by DEBUG_FILE into blocks, writes them back and logs the time of
 * each step. It asserts nothing and fails only if something throws.
 */
import { readFileSync } from 'node:fs'
import { test } from 'vitest'
import { createDocumentEditor } from '../document-schema.ts'
import { markdownToBlocks } from './markdown-reader.ts'
import { blocksToStoredMarkdown } from './markdown-writer.ts'

test('debug', () => {
  const editor = createDocumentEditor()
  const md = readFileSync(process.env.DEBUG_FILE!, 'utf8')
  let t = performance.now()
  const blocks = markdownToBlocks(editor, md, { onTiming: (s, ms) => console.log(s, ms) })
  console.log('read', performance.now() - t)
  t = performance.now()
  const text = blocksToStoredMarkdown({ document: blocks, schema: editor.schema })
  console.log('write', performance.now() - t)
  // DEBUG_BLOCKS shows the block tree instead, without ids, props and styles at any depth.
  console.log(
    process.env.DEBUG_BLOCKS
      ? JSON.stringify(blocks, (k, v) => (['id', 'props', 'styles'].includes(k) ? undefined : v), 1)
      : text,
  )
})
