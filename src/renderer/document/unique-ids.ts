import { type BlockNoteEditor, createExtension, UniqueID } from '@blocknote/core'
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

/**
 * The kit gives copied blocks an id of their own, and for that compares each new block with every other one: a long text
 * took seconds. It is asked only where there is something to mend.
 */
export const uniqueIds = createExtension(({ editor }: { editor: BlockNoteEditor }) => ({
  key: 'uniqueIds',
  tiptapExtensions: [
    UniqueID.extend({
      addProseMirrorPlugins() {
        return this.parent!().map(
          ({ spec }: Plugin) =>
            new Plugin({
              ...spec,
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
