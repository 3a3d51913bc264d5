import { type BlockNoteEditor, createExtension } from '@blocknote/core'
import { Plugin } from 'prosemirror-state'
import { fileExtension } from '../../shared/file-types.ts'
import { toast } from '../controls/toast.tsx'
import { type CopiedPicture, readCopiedPictures } from '../surface/copied-pictures.ts'
import { setUploading } from './blocks/uploads.ts'
import type { DocumentEditor, PartialDocumentBlock } from './document-schema.ts'
import { focusText } from './focus-text.ts'
import { lineBelow } from './write-below.ts'

type Block = DocumentEditor['document'][number]

const IMAGE_EXTENSIONS = new Set(['apng', 'avif', 'gif', 'jpeg', 'jpg', 'png', 'svg', 'webp'])

/** The kind of block that shows a file. */
export function droppedFileBlockType({ schema }: DocumentEditor, { name, type }: File): string {
  const extension = fileExtension(name)
  if (type.startsWith('image/') || IMAGE_EXTENSIONS.has(extension)) return 'image'
  const specs = Object.entries(schema.blockSpecs as Record<string, { implementation: { meta?: unknown } }>)
  const accepting = specs.find(([, { implementation }]) => {
    const { fileBlockAccept = [] } = (implementation.meta ?? {}) as { fileBlockAccept?: string[] }
    return fileBlockAccept.some(accepted =>
      accepted.endsWith('/*')
        ? type.startsWith(accepted.slice(0, -1))
        : accepted === type || accepted === `.${extension}`,
    )
  })
  return accepting?.[0] ?? 'file'
}

/** The files of a paste that brings nothing else; a picture that was copied from a page comes with its address. */
export function pastedFiles(data: DataTransfer | null): File[] {
  return data?.types.every(type => type === 'Files') ? [...data.files] : []
}

/** Puts files into the document in their order. They are stored while the user writes on. */
export async function addFiles(
  editor: DocumentEditor,
  files: readonly File[],
  place: Block,
  { goesOnBelow = false, side = 'after' }: { goesOnBelow?: boolean; side?: 'after' | 'before' } = {},
): Promise<void> {
  const blocks = files.map(
    file =>
      ({ type: droppedFileBlockType(editor, file), props: { name: file.name } }) as PartialDocumentBlock,
  )
  const added = editor.transact(() => {
    const isTitle = place.id === editor.document[0]?.id
    const isEmpty = Array.isArray(place.content) && place.content.length === 0 && place.children.length === 0
    const inserted =
      isEmpty && !isTitle
        ? editor.replaceBlocks([place], blocks).insertedBlocks
        : editor.insertBlocks(blocks, place, isTitle ? 'after' : side)
    // What ends a callout would leave no line in it to write in.
    const isInCallout = editor.getParentBlock(inserted.at(-1)!)?.type === 'callout'
    if (goesOnBelow || isInCallout) editor.setTextCursorPosition(lineBelow(editor, inserted.at(-1)!), 'start')
    return inserted
  })
  setUploading(
    added.map(({ id }) => id),
    true,
  )
  for (const [index, { id }] of added.entries()) {
    await storeFile(editor, id, files[index]!)
    setUploading([id], false)
  }
}

/** Stores the file that was chosen for a block. The block stays as it is when that fails, to choose another one. */
export async function storeChosenFile(editor: DocumentEditor, blockId: string, file: File): Promise<void> {
  setUploading([blockId], true)
  await storeFile(editor, blockId, file, url =>
    editor.updateBlock(blockId, { props: { name: file.name, url } } as PartialDocumentBlock),
  )
  setUploading([blockId], false)
}

/** Taking back a file that was added is one step, not two. */
function showStoredFile(editor: DocumentEditor, blockId: string, url: string): void {
  editor.transact(transaction => {
    transaction.setMeta('addToHistory', false)
    editor.updateBlock(blockId, { props: { url } } as PartialDocumentBlock)
  })
}

/** Stores a file and gives the block that is to show it the address. */
async function storeFile(
  editor: DocumentEditor,
  blockId: string,
  file: File,
  show = (url: string): unknown => showStoredFile(editor, blockId, url),
): Promise<void> {
  try {
    const url = (await editor.uploadFile!(file, blockId)) as string
    if (editor.getBlock(blockId)) show(url)
  } catch (error) {
    console.warn('A file could not be added to a document.', error)
    const description = error instanceof Error && error.message
    toast.error(`“${file.name}” could not be added.`, { description })
  }
}

/**
 * Pictures that were pasted with a text are stored as any other. Some came within it, which would make a document of megabytes
 * in a single line, and the addresses of others hold only where they were copied. One that can't be had stays as it came.
 */
export async function storeCopiedPictures(
  editor: DocumentEditor,
  pictures: readonly CopiedPicture[],
): Promise<void> {
  const copied = new Map(pictures.map(picture => [picture.address, picture]))
  const blocks: { id: string; picture: CopiedPicture }[] = []
  editor.forEachBlock(({ id, props, type }) => {
    const picture = type === 'image' ? copied.get(props.url) : undefined
    if (picture) blocks.push({ id, picture })
    return true
  })
  for (const { id, picture } of blocks) {
    const [file] = await readCopiedPictures([picture])
    if (file) await storeFile(editor, id, file)
  }
}

/** The kit's own handler puts several files in reverse. */
export const multiImageDrop = createExtension(({ editor: anyEditor }: { editor: BlockNoteEditor }) => {
  const editor = anyEditor as unknown as DocumentEditor
  const drop = (event: DragEvent): boolean => {
    const files = [...(event.dataTransfer?.files ?? [])]
    const { prosemirrorView: view } = editor
    const position = view.posAtCoords({ left: event.clientX, top: event.clientY })
    if (!editor.isEditable || !editor.uploadFile || files.length === 0 || !position) return false
    const { node } = view.domAtPos(position.pos)
    const element = (node instanceof Element ? node : node.parentElement)?.closest<HTMLElement>('[data-id]')
    const place = element?.dataset.id === undefined ? undefined : editor.getBlock(element.dataset.id)
    if (!element || !place) return false
    event.preventDefault()
    const { bottom, top } = element.getBoundingClientRect()
    void addFiles(editor, files, place, { side: event.clientY < (top + bottom) / 2 ? 'before' : 'after' })
    focusText(editor)
    return true
  }
  return {
    key: 'multiImageDrop',
    prosemirrorPlugins: [new Plugin({ props: { handleDOMEvents: { drop: (_, event) => drop(event) } } })],
    runsBefore: ['default'],
  }
})
