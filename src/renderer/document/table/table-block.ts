import { createTableBlockSpec } from '@blocknote/core'
import type { AnyExtension } from '@tiptap/core'
import { documentTableEditing } from './table-editing.ts'
import { documentTableLinks } from './table-links.ts'
import { documentTableResize } from './table-resize.ts'

/** The kit's table, with edges that scroll a wide table along and with links in its cells. */
export function createDocumentTableBlockSpec() {
  const kit = createTableBlockSpec()
  const replaceEngine = (extension: AnyExtension): AnyExtension =>
    extension.name === 'BlockNoteTableExtension'
      ? extension.extend({
          addProseMirrorPlugins: () => [documentTableResize(), documentTableLinks(), documentTableEditing()],
        })
      : extension
  const extensions = kit.extensions?.map((create): typeof create => context => {
    const extension = typeof create === 'function' ? create(context) : create
    return { ...extension, tiptapExtensions: extension.tiptapExtensions?.map(replaceEngine) }
  })
  return { ...kit, extensions } as typeof kit
}
