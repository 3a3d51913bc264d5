import type { WorkspaceTab } from '../../../shared/workspace-record.ts'
import { ExportMenu, exportResource, exportTitle } from '../../surface/ExportMenu.tsx'
import type { DocumentFont } from '../document-look.ts'
import type { DocumentSession } from '../document-session.ts'
import { buildDocumentExportSnapshot } from './export-snapshot.ts'
import { prepareDocumentPrintView } from './print-document.ts'

const FORMATS = { docx: 'Word (.docx)', pdf: 'PDF (.pdf)' } as const

export interface DocumentExportItemsProps {
  font: DocumentFont
  session: DocumentSession
  tab: WorkspaceTab
}

/** In the menu of a document's Task. */
export function DocumentExportItems({ font, session, tab }: DocumentExportItemsProps) {
  const { editor } = session
  return (
    <ExportMenu
      formats={FORMATS}
      onExport={format =>
        void exportResource('document', async () => {
          const title = exportTitle(session.shownTitle || tab.title)
          if (format === 'pdf') {
            const removePrintView = await prepareDocumentPrintView(editor)
            return { removePrintView, request: { format, kind: 'document', title } }
          }
          const snapshot = await buildDocumentExportSnapshot(editor, font)
          return { request: { format, kind: 'document', snapshot, title } }
        })
      }
    />
  )
}
