/*
 * Asks the user for a place and writes a table or document there in the wanted format. Word files
 * and spreadsheets are begun before the dialog opens, while CSV and PDF are made only once a place
 * is chosen. contentOf picks the way by format, and exportResource awaits its result before it
 * writes. One abort signal covers the work on threads and is raised however the export ends.
 */
import path from 'node:path'
import { type BrowserWindow, dialog } from 'electron'
import type { DocumentExportSnapshot } from '../../shared/document/export-snapshot.ts'
import type { MultiTableDocument } from '../../shared/multi-table/index.ts'
import { writeFileAtomically } from '../base/atomic-write.ts'
import { UserError } from '../base/user-error.ts'
import { writeDocumentDocx } from './document-file.ts'
import { exportFileName } from './export-file-name.ts'
import { buildTableCsv } from './table-csv.ts'
import { writeOnThread } from './write-on-thread.ts'

export interface TableExport {
  document: MultiTableDocument
  format: 'csv' | 'pdf' | 'xlsx'
  kind: 'multi-table'
  title: string
}

export interface DocumentExport {
  format: 'docx' | 'pdf'
  kind: 'document'
  /** What a Word file is made of. A PDF is what the page shows. */
  snapshot?: DocumentExportSnapshot | undefined
  title: string
}

export type ResourceExport = DocumentExport | TableExport

const FILE_TITLES = { document: 'Export document', 'multi-table': 'Export table' } as const

/** Asks where to, and writes it there. False when the user thought better of it. */
export async function exportResource(window: BrowserWindow, request: ResourceExport): Promise<boolean> {
  const { format, kind, title } = request
  // These are made beside everything else, while the user looks for their place.
  const isOnThread = format === 'docx' || format === 'xlsx'
  const cancelling = new AbortController()
  const early = isOnThread ? contentOf(window, request, cancelling.signal) : undefined
  // The work may fail while the dialog is still open and nothing awaits it, which would count as
  // an unhandled rejection. The await further down still throws the error, as catch makes a new
  // promise.
  early?.catch(() => undefined)
  try {
    const { canceled, filePath } = await dialog.showSaveDialog(window, {
      defaultPath: `${exportFileName(title)}.${format}`,
      filters: [{ extensions: [format], name: format.toUpperCase() }],
      properties: ['createDirectory'],
      title: FILE_TITLES[kind],
    })
    if (canceled || !filePath) return false
    const extension = path.extname(filePath).toLowerCase()
    // "plan" gets the extension added below, "plan.DOCX" passes with its capitals kept, and
    // "plan.txt" is refused for a Word file.
    if (extension !== '' && extension !== `.${format}`) throw new UserError(`Choose a .${format} file name.`)
    const content = await (early ?? contentOf(window, request, cancelling.signal))
    await writeFileAtomically(extension === '' ? `${filePath}.${format}` : filePath, content, {
      isOfUser: true,
    })
    return true
  } finally {
    // Nobody waits for what isn't done by now.
    cancelling.abort()
  }
}

async function contentOf(
  window: BrowserWindow,
  request: ResourceExport,
  signal: AbortSignal,
): Promise<string | Uint8Array> {
  const { format, kind } = request
  if (format === 'csv') return buildTableCsv(request.document)
  if (format === 'xlsx') {
    // To check the largest table has kept others waiting already.
    await new Promise(setImmediate)
    return writeOnThread(['xlsx', JSON.stringify(request.document)], signal)
  }
  if (format === 'docx') {
    // This rejects the early promise at once, but the user learns of it only after choosing a
    // place; cancelling the dialog returns false instead.
    if (!request.snapshot) throw new UserError('The document is not ready to export.')
    return writeDocumentDocx(request.snapshot, signal)
  }
  // The page must already hold the print view of the same kind, as printToPDF prints what the
  // window has. The selector contains double quotes, so it is passed through JSON.stringify to
  // become a valid string in the script.
  const view = `[data-workspace-print-root][data-workspace-print-kind="${kind}"]`
  const isReady = await window.webContents.executeJavaScript(
    `document.querySelector(${JSON.stringify(view)}) !== null`,
  )
  if (!isReady) throw new UserError('The PDF print view is not ready.')
  return window.webContents.printToPDF({
    landscape: kind === 'multi-table',
    pageSize: 'A4',
    printBackground: true,
  })
}
