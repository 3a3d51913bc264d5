import { createExtension } from '@blocknote/core'
import { Extension } from '@tiptap/core'
import type { Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'

/**
 * Which text the document was read from, as a number that belongs to the document itself: undoing brings the old one back
 * along with the blocks.
 */
const ATTRIBUTE = 'textVersion'

export const textVersion = createExtension(() => ({
  key: 'textVersion',
  tiptapExtensions: [
    Extension.create({
      name: 'textVersion',
      addGlobalAttributes: () => [
        { attributes: { [ATTRIBUTE]: { default: 0, rendered: false } }, types: ['doc'] },
      ],
    }),
  ],
}))

export function textVersionOf(document: Node): number {
  return document.attrs[ATTRIBUTE] ?? 0
}

let lastVersion = 0

export function setTextVersion(transaction: Transaction): number {
  transaction.setDocAttribute(ATTRIBUTE, ++lastVersion)
  return lastVersion
}
