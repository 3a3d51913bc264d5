import { DownloadIcon } from 'lucide-react'
import { type ContentObject, trackContentActionFailed } from '../base/analytics.ts'
import { ipc } from '../base/ipc.ts'
import {
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from '../controls/dropdown-menu.tsx'
import { toast } from '../controls/toast.tsx'

interface ExportMenuProps<Format extends string> {
  /** What each is called, in their order. */
  formats: Readonly<Record<Format, string>>
  onExport: (format: Format) => void
}

/** In the menu of a Task that can leave as a file for other programs. */
export function ExportMenu<Format extends string>({ formats, onExport }: ExportMenuProps<Format>) {
  return (
    <>
      <DropdownMenuSub>
        <DropdownMenuSubTrigger>
          <DownloadIcon />
          Export
        </DropdownMenuSubTrigger>
        <DropdownMenuSubContent>
          {(Object.keys(formats) as Format[]).map(format => (
            <DropdownMenuItem key={format} onSelect={() => onExport(format)}>
              {formats[format]}
            </DropdownMenuItem>
          ))}
        </DropdownMenuSubContent>
      </DropdownMenuSub>
      <DropdownMenuSeparator />
    </>
  )
}

type ResourceExport = Parameters<typeof ipc.client.workspace.exportWorkspaceResource>[0]

interface PreparedExport {
  request: ResourceExport
  /** Takes out of the page again what stands there to be printed. */
  removePrintView?: () => void
}

const NAMES = {
  document: { noun: 'document', object: 'document' },
  'multi-table': { noun: 'table', object: 'multi_table' },
} as const satisfies Record<ResourceExport['kind'], { noun: string; object: ContentObject }>

/** Asks where the file shall go, writes it, and tells how it went. */
export async function exportResource(
  kind: ResourceExport['kind'],
  prepare: () => PreparedExport | Promise<PreparedExport>,
): Promise<void> {
  const { noun, object } = NAMES[kind]
  let prepared: PreparedExport | undefined
  try {
    prepared = await prepare()
    const { request } = prepared
    const isWritten = await ipc.client.workspace.exportWorkspaceResource(request)
    if (isWritten) toast.success(`${noun[0]!.toUpperCase()}${noun.slice(1)} exported as .${request.format}`)
  } catch (error) {
    trackContentActionFailed('export', object, error)
    toast.error(`Could not export ${noun}.`, {
      description: error instanceof Error ? error.message : undefined,
    })
  } finally {
    prepared?.removePrintView?.()
  }
}

/** What the save dialog makes a file name of. */
export const exportTitle = (title: string) => title.trim().slice(0, 255).trim() || 'Untitled'
