import { useEffect } from 'react'
import { ASSET_URL_PREFIX, isRelativeMediaPath } from '../../../shared/document/index.ts'
import { ipc } from '../../base/ipc.ts'
import { useStoreValue, ValueStore } from '../../base/value-store.ts'
import { documentPlaceOf } from '../document-place.ts'
import type { DocumentEditor } from '../document-schema.ts'
import { useDocumentEditor } from '../use-document-editor.ts'

/**
 * How large the pictures of a document are, before any of them is loaded. Each keeps its room from the beginning: one that
 * grew when it came would push away the line that somebody reads.
 */

export interface PictureSize {
  height: number
  width: number
}

interface DocumentPictures {
  asked: Set<string>
  sizes: ValueStore<ReadonlyMap<string, PictureSize>>
  /** What the next question is about. */
  wanted: string[]
}

const documents = new WeakMap<object, DocumentPictures>()

function picturesOf(editor: object): DocumentPictures {
  let pictures = documents.get(editor)
  if (!pictures) {
    pictures = { asked: new Set(), sizes: new ValueStore(new Map()), wanted: [] }
    documents.set(editor, pictures)
  }
  return pictures
}

export function usePictureSize(url: string): PictureSize | undefined {
  const editor = useDocumentEditor()
  useEffect(() => askForSize(editor, url), [editor, url])
  return useStoreValue(picturesOf(editor).sizes, sizes => sizes.get(url))
}

/** What a picture of the web turned out to be. */
export function rememberPictureSize(editor: object, url: string, size: PictureSize): void {
  const { sizes } = picturesOf(editor)
  if (size.height > 0 && size.width > 0 && !sizes.get().has(url))
    sizes.set(new Map(sizes.get()).set(url, size))
}

/** All that are drawn together are asked for together. */
function askForSize(editor: DocumentEditor, url: string): void {
  const pictures = picturesOf(editor)
  if (pictures.asked.has(url) || !(url.startsWith(ASSET_URL_PREFIX) || isRelativeMediaPath(url))) return
  pictures.asked.add(url)
  if (pictures.wanted.push(url) === 1) setTimeout(() => void readSizes(editor, pictures))
}

async function readSizes(editor: DocumentEditor, { sizes, wanted }: DocumentPictures): Promise<void> {
  const mediaUrls = wanted.splice(0)
  const documentFilePath = documentPlaceOf(editor).filePath
  const found = await ipc.client.workspace
    .readDocumentPictureSizes({ mediaUrls, ...(documentFilePath && { documentFilePath }) })
    .catch(() => [])
  const known = new Map(sizes.get())
  for (const [index, size] of found.entries()) if (size) known.set(mediaUrls[index]!, size)
  sizes.set(known)
}
