import { type BlockNoteEditor, createExtension, UniqueID } from '@blocknote/core'
import { Fragment, type Node, Slice } from 'prosemirror-model'
import { type EditorState, Plugin, type Transaction } from 'prosemirror-state'
import { Mapping } from 'prosemirror-transform'
import { blocksIn, changedRange } from './changed-blocks.ts'

/** Of blocks that a change has brought or divided, those that can't be told from another one there get an id of their own. */
function withOwnIds(
  transactions: readonly Transaction[],
  { doc, tr }: EditorState,
  newId: () => string,
): Transaction | undefined {
  const mapping = new Mapping(transactions.flatMap(transaction => transaction.mapping.maps))
  const { from, to } = changedRange({ doc, mapping })
  const known = new Set<string>()
  for (const { node, position } of blocksIn(doc, from, to)) {
    const { id } = node.attrs
    if (id === null || known.has(id)) tr.setNodeAttribute(position, 'id', newId())
    else known.add(id)
  }
  return tr.docChanged ? tr.setMeta('uniqueID', true) : undefined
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
 * The kit compares each new block with every other one, which took seconds for a long text, and leaves the two halves of a
 * block that was divided by a paste as one.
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
              appendTransaction: (transactions, _before, after) =>
                transactions.some(({ docChanged }) => docChanged)
                  ? withOwnIds(transactions, after, newId)
                  : undefined,
            }),
        )
      },
    }).configure({ isWithinEditor: editor.isWithinEditor, types: ['blockContainer'] }),
  ],
}))
