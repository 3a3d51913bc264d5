import { useEffect } from 'react'
import {
  AssetRecordType,
  defaultHandleExternalFileContent,
  defaultHandleExternalTextContent,
  defaultHandleExternalUrlContent,
  type Editor,
  getHashForString,
  type TLBookmarkAsset,
  useEditor,
  useToasts,
  useTranslation,
} from 'tldraw'
import { MAX_ASSET_BYTES } from '../../shared/workspace-record.ts'
import { toast } from '../controls/toast.tsx'
import { isFailureTold } from './canvas-assets.ts'
import { tablesAsLines } from './pasted-tables.ts'
import { selectAdded } from './select-added.ts'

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
    editor.registerExternalContentHandler('text', content => {
      const html = content.html && tablesAsLines(content.html)
      return selectAdded(editor, () => defaultHandleExternalTextContent(editor, { ...content, html }))
    })
    editor.registerExternalContentHandler('url', content => {
      editor.markHistoryStoppingPoint('add link')
      return selectAdded(editor, () => defaultHandleExternalUrlContent(editor, content, options))
    })
    editor.registerExternalContentHandler('files', async content => {
      // For the kit a drop belongs to whatever was done before it, and Undo would take back both.
      editor.markHistoryStoppingPoint('add files')
      try {
        await defaultHandleExternalFileContent(editor, content, options)
      } catch (error) {
        const { files } = content
        console.warn('Dropped files could not be put onto the canvas.', error)
        // One that can't be read keeps none of the others away.
        if (files.length > 1) {
          for (const file of files) await editor.putExternalContent({ ...content, files: [file] })
        } else toast.error(`“${files[0]?.name}” can’t be shown`, { description: 'The file may be damaged.' })
      }
    })
  }, [editor, kitToasts, msg])
  return null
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
