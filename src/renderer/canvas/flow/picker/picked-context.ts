/*
 * Keeps the picked items of a card in React state, with the File objects and a one-time callback
 * in refs beside it. Both addFiles and toggle end in `put`, by way of `reading` when content has
 * to be fetched first. At the time of a request, runOptions gives out the items and sorts the
 * images among them into files and paths.
 */
import { useRef, useState } from 'react'
import type { ContextItem } from '../../../../shared/chat-context/index.ts'
import { getWorkspace } from '../../../workspace/workspace-store.ts'
import type { FlowNodeRunOptions } from '../run-flow-node.ts'
import {
  contextTabOf,
  isImageFileItem,
  pickedFileItem,
  readTabContentSummary,
  withContent,
} from './context-sources.ts'

/** What the user has picked for the requests of one card. It is kept as long as the card is on the page. */
export interface PickedContext {
  items: readonly ContextItem[]
  isOpen: boolean
  /** `picked` is called once when something was chosen. */
  setOpen: (open: boolean, picked?: () => void) => void
  /** The item whose content is being read. Nothing is sent before it is there. */
  readingId: string | undefined
  addFiles: (files: readonly File[]) => Promise<void>
  /** Picks an item, or takes it back. */
  toggle: (item: ContextItem) => Promise<void>
  runOptions: () => FlowNodeRunOptions
}

export function usePickedContext(): PickedContext {
  const [items, setItems] = useState<readonly ContextItem[]>([])
  const [isOpen, setOpen] = useState(false)
  const [readingId, setReadingId] = useState<string>()
  const files = useRef(new Map<string, File>())
  const whenPicked = useRef<() => void>(undefined)

  // An item with a known id is replaced in its place, so picking A again in [A, B] gives [new A,
  // B] and no duplicate. The updater form matters, as addFiles puts several items from within one
  // render. The callback is dropped once called, and taking an item back doesn't call it.
  const put = (item: ContextItem) => {
    whenPicked.current?.()
    whenPicked.current = undefined
    setItems(known =>
      known.some(({ id }) => id === item.id)
        ? known.map(other => (other.id === item.id ? item : other))
        : [...known, item],
    )
  }
  // The id is cleared even if the read throws; otherwise the picker would stay disabled.
  const reading = async (id: string, read: () => Promise<ContextItem>) => {
    setReadingId(id)
    try {
      put(await read())
    } finally {
      setReadingId(undefined)
    }
  }
  return {
    items,
    isOpen,
    readingId,
    setOpen(open, picked) {
      // Closing without a callback keeps the earlier one, which addFiles relies on: it closes the
      // list before its first item is put.
      if (picked) whenPicked.current = picked
      setOpen(open)
    },
    async addFiles(added) {
      setOpen(false)
      // One after another, because readingId has room for a single read.
      for (const file of added) {
        await reading(file.name, async () => {
          const item = await pickedFileItem(file)
          // Kept under the item's id, so that runOptions can pass on the file itself.
          files.current.set(item.id, file)
          return item
        })
      }
    },
    async toggle(item) {
      if (items.some(({ id }) => id === item.id)) {
        // The file goes too, or it would be held for as long as the card is there.
        files.current.delete(item.id)
        setItems(known => known.filter(({ id }) => id !== item.id))
        return
      }
      const tab = contextTabOf(item, getWorkspace()?.tabs ?? [])
      if (tab) await reading(item.id, () => withContent(item, () => readTabContentSummary(tab)))
      else put(item)
    },
    runOptions() {
      // Each image goes one way only: as a File if one is kept for its id, otherwise by its path.
      const images = items.filter(isImageFileItem)
      const imageFiles = images.flatMap(({ id }) => files.current.get(id) ?? [])
      const imagePaths = images.flatMap(({ filePath, id }) =>
        files.current.has(id) || !filePath ? [] : [filePath],
      )
      return {
        contextItems: items,
        ...(imageFiles.length > 0 && { imageFiles }),
        imagePaths,
        ...(images.length > 0 && { workspacePath: getWorkspace()?.rootPath }),
      }
    },
  }
}
