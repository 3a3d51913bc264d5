/*
 * Measures, inside a browser page, how fast editor blocks become Markdown and Markdown becomes
 * blocks. For a long mixed document it times reading, writing in full and saving a single edit,
 * with marked and the editor's HTML parser as the yardstick for reading; for one big table it
 * times saving and writing. Both measurements keep one WrittenText over all runs, so a save starts
 * from what the save before it left. They return the fastest run in milliseconds and are put on
 * the global object for a caller outside the page.
 */
import { marked } from 'marked'
import {
  type BlockRecord,
  createBlockMaker,
  type InlineItem,
  type TableContentRecord,
} from '../../src/renderer/document/blocks/block-record.ts'
import { createDocumentEditor } from '../../src/renderer/document/document-schema.ts'
import { markdownToBlocks } from '../../src/renderer/document/markdown/markdown-reader.ts'
import { blocksToStoredMarkdown } from '../../src/renderer/document/markdown/markdown-writer.ts'
import { tableBlock } from '../../src/renderer/document/markdown/table-blocks.ts'
import { WrittenText } from '../../src/renderer/document/markdown/written-text.ts'

export interface DocumentTimes {
  /**
   * Reading the same Markdown by way of HTML: marked renders it and the editor parses the result.
   */
  kit: number
  read: number
  /** The text of an open document after an edit. */
  save: number
  write: number
}

const editor = createDocumentEditor()
const make = createBlockMaker(editor)

function text(value: string, styles = {}): InlineItem {
  return { type: 'text', text: value, styles }
}

/** What people write: mostly plain paragraphs and lists, with marks here and there. */
function createDocument(blockCount: number): BlockRecord[] {
  // The first rule that fits wins, so their order decides the mix. Index 57 becomes a table
  // because 57 % 50 is 7, although 57 % 5 is 2 and would make it a check list item further down.
  // What fits no rule becomes a plain paragraph.
  return Array.from({ length: blockCount }, (_, index) => {
    const sentence = `Paragraph ${index} says what was decided, by whom (and why), and what snake_case name it got.`
    const marked = [
      text('The file '),
      text('src/main.ts', { code: true }),
      text(' is '),
      text('new', { bold: true }),
    ]
    const link: InlineItem = {
      type: 'link',
      href: `https://example.com/${index}`,
      content: [text('its page') as never],
    }
    if (index % 20 === 0) return make('heading', { level: 2 }, [text(`Part ${index}: plans & prices`)])
    if (index % 50 === 7) {
      const rows = Array.from({ length: 4 }, () => [
        { content: [text('name')] },
        { content: marked },
        { content: [link] },
      ])
      return tableBlock(rows, true, make)
    }
    if (index % 50 === 9)
      return make('codeBlock', { language: 'typescript' }, [text('const a = 1\nconst b = [a, 2]')])
    if (index % 7 === 3) return make('paragraph', {}, [...marked, text('; see '), link, text('.')])
    if (index % 5 === 1)
      return make('bulletListItem', {}, [text(sentence)], [make('bulletListItem', {}, marked)])
    if (index % 5 === 2) return make('checkListItem', { checked: index % 2 === 0 }, [text(sentence)])
    return make('paragraph', {}, [text(sentence)])
  })
}

/**
 * Measures synchronous work only: a promise that `work` returned would not be awaited, and just
 * its creation would count.
 */
function time(work: () => unknown): number {
  const start = performance.now()
  work()
  return performance.now() - start
}

export function measure(blockCount: number): DocumentTimes {
  const source = { document: createDocument(blockCount), schema: editor.schema }
  const markdown = blocksToStoredMarkdown(source)
  const written = new WrittenText(editor, markdown)
  const shown = written.blocks.slice()
  written.showAs(shown)
  // Replaces one block and returns a new outer array in which the other blocks are still the same
  // objects. The change stays in `shown`, so the next edit builds on it. A random text makes sure
  // that no save meets content that it has already written.
  const edit = (index: number) => {
    shown[index] = { ...shown[index]!, content: [text(`Edited ${crypto.randomUUID()}`)] }
    return [...shown]
  }
  // Each run takes the four times one after another. The edited index is `blockCount / 2 + 4`, so
  // 5000 gives 2504, in the middle of the document. The count has to be even, since an odd one
  // gives a fraction, which is the index of no block.
  const runs = Array.from({ length: 7 }, () => ({
    kit: time(() => editor.tryParseHTMLToBlocks(marked.parse(markdown, { async: false }))),
    read: time(() => markdownToBlocks(editor, markdown)),
    save: time(() => written.write(edit(blockCount / 2 + 4))),
    write: time(() => blocksToStoredMarkdown(source)),
  }))
  // A busy machine only ever adds time.
  const fastest = (name: keyof DocumentTimes) => Math.min(...runs.map(run => run[name]))
  return { kit: fastest('kit'), read: fastest('read'), save: fastest('save'), write: fastest('write') }
}

/** A letter in one cell of a table, which is saved, and the whole text of that table. */
export function measureTable(size: number): Pick<DocumentTimes, 'save' | 'write'> {
  const cells = Array.from({ length: size }, (_, row) =>
    Array.from({ length: size }, (_, column) => ({ content: [text(`cell ${row} ${column}`)] })),
  )
  const written = new WrittenText(editor, '# Table\n')
  const [title, table] = [written.blocks[0]!, tableBlock(cells, true, make)]
  // Brings the table in before the clock starts, so the timed saves below are edits of a table
  // that was already written once, not its first appearance.
  written.write([title, table])
  const { rows, ...look } = table.content as TableContentRecord
  // Starts from the original `rows` each time and keeps the other row objects as they are. After
  // `edit(1)`, `edit(2)` therefore changes row 2 and also puts row 1 back, so from the second save
  // on two rows differ from the last state.
  const edit = (row: number) => {
    const [first, ...others] = rows[row]!.cells
    const edited = { cells: [{ ...first!, content: [text(crypto.randomUUID())] }, ...others] }
    return [title, { ...table, content: { ...look, rows: rows.with(row, edited) } }]
  }
  // The runs edit rows 1 to 5 and leave row 0 alone, so the table needs at least six rows.
  const runs = Array.from({ length: 5 }, (_, run) => ({
    save: time(() => written.write(edit(run + 1))),
    write: time(() => blocksToStoredMarkdown({ document: [table], schema: editor.schema })),
  }))
  return {
    save: Math.min(...runs.map(({ save }) => save)),
    write: Math.min(...runs.map(({ write }) => write)),
  }
}

// Code evaluated in the page as a string sees globals but not the exports of a module. `measure`
// gets the longer name `measureDocument` there.
Object.assign(globalThis, { measureDocument: measure, measureTable })
