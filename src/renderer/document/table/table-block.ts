/*
 * Wraps the kit's table spec in two places and leaves the rest as it is. The extension that brings
 * the kit's table plugins gets this folder's plugins, and the node's view is passed through
 * withLargeTables.
 */
import { createTableBlockSpec } from '@blocknote/core'
import type { AnyExtension, Node, NodeViewRenderer } from '@tiptap/core'
import type { NodeView } from 'prosemirror-view'
import { alignedRows } from './aligned-rows.ts'
import { farRows } from './far-rows.ts'
import { withLargeTables } from './large-tables.ts'
import { documentTableEditing } from './table-editing.ts'
import { documentTableLinks } from './table-links.ts'
import { documentTableResize } from './table-resize.ts'

/** The kit's table, with edges that scroll a wide table along and with links in its cells. */
export function createDocumentTableBlockSpec() {
  const kit = createTableBlockSpec()
  const replaceEngine = (extension: AnyExtension): AnyExtension =>
    extension.name === 'BlockNoteTableExtension'
      ? extension.extend({
          // This takes the place of the kit's list and doesn't add to it: whatever the table needs
          // from plugins of this extension has to stand here.
          addProseMirrorPlugins: () => [
            farRows(),
            documentTableResize(),
            documentTableLinks(),
            documentTableEditing(),
            alignedRows(),
          ],
        })
      : extension
  // An extension may come ready or as a function that needs the editor's context, so the exchange
  // waits until that context is there.
  const extensions = kit.extensions?.map((create): typeof create => context => {
    const extension = typeof create === 'function' ? create(context) : create
    return { ...extension, tiptapExtensions: extension.tiptapExtensions?.map(replaceEngine) }
  })
  const { node } = kit.implementation as { node: Node }
  const implementation = {
    ...kit.implementation,
    node: node.extend({
      addNodeView() {
        // The kit's own view is still made first, and this.parent is why addNodeView can't be an
        // arrow function.
        const create = this.parent!() as NodeViewRenderer
        return props => withLargeTables(create(props) as NodeView, props.node)
      },
    }),
  }
  return { ...kit, extensions, implementation } as typeof kit
}
