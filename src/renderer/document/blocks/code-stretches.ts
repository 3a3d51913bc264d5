import { createExtension } from '@blocknote/core'
import type { Node } from 'prosemirror-model'
import { type EditorState, Plugin, PluginKey } from 'prosemirror-state'
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view'
import { changedRange } from '../changed-blocks.ts'

/**
 * The browser lays a text out as a whole: in code of thousands of lines every letter would wait for all of them. Long code
 * is divided into stretches of lines, and a letter touches only its own.
 */
const STRETCH_LINES = 50
const LONG_CODE_LINES = 200

const key = new PluginKey<DecorationSet>('codeStretches')

/** Where the stretches of a text end; none for a text that isn't long. */
export function stretchEnds(text: string): number[] {
  const ends: number[] = []
  let lines = 0
  for (let end = text.indexOf('\n'); end !== -1; end = text.indexOf('\n', end + 1)) {
    lines++
    if (lines % STRETCH_LINES === 0) ends.push(end + 1)
  }
  if (lines < LONG_CODE_LINES) return []
  return ends.at(-1) === text.length ? ends : [...ends, text.length]
}

/** Every stretch but the last still ends with its line, and none has become long itself. */
function areWhole(text: string, ends: readonly number[]): boolean {
  const MAX_LENGTH_LINES = 4 * STRETCH_LINES
  let start = 0
  for (const end of ends) {
    if (end !== text.length && text[end - 1] !== '\n') return false
    let lines = 0
    for (let next = text.indexOf('\n', start); next !== -1 && next < end; next = text.indexOf('\n', next + 1))
      lines++
    if (lines > MAX_LENGTH_LINES) return false
    start = end
  }
  return start === text.length
}

function draw(drawn: DecorationSet, document: Node, from: number, to: number): DecorationSet {
  let marks = drawn
  document.nodesBetween(from, to, (node, position) => {
    if (node.type.name !== 'codeBlock') return !node.isTextblock
    const start = position + 1
    const text = node.textContent
    const old = marks.find(start, start + text.length).sort((a, b) => a.from - b.from)
    const isJoined = old.every((mark, index) => mark.from === (old[index - 1]?.to ?? start))
    if (
      old.length > 0 &&
      isJoined &&
      areWhole(
        text,
        old.map(mark => mark.to - start),
      )
    )
      return false
    const ends = text.length === node.content.size ? stretchEnds(text) : []
    if (old.length > 0) marks = marks.remove(old)
    const stretches = ends.map((end, index) =>
      // What is written between two of them begins the lower one.
      Decoration.inline(
        start + (ends[index - 1] ?? 0),
        start + end,
        { class: 'document-code-stretch' },
        {
          inclusiveEnd: index === ends.length - 1,
          inclusiveStart: true,
        },
      ),
    )
    if (stretches.length > 0) marks = marks.add(document, stretches)
    return false
  })
  return marks
}

/** Where two stretches meet at the given place. */
function isBetween(state: EditorState, place: number): boolean {
  const touching = key.getState(state)?.find(place, place) ?? []
  return touching.some(mark => mark.from === place) && touching.some(mark => mark.to === place)
}

/** Where the cursor is by now; the editor hears of the last arrow key a little later. */
function cursorOf(view: EditorView): number | undefined {
  const shown = document.getSelection()
  if (!shown?.isCollapsed || !shown.focusNode || !view.dom.contains(shown.focusNode)) return undefined
  return view.posAtDOM(shown.focusNode, shown.focusOffset)
}

/** Two stretches are two boxes to the browser, and it would join them in its own way. */
function deleteBetween(view: EditorView, pressed: string): boolean {
  if (key.getState(view.state) === DecorationSet.empty) return false
  const cursor = cursorOf(view)
  if (cursor === undefined) return false
  const from = pressed === 'Backspace' ? cursor - 1 : cursor
  if (!isBetween(view.state, from + 1)) return false
  view.dispatch(view.state.tr.delete(from, from + 1).scrollIntoView())
  return true
}

/** The same goes for what is written where they meet, or in place of text that reaches from one into the other. */
function writeBetween(view: EditorView, { data, inputType, isComposing }: InputEvent): boolean {
  if (inputType !== 'insertText' || !data || isComposing) return false
  if (key.getState(view.state) === DecorationSet.empty) return false
  const cursor = cursorOf(view)
  const { from, to } = cursor === undefined ? view.state.selection : { from: cursor, to: cursor }
  const isAcross = from !== to && (key.getState(view.state)?.find(from, to).length ?? 0) > 1
  if (!isAcross && !isBetween(view.state, from)) return false
  view.dispatch(view.state.tr.insertText(data, from, to).scrollIntoView())
  return true
}

/** The cursor belongs to the line below, not behind the end of the one above. */
function showCursorBelow(view: EditorView): void {
  const { empty, head } = view.state.selection
  if (!empty || view.composing || !view.hasFocus() || !isBetween(view.state, head)) return
  const { node, offset } = view.domAtPos(head, 1)
  const shown = document.getSelection()
  if (shown && (shown.focusNode !== node || shown.focusOffset !== offset)) shown.collapse(node, offset)
}

export const codeStretches = createExtension(() => ({
  key: 'codeStretches',
  prosemirrorPlugins: [
    new Plugin<DecorationSet>({
      key,
      props: {
        decorations: state => key.getState(state),
        handleDOMEvents: {
          beforeinput(view, event) {
            const isDone = writeBetween(view, event)
            if (isDone) event.preventDefault()
            return isDone
          },
        },
        handleKeyDown: (view, event) =>
          (event.key === 'Backspace' || event.key === 'Delete') && deleteBetween(view, event.key),
      },
      state: {
        init: (_, { doc }) => draw(DecorationSet.empty, doc, 0, doc.content.size),
        apply(transaction, drawn) {
          if (!transaction.docChanged) return drawn
          const { from, to } = changedRange(transaction)
          return draw(drawn.map(transaction.mapping, transaction.doc), transaction.doc, from, to)
        },
      },
      view: view => {
        const follow = () => showCursorBelow(view)
        document.addEventListener('selectionchange', follow)
        return { destroy: () => document.removeEventListener('selectionchange', follow) }
      },
    }),
  ],
  runsBefore: ['default'],
}))
