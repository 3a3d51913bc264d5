/*
 * Pastes made-up clipboard data into a mounted editor through `handleDocumentPaste`, then checks
 * the blocks, the place of the cursor or what undo brings back. Each test opens an editor of its
 * own, sets a cursor or selection, and pastes. Several then type an X or a few words, which shows
 * where the cursor was left. One test goes past the clipboard and hands a slice to `placeCopied`.
 * The first block is the title, so most checks begin with the second.
 */
import { closeHistory } from 'prosemirror-history'
import { TextSelection } from 'prosemirror-state'
import { expect, onTestFinished, test } from 'vitest'
import { type BlockRecord, type InlineItem, inlineText } from '../blocks/block-record.ts'
import type { DocumentEditor, PartialDocumentBlock } from '../document-schema.ts'
import { createLiveEditor } from '../live-editor.ts'
import { markdownToBlocks } from '../markdown/markdown-reader.ts'
import { blocksToStoredMarkdown } from '../markdown/markdown-writer.ts'
import { handleDocumentPaste } from './document-paste.ts'
import { placeCopied } from './place-copied.ts'

/**
 * The editor is unmounted when the running test finishes, so this must be called within a test.
 * Callers without arguments put in their blocks from Markdown afterwards.
 */
function openEditor(...blocks: PartialDocumentBlock[]): DocumentEditor {
  const editor = createLiveEditor({ hasTitle: true, place: () => ({}) })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  editor.replaceBlocks(editor.document, blocks)
  return editor
}

function paste(editor: DocumentEditor, copied: Record<string, string>): void {
  const clipboardData = {
    files: [],
    // An empty string for a missing type is what a browser's clipboard gives too.
    getData: (type: string) => copied[type] ?? '',
    types: Object.keys(copied),
  }
  const event = { clipboardData } as unknown as ClipboardEvent
  handleDocumentPaste(editor, { event })
}

const LINK = '<a href="https://a.b/c">Docs</a>'

// A preview needs an empty paragraph, which "see " rules out, and text that isn't the name of a
// file, which rules out "notes.md". In the second case only the HTML holds the address, and the
// words of the link become the title.
test.each<[string, Record<string, string>, string, string]>([
  ['an address', { 'text/plain': 'https://a.b/c' }, '', 'linkPreview a.b'],
  ['a copied link', { 'text/html': LINK, 'text/plain': 'Docs' }, '', 'linkPreview Docs'],
  ['an address in a sentence', { 'text/plain': 'https://a.b/c' }, 'see ', 'paragraph'],
  ['the name of a file', { 'text/plain': 'notes.md' }, '', 'paragraph'],
])('pasting %s', (_, copied, before, expected) => {
  const line = { type: 'paragraph', content: before } as PartialDocumentBlock
  const editor = openEditor({ type: 'heading' }, line)
  editor.setTextCursorPosition(editor.document[1]!, 'end')
  paste(editor, copied)
  const [, pasted, below] = editor.document
  const { title = '' } = pasted!.props as { title?: string }
  expect(`${pasted!.type} ${title}`.trim()).toBe(expected)
  // The line that was pasted into is replaced by the preview, and the cursor goes to the line
  // below it.
  if (expected.startsWith('link')) expect(editor.getTextCursorPosition().block.id).toBe(below!.id)
})

// An address over selected words keeps them and turns them into a link. Other text takes their
// place, even if its ending could pass for that of a web address.
test.each([
  ['README.md', 'README.md', 0],
  ['https://a.b/c', 'One', 1],
])('%s, pasted over a word, leaves “%s” with %i links', (copied, text, linkCount) => {
  const editor = openEditor({ type: 'heading' }, { type: 'paragraph', content: 'One' })
  editor.setTextCursorPosition(editor.document[1]!, 'start')
  const { $from } = editor.prosemirrorState.selection
  editor._tiptapEditor.commands.setTextSelection({ from: $from.start(), to: $from.end() })
  paste(editor, { 'text/plain': copied })
  const { content } = editor.document[1]! as unknown as BlockRecord
  expect(inlineText(content as InlineItem[])).toBe(text)
  expect((content as InlineItem[]).filter(({ type }) => type === 'link')).toHaveLength(linkCount)
})

// Amounts of money and shell variables have dollar signs in pairs too, and they must stay words.
test.each([
  ['So $E = mc^2$ holds', 1],
  ['It costs $5 and $6, or $5-$6', 0],
  ['export PATH=$HOME/bin:$PATH', 0],
])('%s, pasted, has %i formulas', (text, count) => {
  const editor = openEditor({ type: 'heading' }, { type: 'paragraph' })
  editor.setTextCursorPosition(editor.document[1]!, 'start')
  paste(editor, { 'text/plain': text })
  const content = editor.document[1]!.content as InlineItem[]
  expect(content.filter(({ type }) => type === 'inlineMath')).toHaveLength(count)
})

const CODE = { 'vscode-editor-data': '{"mode":"typescript"}' }

// With editor data, text that still has a line break after trimming becomes a block of code and
// splits "One" in two. A single line goes in among the letters. One line break at the very end is
// dropped, so the second case keeps two lines. Without editor data each line is a paragraph, and
// the outer two join "O" and "ne".
test.each([
  ['Map<string, number>', CODE, ['paragraph: OMap<string, number>ne']],
  ['if (a<b)\n  run()\n', CODE, ['paragraph: O', 'codeBlock: if (a<b)\n  run()', 'paragraph: ne']],
  ['a<b\nc', { 'vscode-editor-data': 'null' }, ['paragraph: O', 'codeBlock: a<b\nc', 'paragraph: ne']],
  ['a<b and\nmore', {}, ['paragraph: Oa<b and', 'paragraph: morene']],
])('%j, pasted within a word, keeps what is in angle brackets', (text, source, expected) => {
  const editor = openEditor({ type: 'heading' }, { type: 'paragraph', content: 'One' })
  editor.setTextCursorPosition(editor.document[1]!, 'start')
  // One past the start is between "O" and "ne".
  editor._tiptapEditor.commands.setTextSelection(editor.prosemirrorState.selection.head + 1)
  paste(editor, { 'text/plain': text, ...source })
  const shown = editor.document.slice(1)
  expect(shown.map(({ content, type }) => `${type}: ${inlineText(content as InlineItem[])}`)).toEqual(
    expected,
  )
})

// `pasteInTitle` deletes and inserts within one `transact`, so that both are a single step of the
// history. The blocks are compared whole, with their ids.
test('a paste over the title and what is below it is taken back with one undo', () => {
  const editor = openEditor(
    { type: 'heading', props: { level: 1 }, content: 'Plan' },
    { type: 'paragraph', content: 'One' },
    { type: 'paragraph', content: 'Two' },
  )
  const before = editor.document
  editor.setTextCursorPosition(before[1]!, 'end')
  const { head } = editor.prosemirrorState.selection
  // The group, the block and the heading each open with one position, so 3 is where the text of
  // the title starts.
  editor._tiptapEditor.commands.setTextSelection({ from: 3, to: head })
  paste(editor, { 'text/plain': 'Costs\n\nMany' })
  const texts = () => editor.document.map(({ content }) => inlineText(content as InlineItem[]))
  expect(texts()).toEqual(['Costs', 'Many', 'Two'])
  editor.undo()
  expect(editor.document).toEqual(before)
})

// From the title on, "Pl" stays of "Plan" and "s" of "Twos". X joins both to "PlXs", and "More"
// goes below the title. From the item on, "Twos" is selected to its end, so nothing of it is left
// behind "OX".
test.each([
  ['the title on', 0, ['PlXs', 'More', 'Last']],
  ['an item on', 1, ['Plan', 'OX', 'More', 'Last']],
])('a paste takes the place of what was selected upwards, from %s', (_, first, expected) => {
  const item = (content: string) => ({ type: 'bulletListItem', content }) as const
  const editor = openEditor({ type: 'heading', content: 'Plan' }, item('One'), item('Twos'), item('Last'))
  const placeIn = (index: number, offset: number) => {
    editor.setTextCursorPosition(editor.document[index]!, 'start')
    return editor.prosemirrorState.selection.head + offset
  }
  // The anchor is placed below the head, as when somebody selects upwards. `selectDownwards` has
  // to turn this round before anything is pasted.
  const [anchor, head] = [placeIn(2, first === 0 ? 3 : 4), placeIn(first, first === 0 ? 2 : 1)]
  editor.transact(transaction =>
    transaction.setSelection(TextSelection.create(transaction.doc, anchor, head)),
  )
  paste(editor, { 'text/plain': 'X\nMore' })
  expect(editor.document.map(({ content }) => inlineText(content as InlineItem[]))).toEqual(expected)
})

const TABLE = '<table><tr><td>a</td><td>b</td></tr></table>'

// Where words follow the cursor, X goes in front of them. Where none do, it needs a line of its
// own above "Below", even though a heading already follows.
test.each([
  ['a table in an empty line', TABLE, '', 0, ['table', 'X', 'Below']],
  ['a picture behind words', '<img src="https://a.b/c.png">', 'Words', 5, ['Words', 'image', 'X', 'Below']],
  ['a divider in front of words', '<hr>', 'Words', 0, ['divider', 'XWords', 'Below']],
  ['code between words', '<pre>a</pre>', 'Words', 2, ['Wo', 'codeBlock', 'Xrds', 'Below']],
])('typing goes on below %s', (_, html, text, offset, expected) => {
  const heading = { type: 'heading', props: { level: 2 }, content: 'Below' } as const
  const editor = openEditor({ type: 'heading' }, { type: 'paragraph', content: text }, heading)
  editor.setTextCursorPosition(editor.document[1]!, 'start')
  editor._tiptapEditor.commands.setTextSelection(editor.prosemirrorState.selection.head + offset)
  paste(editor, { 'text/html': html, 'text/plain': 'a' })
  editor.insertInlineContent('X')
  const shown = editor.document.slice(1).map(({ content, type }) => {
    return type === 'paragraph' || type === 'heading' ? inlineText(content as InlineItem[]) : type
  })
  expect(shown).toEqual(expected)
  // Two undos must be enough for the typed X and the paste. Only the number of blocks is compared,
  // which was three at the start.
  editor.undo()
  editor.undo()
  expect(editor.document).toHaveLength(3)
})

/**
 * The plain text is there as well, but the results expected from these cases come from the HTML.
 */
const html = (page: string) => ({ 'text/html': page, 'text/plain': 'a' })
const CELLS = '<table><tr><td>a</td><td>b</td></tr><tr><td>c</td><td>d</td></tr></table>'
const CANVAS = `<div data-tldraw="">${JSON.stringify({
  data: { assets: [{ props: { name: 'p.png', src: 'https://a.b/p.png' }, type: 'image' }] },
})}</div>`

// The brackets mark the selection and are taken out before the paste. In "cells among cells", the
// four cells are laid out from the cell with "One" on: a and b replace "One" and "z", c and d need
// a new row, and X follows d in the last cell. The picture can't stay in its cell, so it stands
// below the table, with X in the line after it.
test.each([
  ['plain words over a word', { 'text/plain': 'a' }, 'One [two] three', 'One aX three'],
  ['lines over several', { 'text/plain': 'a\nb' }, 'On[e\n\nTw]o', 'Ona bXo'],
  ['a heading over several lines', html('<h2>a</h2><p>b</p>'), '[One\n\nTwo]', '## a bX'],
  ['one cell in a sentence', html('<table><tr><td>a</td></tr></table>'), 'One [] two', 'One aX two'],
  ['cells among cells', html(CELLS), '| x | y |\n|---|---|\n| [One] | z |', '| x | y | | a | b | | c | dX |'],
  ['a heading in a cell', html('<h2>a</h2><p>b</p>'), '| [One] | y |\n|---|---|', '| a<br>bX | y |'],
  [
    'a picture in a cell',
    html('<img src="https://a.b/c.png">'),
    '| On[]e |\n|---|',
    '| One | ![](https://a.b/c.png) X',
  ],
  ['shapes of a canvas', html(CANVAS), 'One []', 'One a ![p.png](https://a.b/p.png) X'],
  ['an address over words', { 'text/plain': 'https://a.b' }, '[One] two', '[One](https://a.b)X two'],
])('what is typed stands behind %s', (_, copied, markdown, expected) => {
  const editor = openEditor()
  editor.replaceBlocks(editor.document, markdownToBlocks(editor, `# T\n\n${markdown}`) as never)
  const places: number[] = []
  // The opening bracket is deleted before the closing one is looked for, so the second position
  // already fits the shortened text. Each bracket may stand in only one text node, as the second
  // place found is used as the end of the selection.
  for (const mark of ['[', ']']) {
    editor.transact(transaction => {
      transaction.doc.descendants((node, position) => {
        if (node.isText && node.text!.includes(mark)) places.push(position + node.text!.indexOf(mark))
      })
      transaction.delete(places.at(-1)!, places.at(-1)! + 1)
    })
  }
  editor.transact(transaction =>
    transaction.setSelection(TextSelection.create(transaction.doc, places[0]!, places[1])),
  )
  paste(editor, copied)
  editor.transact(transaction => transaction.insertText('X'))
  // The row of dashes below the head of a table is dropped and all white space becomes single
  // blanks, so a case fits on one line. Separate paragraphs therefore look like words of one: "Ona
  // bXo" is two of them.
  const written = blocksToStoredMarkdown(editor).replace(/\|( -+ \|)+\n/g, '')
  expect(
    written
      .replace(/^# T\s+/, '')
      .replace(/\s+/g, ' ')
      .trim(),
  ).toBe(expected)
})

test('cells that are pasted over the edge of a table are taken back with what they replaced', () => {
  const editor = openEditor()
  editor.replaceBlocks(
    editor.document,
    markdownToBlocks(editor, '# T\n\n| x | y |\n|---|---|\n| z | w |\n\nOne\n\nTwo\n\nThree') as never,
  )
  const before = editor.document
  // The end of the table is the end of its last cell, behind "w". The other place is the end of
  // "Two".
  const [from, to] = [before[1]!, before[3]!].map(block => {
    editor.setTextCursorPosition(block, 'end')
    return editor.prosemirrorState.selection.head
  })
  editor.transact(transaction => {
    // `closeHistory` keeps the paste from joining the step that filled the document, or one undo
    // would take back both. One less than the end of the cell puts "w" into the selection.
    closeHistory(transaction).setSelection(TextSelection.create(transaction.doc, from! - 1, to))
  })
  paste(editor, html(CELLS))
  // Undo proves something only if the paste has changed the document.
  expect(editor.document).not.toEqual(before)
  editor.undo()
  expect(editor.document).toEqual(before)
})

test.each([
  ['a paragraph above an item', 'Two\n\n- item'],
  ['an item above a paragraph', '- Two\n\nitem'],
  ['a heading above a task', '## Two\n\n- [ ] item'],
])('a whole line that is cut and pasted back is what it was: %s', (_, markdown) => {
  const editor = openEditor()
  editor.replaceBlocks(editor.document, markdownToBlocks(editor, `# T\n\nOne\n\n${markdown}`) as never)
  const before = editor.document
  const [from, to] = [before[2]!, before[3]!].map(block => {
    editor.setTextCursorPosition(block, 'start')
    return editor.prosemirrorState.selection.head
  })
  // The slice runs from the start of one text to the start of the next. It holds the whole line
  // and the bare opening of the block behind it, which must not change the type of either block.
  const copied = editor.prosemirrorState.doc.slice(from!, to)
  editor.removeBlocks([before[2]!])
  editor.setTextCursorPosition(before[3]!, 'start')
  placeCopied(editor, copied)
  // Ids are left out, as the line that comes back need not have its old one.
  const shown = (blocks: typeof before) => blocks.map(({ content, type }) => ({ content, type }))
  expect(shown(editor.document)).toEqual(shown(before))
  // The block behind was never removed, so it keeps its id, and the cursor must still be in it.
  expect(editor.getTextCursorPosition().block.id).toBe(before[3]!.id)
})

// The selection covers "One" and the step into the next line, but no letter of "Two". The last
// pasted line therefore joins "Two", and the cursor stands between them: "lines", then " here ",
// then "Two".
test('who pastes lines over whole lines writes on behind them', () => {
  const editor = openEditor({ type: 'heading' }, { content: 'One' }, { content: 'Two' })
  editor.setTextCursorPosition(editor.document[1]!, 'start')
  const { from } = editor.prosemirrorState.selection
  editor.setTextCursorPosition(editor.document[2]!, 'start')
  // As with Shift and the arrow down.
  editor._tiptapEditor.commands.setTextSelection({ from, to: editor.prosemirrorState.selection.from })
  paste(editor, { 'text/plain': 'new\nlines' })
  editor.insertInlineContent(' here ')
  const texts = editor.document.map(({ content }) => inlineText(content as InlineItem[]))
  expect(texts).toEqual(['', 'new', 'lines here Two'])
})
