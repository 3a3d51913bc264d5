import { DownloadIcon } from 'lucide-react'
import type { MultiTableDocument } from '../../shared/multi-table/index.ts'
import { trackContentActionFailed } from '../base/analytics.ts'
import { ipc } from '../base/ipc.ts'
import {
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from '../controls/dropdown-menu.tsx'
import { toast } from '../controls/toast.tsx'
import { printMultiTable } from './print-table.ts'

const FORMATS = { csv: 'CSV (.csv)', pdf: 'PDF (.pdf)', xlsx: 'Spreadsheet (.xlsx)' } as const
type ExportFormat = keyof typeof FORMATS

/** In the menu of a table's Task. */
export function TableExportItems({ getTable }: { getTable: () => MultiTableDocument }) {
  return (
    <>
      <DropdownMenuSub>
        <DropdownMenuSubTrigger>
          <DownloadIcon />
          Export
        </DropdownMenuSubTrigger>
        <DropdownMenuSubContent>
          {(['xlsx', 'csv', 'pdf'] as const).map(format => (
            <DropdownMenuItem key={format} onSelect={() => void exportTable(getTable(), format)}>
              {FORMATS[format]}
            </DropdownMenuItem>
          ))}
        </DropdownMenuSubContent>
      </DropdownMenuSub>
      <DropdownMenuSeparator />
    </>
  )
}

async function exportTable(table: MultiTableDocument, format: ExportFormat): Promise<void> {
  let removePrintView: (() => void) | undefined
  try {
    if (format === 'pdf') removePrintView = await printMultiTable(table)
    const isWritten = await ipc.client.workspace.exportWorkspaceResource({
      document: table,
      format,
      kind: 'multi-table',
      title: table.title.trim().slice(0, 255) || 'Untitled',
    })
    if (isWritten) toast.success(`Table exported as .${format}`)
  } catch (error) {
    trackContentActionFailed('export', 'multi_table', error)
    toast.error('Could not export table.', {
      description: error instanceof Error ? error.message : undefined,
    })
  } finally {
    removePrintView?.()
  }
}
