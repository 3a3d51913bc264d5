import { createExtension } from '@blocknote/core'
import { type Node, Slice } from 'prosemirror-model'
import { Plugin } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'

/** The words that are selected within one text, as other programs get them. */
function selectedWords({ state }: EditorView): string | undefined {
  const { $from, $to, empty } = state.selection
  if (empty || !$from.sameParent($to) || !$from.parent.isTextblock) return undefined
  const textOf = ({ attrs, type }: Node) => {
    if (type.name === 'inlineImage') return String(attrs.name)
    return type.name === 'inlineMath' ? `$${attrs.expression}$` : '\n'
  }
  return state.doc.textBetween($from.pos, $to.pos, '\n', textOf)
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

/** The kit writes Markdown for all that is copied. Of a few words that makes links, brackets and lines of their own. */
export const copiedWords = createExtension(() => {
  const copy = (view: EditorView, event: ClipboardEvent): boolean => {
    const words = selectedWords(view)
    if (words === undefined) return false
    const write = (later: Event) => {
      if (later === event) event.clipboardData?.setData('text/plain', words)
    }
    // After the kit has written its own.
    document.addEventListener(event.type, write, { once: true })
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
