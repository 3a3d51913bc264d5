import { useEffect } from 'react'
import {
  AssetRecordType,
  defaultHandleExternalFileContent,
  defaultHandleExternalTextContent,
  defaultHandleExternalTldrawContent,
  defaultHandleExternalUrlContent,
  type Editor,
  getHashForString,
  type TLBookmarkAsset,
  useEditor,
  useToasts,
  useTranslation,
  type VecLike,
} from 'tldraw'
import { MAX_ASSET_BYTES } from '../../shared/workspace-record.ts'
import { toast } from '../controls/toast.tsx'
import { isTextFile, putCopiedCells, putTextFile } from './added-texts.ts'
import { isFailureTold } from './canvas-assets.ts'
import { selectAdded } from './select-added.ts'

const GAP = 32

/** What is dropped or pasted from elsewhere. */
export function ExternalContent(): null {
  const editor = useEditor()
  const kitToasts = useToasts()
  const msg = useTranslation()
  useEffect(() => {
    registerBookmarks(editor)
    const addToast: typeof kitToasts.addToast = given => (isFailureTold() ? '' : kitToasts.addToast(given))
    const toasts = { ...kitToasts, addToast }
    const options = { maxAssetSize: MAX_ASSET_BYTES, msg, toasts }
    editor.registerExternalContentHandler('text', content =>
      selectAdded(editor, () => {
        const isTable = content.html && putCopiedCells(editor, content.html, content.point)
        return isTable ? undefined : defaultHandleExternalTextContent(editor, content)
      }),
    )
    editor.registerExternalContentHandler('url', content => {
      editor.markHistoryStoppingPoint('add link')
      return selectAdded(editor, () => defaultHandleExternalUrlContent(editor, content, options))
    })
    editor.registerExternalContentHandler('tldraw', content =>
      selectAdded(editor, () => defaultHandleExternalTldrawContent(editor, content)),
    )
    editor.registerExternalContentHandler('files', async content => {
      // For the kit a drop belongs to whatever was done before it, and Undo would take back both.
      editor.markHistoryStoppingPoint('add files')
      try {
        await putFiles(editor, content, options)
      } catch (error) {
        const { files } = content
        console.warn('Dropped files could not be put onto the canvas.', error)
        // One that can't be read keeps none of the others away.
        if (files.length > 1) {
          const left = files.filter(file => !isTextFile(file))
          for (const file of left) await editor.putExternalContent({ ...content, files: [file] })
        } else toast.error(`“${files[0]?.name}” can’t be shown`, { description: 'The file may be damaged.' })
      }
    })
    Object.assign(editor.options, {
      experimental__onDropOnCanvas: ({ event, point }: Drop) => dropWords(editor, event.dataTransfer, point),
    })
  }, [editor, kitToasts, msg])
  return null
}

type Drop = Parameters<NonNullable<Editor['options']['experimental__onDropOnCanvas']>>[0]

/** The kit takes files and links. Answers whether there was a text instead, as out of an answer in the chat. */
function dropWords(editor: Editor, data: DataTransfer, point: VecLike): boolean {
  const text = data.getData('text/plain')
  // A row out of a table carries nothing but its name.
  const isOwn = data.types.some(type => type.startsWith('application/x-'))
  if (!text.trim() || isOwn || data.files.length > 0 || data.getData('url')) return false
  editor.markHistoryStoppingPoint('drop text')
  const html = data.getData('text/html') || undefined
  void editor.putExternalContent({ html, point, text, type: 'text' })
  return true
}

async function putFiles(
  editor: Editor,
  content: Parameters<typeof defaultHandleExternalFileContent>[1],
  options: Parameters<typeof defaultHandleExternalFileContent>[2],
): Promise<void> {
  const { files, point } = content
  const texts = files.filter(isTextFile)
  const others = files.filter(file => !isTextFile(file))
  const added = await selectAdded(editor, async () => {
    for (const file of texts) await putTextFile(editor, file, point)
    if (others.length > 0)
      await defaultHandleExternalFileContent(editor, { ...content, files: others }, options)
  })
  // The kit does so with pictures. Documents are so large that they would hide each other.
  if (texts.length > 0 && added.length > 1) editor.stackShapes(added, 'horizontal', GAP)
}

/** A pasted link becomes a bookmark, titled by its host: the page may not ask the web what stands there. */
function registerBookmarks(editor: Editor): void {
  editor.registerExternalAssetHandler('url', async ({ url }) => {
    const title = URL.canParse(url) ? new URL(url).host : url
    return AssetRecordType.create({
      id: AssetRecordType.createId(getHashForString(url)),
      props: { description: '', favicon: '', image: '', src: url, title },
      type: 'bookmark',
    }) as TLBookmarkAsset
  })
}
