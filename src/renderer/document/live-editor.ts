import { resolveMediaUrl, uploadMediaFile } from '../surface/media-url.tsx'
import { handleDocumentPaste } from './clipboard/document-paste.ts'
import { documentExtensions, titledDocumentExtensions } from './document-extensions.ts'
import { type DocumentPlace, documentPlaceOf, setDocumentPlace } from './document-place.ts'
import { createDocumentEditor, type DocumentEditor } from './document-schema.ts'
import { followLink } from './follow-link.ts'
import { tellSelectedBody } from './selection/body-selection.ts'

export { documentPlaceOf } from './document-place.ts'

interface LiveEditorOptions {
  /** Its first block is a title that stays. */
  hasTitle: boolean
  /** Asked each time, since a file that is open may be renamed. */
  place: () => DocumentPlace
}

export function openDocumentLink(editor: DocumentEditor, href: string): void {
  void followLink(editor, href, documentPlaceOf(editor))
}

/** An editor that somebody writes in, as `DocumentView` draws it. */
export function createLiveEditor({ hasTitle, place }: LiveEditorOptions): DocumentEditor {
  const editor: DocumentEditor = createDocumentEditor({
    // They mark every block that a change moves, to draw it between its old and its new place.
    animations: false,
    disableExtensions: ['placeholder', 'trailingNode', 'uniqueID'],
    domAttributes: { editor: { 'aria-label': 'Document text', 'aria-multiline': 'true' } },
    extensions: [...documentExtensions(), ...(hasTitle ? titledDocumentExtensions() : [])],
    links: {
      onClick: ({ target }) => {
        const href = target instanceof Element && target.closest('a')?.getAttribute('href')
        if (href) openDocumentLink(editor, href)
      },
    },
    pasteHandler: paste => handleDocumentPaste(editor, paste),
    resolveFileUrl: address => resolveMediaUrl(address, place().projectId, place().filePath),
    tabBehavior: 'prefer-indent',
    uploadFile: file => uploadMediaFile(file, place().projectId),
  })
  // Ours are never destroyed, only taken from the page. By that event the kit lets go of what it keeps of them elsewhere.
  editor._tiptapEditor.on('unmount', () => editor._tiptapEditor.emit('destroy'))
  tellSelectedBody(editor)
  setDocumentPlace(editor, place)
  return editor
}
