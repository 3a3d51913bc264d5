import { createNumberedListItemBlockSpec } from '@blocknote/core'

/** The kit counts from each change to the end of the document. `orderedListMarker` counts where it has to. */
export function createNumberedListItemSpec() {
  const kit = createNumberedListItemBlockSpec()
  const extensions = kit.extensions?.map((create): typeof create => context => ({
    ...(typeof create === 'function' ? create(context) : create),
    prosemirrorPlugins: [],
  }))
  return { ...kit, extensions } as typeof kit
}
