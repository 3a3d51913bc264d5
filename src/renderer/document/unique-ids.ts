import { type BlockNoteEditor, createExtension, UniqueID } from '@blocknote/core'
import { Fragment, type Node, Slice } from 'prosemirror-model'
import { type EditorState, Plugin, type Transaction } from 'prosemirror-state'
import { Mapping } from 'prosemirror-transform'
import { blocksIn, changedRange } from './changed-blocks.ts'

/** Whether every block that a change has brought can be told from the others there. */
function areIdsUnique(transactions: readonly Transaction[], { doc }: EditorState): boolean {
  const mapping = new Mapping(transactions.flatMap(transaction => transaction.mapping.maps))
  const { from, to } = changedRange({ doc, mapping })
  const ids = blocksIn(doc, from, to).map(({ node }) => node.attrs.id)
  return !ids.includes(null) && new Set(ids).size === ids.length
}

/** Pasted blocks come without ids, and to set each of them afterwards would be a step for every block. */
function withIds({ content, openEnd, openStart }: Slice, newId: () => string): Slice {
  const fill = (node: Node): Node => {
    if (node.isLeaf || node.inlineContent) return node
    const attrs = node.attrs.id === null ? { ...node.attrs, id: newId() } : node.attrs
    return node.type.create(attrs, node.content.content.map(fill), node.marks)
  }
  return new Slice(Fragment.fromArray(content.content.map(fill)), openStart, openEnd)
}

/**
 * The kit gives copied blocks an id of their own, and for that compares each new block with every other one: a long text
 * took seconds. It is asked only where there is something to mend.
 */
export const uniqueIds = createExtension(({ editor }: { editor: BlockNoteEditor }) => ({
  key: 'uniqueIds',
  tiptapExtensions: [
    UniqueID.extend({
      addProseMirrorPlugins() {
        const newId = () => this.options.generateID() as string
        return this.parent!().map(
          ({ spec }: Plugin) =>
            new Plugin({
              ...spec,
              props: {
                ...spec.props,
                transformPasted(slice, view, isPlain) {
                  return withIds(spec.props!.transformPasted!.call(this, slice, view, isPlain), newId)
                },
              },
              appendTransaction: (transactions, before, after) =>
                areIdsUnique(transactions, after)
                  ? undefined
                  : spec.appendTransaction?.(transactions, before, after),
            }),
        )
      },
    }).configure({ isWithinEditor: editor.isWithinEditor, types: ['blockContainer'] }),
  ],
}))
