import { resolveMediaUrl, uploadMediaFile } from '../surface/media-url.tsx'
import { documentExtensions, titledDocumentExtensions } from './document-extensions.ts'
import { handleDocumentPaste } from './document-paste.ts'
import { createDocumentEditor, type DocumentEditor } from './document-schema.ts'
import { followLink } from './follow-link.ts'
import { tellSelectedBody } from './selection/body-selection.ts'

/** Where a document belongs: media are kept in its project, and links lead from its file's folder. */
export interface DocumentPlace {
  filePath?: string | undefined
  /** The Task or shape that shows it, as agents are told. */
  id?: string | undefined
  /** It is looked at among the files, without a Task of its own. */
  isPreview?: boolean
  projectId?: string | undefined
}

interface LiveEditorOptions {
  /** Its first block is a title that stays. */
  hasTitle: boolean
  /** Asked each time, since a file that is open may be renamed. */
  place: () => DocumentPlace
}

const places = new WeakMap<object, () => DocumentPlace>()

/** Blocks and menus find here what the editor doesn't know of its document. */
export function documentPlaceOf(editor: object): DocumentPlace {
  return places.get(editor)?.() ?? {}
}

export function openDocumentLink(editor: DocumentEditor, href: string): void {
  void followLink(editor, href, documentPlaceOf(editor))
}

/** An editor that somebody writes in, as `DocumentView` draws it. */
export function createLiveEditor({ hasTitle, place }: LiveEditorOptions): DocumentEditor {
  const editor: DocumentEditor = createDocumentEditor({
    // They mark every block that a change moves, to draw it between its old and its new place.
    animations: false,
    disableExtensions: ['placeholder'],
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
  tellSelectedBody(editor)
  places.set(editor, place)
  return editor
}
