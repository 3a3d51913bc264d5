import path from 'node:path'
import { type BrowserWindow, dialog } from 'electron'
import type { MultiTableDocument } from '../../shared/multi-table/index.ts'
import { writeFileAtomically } from '../base/atomic-write.ts'
import { UserError } from '../base/user-error.ts'
import { exportFileName } from './export-file-name.ts'
import { buildTableCsv } from './table-csv.ts'
import { buildTableXlsx } from './table-xlsx.ts'

export interface TableExport {
  document: MultiTableDocument
  format: 'csv' | 'pdf' | 'xlsx'
  kind: 'multi-table'
  title: string
}

/** Asks where to, and writes it there. False when the user thought better of it. */
export async function exportResource(window: BrowserWindow, request: TableExport): Promise<boolean> {
  const { format, title } = request
  const { canceled, filePath } = await dialog.showSaveDialog(window, {
    defaultPath: `${exportFileName(title)}.${format}`,
    filters: [{ extensions: [format], name: format.toUpperCase() }],
    properties: ['createDirectory'],
    title: 'Export table',
  })
  if (canceled || !filePath) return false
  const extension = path.extname(filePath).toLowerCase()
  if (extension !== '' && extension !== `.${format}`) throw new UserError(`Choose a .${format} file name.`)
  const content = await contentOf(window, request)
  await writeFileAtomically(extension === '' ? `${filePath}.${format}` : filePath, content, {
    isOfUser: true,
  })
  return true
}

async function contentOf(
  window: BrowserWindow,
  { document, format, kind }: TableExport,
): Promise<string | Uint8Array> {
  if (format === 'csv') return buildTableCsv(document)
  if (format === 'xlsx') return buildTableXlsx(document)
  const view = `[data-workspace-print-root][data-workspace-print-kind="${kind}"]`
  const isReady = await window.webContents.executeJavaScript(
    `document.querySelector(${JSON.stringify(view)}) !== null`,
  )
  if (!isReady) throw new UserError('The PDF print view is not ready.')
  return window.webContents.printToPDF({ landscape: true, pageSize: 'A4', printBackground: true })
}
