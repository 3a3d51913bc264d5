/*
 * After a document change, turns whatever lies in code blocks within the changed range into
 * unmarked text; `wordsOf` supplies the text that replaces each inline node.
 */
import { createExtension } from '@blocknote/core'
import type { Node } from 'prosemirror-model'
import { Plugin } from 'prosemirror-state'
import { Mapping } from 'prosemirror-transform'
import { changedRange } from '../changed-blocks.ts'

function wordsOf({ attrs, type }: Node): string {
  if (type.name === 'hardBreak') return '\n'
  return type.name === 'inlineMath' ? `$${attrs.expression}$` : String(attrs.name ?? '')
}

/** Code has words alone: of the links, formulas and looks of a line that becomes code nothing else would be stored. */
export const plainCode = createExtension(() => ({
  key: 'plainCode',
  prosemirrorPlugins: [
    new Plugin({
      appendTransaction(transactions, _before, { doc, tr }) {
        if (!transactions.some(({ docChanged }) => docChanged)) return null
        // Several transactions may arrive at once; joining their maps in order gives one range in
        // the final `doc`.
        const mapping = new Mapping(transactions.flatMap(transaction => transaction.mapping.maps))
        const { from, to } = changedRange({ doc, mapping })
        doc.nodesBetween(from, to, (block, position) => {
          if (!block.type.spec.code) return !block.isTextblock
          block.forEach((item, offset) => {
            // Offsets come from the unchanged `doc`, so earlier replacements must be mapped in: a
            // one-position formula `x` becomes `$x$`, moving later items by two.
            const start = tr.mapping.map(position + 1 + offset)
            // Empty words delete the node.
            if (!item.isText) tr.insertText(wordsOf(item), start, start + item.nodeSize)
            else if (item.marks.length > 0) tr.removeMark(start, start + item.nodeSize)
          })
          return false
        })
        return tr.docChanged ? tr : null
      },
    }),
  ],
}))
