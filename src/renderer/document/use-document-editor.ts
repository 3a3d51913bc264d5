import { useBlockNoteEditor } from '@blocknote/react'
import type { DocumentEditor } from './document-schema.ts'

/** The editor around a menu or a block. */
export function useDocumentEditor(): DocumentEditor {
  return useBlockNoteEditor() as unknown as DocumentEditor
}
