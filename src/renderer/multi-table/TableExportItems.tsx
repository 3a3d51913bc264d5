import type { MultiTableDocument } from '../../shared/multi-table/index.ts'
import { ExportMenu, exportResource, exportTitle } from '../surface/ExportMenu.tsx'
import { printMultiTable } from './print-table.ts'

const FORMATS = { xlsx: 'Spreadsheet (.xlsx)', csv: 'CSV (.csv)', pdf: 'PDF (.pdf)' } as const

/** In the menu of a table's Task. */
export function TableExportItems({ getTable }: { getTable: () => MultiTableDocument }) {
  return (
    <ExportMenu
      formats={FORMATS}
      onExport={format => {
        const document = getTable()
        void exportResource('multi-table', async () => ({
          removePrintView: format === 'pdf' ? await printMultiTable(document) : undefined,
          request: { document, format, kind: 'multi-table', title: exportTitle(document.title) },
        }))
      }}
    />
  )
}
