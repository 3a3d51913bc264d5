import { ValueStore } from '../../base/value-store.ts'

/**
 * What a block opens beside itself, one at a time. A document has one component for all its blocks' lists, and the blocks
 * themselves stay plain elements.
 */
export interface OpenBlockPopover {
  blockId: string
  name: 'emoji' | 'language' | 'pasteAs'
}

const stores = new WeakMap<object, ValueStore<OpenBlockPopover | undefined>>()

export function blockPopoverOf(editor: object): ValueStore<OpenBlockPopover | undefined> {
  let store = stores.get(editor)
  if (!store) {
    store = new ValueStore<OpenBlockPopover | undefined>(undefined)
    stores.set(editor, store)
  }
  return store
}

export function toggleBlockPopover(editor: object, name: OpenBlockPopover['name'], blockId: string): void {
  const store = blockPopoverOf(editor)
  const open = store.get()
  store.set(open?.name === name && open.blockId === blockId ? undefined : { blockId, name })
}
