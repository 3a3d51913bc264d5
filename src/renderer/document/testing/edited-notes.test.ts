/*
 * Builds random notes from seeds, shows them in one shared live editor and puts them through five
 * random edits each. After an edit the Markdown is written out and checked twice: against the text
 * before it, for lost or changed words, and against the blocks on screen, by reading it back in.
 * Words are unique within a note, which lets a single word stand for a place in the document, in
 * its blocks and in the Markdown.
 */
import { TextSelection } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { BLOCK_CONVERT_TARGETS, convertBlocks } from '../block-actions.ts'
import { createBlockMaker } from '../blocks/block-record.ts'
import { createLiveEditor } from '../live-editor.ts'
import { markdownToBlocks } from '../markdown/markdown-reader.ts'
import { storedForm } from '../markdown/stored-form.ts'
import { RESOURCE_LOAD } from '../resource-load.ts'
import { ShownText } from '../shown-text.ts'
import { randomNumbers } from './random-document.ts'

/** As people and programs write. A § is a word that stands nowhere else, and § with a number the same one each time. */
const PARTS = [
  '§ __§__ § _§_ **§** § ~~§~~ §',
  '§ <!-- § --> §',
  '§ §\n<!-- § -->\n§ §',
  '<!-- § -->',
  '§ §  \n§ §<br>§ §',
  '§ [§](<./§ §.md> "§") §',
  '§ [§][§1] §\n\n[§1]: https://§.com "§"',
  '§ §[^1] §\n\n[^1]: § §',
  '<a name="§"></a>§ § <kbd>§</kbd> <span title="§">§</span>',
  '§ &amp; § 2 * 3 * § snake_§_case \\* § `§` $§^2$',
  '§ §\n---',
  '### § <!-- § -->',
  '* §\n* § §\n  § §\n* §',
  '1) §\n2) §\n3) §',
  '- §\n    - §\n    - §\n- §',
  '- [ ] § <!-- § -->\n- [x] §',
  '> § _§_\n> § §',
  '|§|§|\n|-|:-:|\n|§ <!-- § -->|§|\n|§|__§__|',
  '| §   |  § |\n|:-----|---|\n| §  | [§](§.md)  |',
  '<p align="center">§ §</p>',
  '<details>\n<summary>§</summary>\n\n§ §\n\n</details>',
  '***',
]
/** Also told apart where two of them have become one. */
const WORD = /[A-Z][a-z]{4}/g
/** Without the line that keeps what only HTML could say. */
const bodyOf = (text: string) => text.replace(/<!-- corvana-.*/, '')
/**
 * Sorted, so a word may move but not vanish. Doubles stay in the list, so a word that was written
 * twice fails as well.
 */
const wordsOf = (text: string) => (bodyOf(text).match(WORD) ?? []).toSorted()

/**
 * For JSON.stringify, which drops a key whose value comes back undefined. Blocks that differ only
 * in their ids then compare as equal.
 */
const withoutId = (key: string, value: unknown) => (key === 'id' ? undefined : value)

const editor = createLiveEditor({ hasTitle: true, place: () => ({}) })
editor.mount(document.createElement('div'))
const make = createBlockMaker(editor)

/** Every word of a text has its place in the document. */
function placeOf(word: string): { from: number; to: number } {
  // The position of a text node is that of its first character, so the index adds up without an
  // offset. A word that isn't found gives 0, so callers pass only words taken from the document's
  // text.
  let from = 0
  editor.prosemirrorState.doc.descendants((node, position) => {
    const index = node.text?.indexOf(word) ?? -1
    if (index !== -1) from = position + index
  })
  return { from, to: from + word.length }
}

/**
 * Puts the cursor at the place and offers the key to the plugins' handlers until one takes it. No
 * DOM event is sent, so a key that none of them takes changes nothing.
 */
function press(key: string, place: number, shiftKey = false): void {
  const view = editor.prosemirrorView
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, place)))
  view.someProp('handleKeyDown', handle => handle(view, new KeyboardEvent('keydown', { key, shiftKey })))
}

function open(seed: number) {
  // Words, parts and later the edits draw from this one sequence. An added or moved draw changes
  // what a seed stands for.
  const random = randomNumbers(seed)
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
  const known = new Set<string>()
  const newWord = (): string => {
    const word =
      pick([...'BDFGKLMNPRSTVZ']) + Array.from({ length: 4 }, () => pick([...'aeioulmnrs'])).join('')
    // There are 14 × 10⁴ = 140,000 possible words, so drawing again ends quickly.
    if (known.has(word)) return newWord()
    known.add(word)
    return word
  }
  const fill = (part: string) => {
    // Drawn once for the part, so that "[§1]" and its definition "[§1]:" get the same word and
    // still belong together.
    const same = newWord()
    return part.replace(/§1?/g, found => (found === '§1' ? same : newWord()))
  }
  const parts = Array.from({ length: 1 + Math.floor(random() * 4) }, () => fill(pick(PARTS)))
  const text = new ShownText(editor, change =>
    editor.transact(transaction => {
      transaction.setMeta(RESOURCE_LOAD, true)
      change()
    }),
  )
  // The heading becomes the title, which the editor was told to expect as its first block.
  text.show(`# ${newWord()}\n\n${parts.join('\n\n')}\n`, 'note')
  return { newWord, pick, text }
}

test('an edit changes its own words of a note, and loses none', { timeout: 120_000 }, () => {
  // EDITED_NOTES is the last seed, not a count: with both variables at 7, only seed 7 runs.
  for (
    let seed = Number(process.env.EDITED_FIRST ?? 1);
    seed <= Number(process.env.EDITED_NOTES ?? 2000);
    seed++
  ) {
    const { newWord, pick, text } = open(seed)
    let before = text.toMarkdown()
    for (let step = 0; step < 5; step++) {
      const { doc } = editor.prosemirrorState
      const word = pick(wordsOf(doc.textBetween(0, doc.content.size, ' ', ' ')))
      const { from, to } = placeOf(word)
      const $word = doc.resolve(from)
      // These are the outermost blocks. For a word in a nested list item this finds the whole item
      // around it, and converting acts on that.
      const block = editor.document.find(block => JSON.stringify(block).includes(word))!
      // The title and tables only get typed text.
      const canMove = block !== editor.document[0] && block.type !== 'table'
      const typed = newWord()
      const edits: Record<string, () => unknown> = {
        type: () => editor.transact(transaction => transaction.insertText(` ${typed}`, to)),
        ...(canMove && {
          backspace: () => press('Backspace', $word.start()),
          convert: () => convertBlocks(editor, block, pick(BLOCK_CONVERT_TARGETS.slice(0, -1))),
          delete: () => press('Delete', $word.end()),
          enter: () => press('Enter', pick([$word.start(), $word.end()])),
          indent: () => press('Tab', from),
          outdent: () => press('Tab', from, true),
        }),
      }
      // "type" is in the list twice, so it comes up in 2 of 8 picks where the block can move, and
      // in every pick where it can't.
      const name = pick(['type', ...Object.keys(edits)])
      edits[name]!()
      const after = text.toMarkdown()
      const what = `seed ${seed}, step ${step}: ${name} at ${word} in\n${before}\n---\n${after}`
      // Typing is held to the exact text: with the new word taken out, the rest must match
      // character by character. The other edits may change markup and order, so only their words
      // are compared.
      if (name === 'type') expect(bodyOf(after).replace(` ${typed}`, ''), what).toBe(bodyOf(before))
      else expect(wordsOf(after), what).toEqual(wordsOf(before))
      // What was written must read back as what is shown. Both sides take the same stored form
      // first.
      const [shown, read] = [editor.document, markdownToBlocks(editor, after)].map(blocks =>
        storedForm(blocks, make).map(block => JSON.stringify(block, withoutId)),
      )
      // The line to go on writing on is no part of the text yet.
      if (shown!.length === read!.length + 1) shown!.pop()
      expect(read, what).toEqual(shown)
      before = after
    }
  }
})
