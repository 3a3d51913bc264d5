import { createExtension } from '@blocknote/core'
import type { Node, ResolvedPos } from 'prosemirror-model'
import { Plugin, Selection, TextSelection, type Transaction } from 'prosemirror-state'

const cellOf = ($place: ResolvedPos): Node | undefined =>
  $place.parent.type.name === 'tableParagraph' ? $place.node(-1) : undefined

/** Where the words of a table begin and end. */
function wordsOf(table: Node, position: number): { end: number; start: number } {
  let [start, end] = [Number.POSITIVE_INFINITY, 0]
  table.descendants((node, offset) => {
    if (!node.isTextblock) return
    start = Math.min(start, position + 1 + offset + 1)
    end = position + 1 + offset + 1 + node.content.size
  })
  return { end, start }
}

/** Deletes words, and the blocks that are whole between two places, but joins nothing that stays. */
function deleteBetween(tr: Transaction, from: number, to: number): void {
  const pieces: [start: number, end: number][] = []
  tr.doc.nodesBetween(from, to, (node, position) => {
    const end = position + node.nodeSize
    if (node.type.name === 'blockContainer') {
      const isTable = node.firstChild!.type.name === 'table' && node.childCount === 1
      const words = isTable ? wordsOf(node.firstChild!, position + 1) : { end, start: position }
      if (from <= words.start && to >= words.end) {
        const above = pieces.at(-1)
        // Thousands of blocks go in one step.
        if (above?.[1] === position) above[1] = end
        else pieces.push([position, end])
        return false
      }
    }
    if (node.isTextblock) pieces.push([Math.max(from, position + 1), Math.min(to, end - 1)])
    return !node.isTextblock
  })
  for (const [start, end] of pieces.reverse()) {
    if (tr.doc.resolve(start).parent.inlineContent) tr.delete(start, end)
    // With a group that would be left without a block.
    else tr.deleteRange(start, end)
  }
}

/**
 * Deletes a selection that leads into a table, out of it or from one cell to another. Undefined where it doesn't. The kit
 * would join what is left: the line below a table ends up in a cell, and a cell in the line above.
 */
export function deleteOverTable(tr: Transaction): Transaction | undefined {
  const { selection } = tr
  const { $from, $to, from, to } = selection
  if (!(selection instanceof TextSelection) || selection.empty || cellOf($from) === cellOf($to)) {
    return undefined
  }
  const stepCount = tr.steps.length
  deleteBetween(tr, from, to)
  const mapping = tr.mapping.slice(stepCount)
  const start = mapping.map(from)
  const isAllGone = start === mapping.map(to) && !tr.doc.resolve(start).parent.inlineContent
  if (isAllGone) {
    // The cursor would go to the title or into the next block.
    const { blockContainer, paragraph } = tr.doc.type.schema.nodes
    tr.insert(start, blockContainer!.create(null, paragraph!.create()))
  }
  return tr.setSelection(Selection.near(tr.doc.resolve(start))).scrollIntoView()
}

/** A table keeps its shape, and what is beside it stays there, when words are deleted over its edge. */
export const tableEdges = createExtension(() => ({
  key: 'tableEdges',
  prosemirrorPlugins: [
    new Plugin({
      props: {
        handleDOMEvents: {
          // An input method writes into the page, and would join what is left there.
          compositionstart(view) {
            const deletion = view.editable ? deleteOverTable(view.state.tr) : undefined
            if (deletion) view.dispatch(deletion)
            return false
          },
          cut(view, event) {
            const deletion = view.editable ? deleteOverTable(view.state.tr) : undefined
            if (!deletion) return false
            view.someProp(
              'handleDOMEvents',
              ({ copy }) => copy?.call(this as never, view, event) || undefined,
            )
            view.dispatch(deletion)
            return true
          },
        },
        handleKeyDown(view, { key }) {
          if (!view.editable || !['Backspace', 'Delete', 'Enter'].includes(key)) return false
          const deletion = deleteOverTable(view.state.tr)
          if (deletion) view.dispatch(deletion)
          // Enter then goes on from there.
          return deletion !== undefined && key !== 'Enter'
        },
        handleTextInput(view, _from, _to, text) {
          const deletion = deleteOverTable(view.state.tr)
          if (deletion) view.dispatch(deletion.insertText(text))
          return deletion !== undefined
        },
      },
    }),
  ],
  runsBefore: ['default', 'protectedDocumentTitle', 'tableKeys'],
}))
