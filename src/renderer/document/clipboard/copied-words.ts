import { type BlockNoteEditor, createExtension } from '@blocknote/core'
import { type Node, Slice } from 'prosemirror-model'
import { type EditorState, NodeSelection, Plugin } from 'prosemirror-state'
import { __pastedCells, CellSelection } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { type CopiedPicture, writeCopiedPictures } from '../../surface/copied-pictures.ts'
import { documentPlaceOf } from '../document-place.ts'
import type { DocumentEditor } from '../document-schema.ts'

const textOfLeaf = ({ attrs, type }: Node) => {
  if (type.name === 'inlineImage') return String(attrs.name)
  return type.name === 'inlineMath' ? `$${attrs.expression}$` : '\n'
}

/** The words that are selected within one text or in cells, as other programs get them. */
function selectedWords({ selection }: EditorState): string | undefined {
  const { $from, $to, empty } = selection
  if (selection instanceof CellSelection) {
    const rows = __pastedCells(selection.content())?.rows ?? []
    const textOfCell = (cell: Node) => cell.textBetween(0, cell.content.size, ' ', textOfLeaf)
    return rows.map(cells => cells.content.map(textOfCell).join('\t')).join('\n')
  }
  if (empty || !$from.sameParent($to) || !$from.parent.isTextblock) return undefined
  return $from.doc.textBetween($from.pos, $to.pos, '\n', textOfLeaf)
}

/** But for those in the web, whose addresses anybody can open. */
function selectedPictures(editor: DocumentEditor, { doc, selection }: EditorState): CopiedPicture[] {
  const { filePath, projectId } = documentPlaceOf(editor)
  const pictures: CopiedPicture[] = []
  doc.nodesBetween(selection.from, selection.to, ({ attrs, type }) => {
    const isPicture = type.name === 'image' || type.name === 'inlineImage'
    if (!isPicture || !attrs.url || /^https?:/i.test(attrs.url)) return
    pictures.push({ address: attrs.url, documentFilePath: filePath, name: attrs.name, projectId })
  })
  return pictures
}

/** Beside its file, a picture's address still leads to it. What ends with a line's last word begins no other line. */
function tidyMarkdown(markdown: string): string {
  return markdown.replace(/!\[[^\]\n]*\]\((?:asset|data):[^)\s]+[^)]*\)\s*/g, '').replace(/\n+$/, '')
}

/**
 * Who selects from a nested block on to one further out takes nothing of the block around the first. What remains of that has
 * no content, and pasted, all behind it would be lost.
 */
function withoutBarePlaces(slice: Slice): Slice {
  const group = slice.content.firstChild
  const inner = group?.type.name === 'blockGroup' ? group.firstChild?.firstChild : undefined
  if (!group || inner?.type.name !== 'blockGroup') return slice
  const blocks = inner.content.append(group.content.cut(group.firstChild!.nodeSize))
  const openEnd = group.childCount === 1 ? slice.openEnd - 2 : slice.openEnd
  const content = slice.content.replaceChild(0, group.copy(blocks))
  return withoutBarePlaces(new Slice(content, slice.openStart - 2, openEnd))
}

/**
 * The kit writes Markdown for all that is copied. Of a few words that makes links, brackets and lines of their own, and of a
 * picture an address that only the document understands. Pictures go along as such.
 */
export const copiedWords = createExtension(({ editor }: { editor: BlockNoteEditor }) => {
  const copy = ({ dom, state }: EditorView, event: ClipboardEvent): boolean => {
    const { selection } = state
    if (selection.empty) return false
    const pictures = selectedPictures(editor as unknown as DocumentEditor, state)
    const isPicture = pictures.length === 1 && selection instanceof NodeSelection
    const words = isPicture ? '' : selectedWords(state)
    const write = (later: Event) => {
      const { clipboardData: data } = event
      if (later !== event || !data) return
      data.setData('text/plain', words ?? tidyMarkdown(data.getData('text/plain')))
      if (pictures.length > 0) writeCopiedPictures(data, pictures)
    }
    // After the kit has written its own. Further out a canvas may hold the event, with a document on it.
    dom.parentElement?.addEventListener(event.type, write, { once: true })
    return false
  }
  return {
    key: 'copiedWords',
    prosemirrorPlugins: [
      new Plugin({ props: { handleDOMEvents: { copy, cut: copy }, transformCopied: withoutBarePlaces } }),
    ],
    runsBefore: ['default'],
  }
})
