/*
 * Pairs the display and the editor of the two cell kinds that hold attachments, files and links.
 * Both displays read the same cell text through attachmentsOf and differ in the type of item they
 * ask for.
 */
import { cn } from '../../controls/cn.ts'
import type { CellDisplayProps, CellKind } from '../editor-types.ts'
import { AttachmentChips } from './AttachmentChips.tsx'
import { attachmentsOf } from './attachments.ts'
import { cellTextClass } from './cell-look.ts'
import { FileCellEditor } from './FileCellEditor.tsx'
import { LinkCellEditor } from './LinkCellEditor.tsx'

export const FILES_CELL: CellKind = { display: FilesCellDisplay, editor: FileCellEditor }
export const LINK_CELL: CellKind = { display: LinkCellDisplay, editor: LinkCellEditor, takesWords: true }

function FilesCellDisplay({ value }: CellDisplayProps) {
  // A value that is no string gives an empty list, and the padding then stays that of
  // cellTextClass.
  const items = attachmentsOf(value, 'file')
  return (
    <div
      className={cn(cellTextClass, 'flex items-center', items.length > 0 && 'py-1.5')}
      data-multi-table-cell-display=""
    >
      <AttachmentChips items={items} />
    </div>
  )
}

function LinkCellDisplay({ value }: CellDisplayProps) {
  // Only the first link is shown. In an empty cell it is undefined, so colour and title fall away
  // and a no-break space stands in for the name.
  const link = attachmentsOf(value, 'link')[0]
  return (
    <div
      className={cn(cellTextClass, 'truncate', link && 'text-blue')}
      data-multi-table-cell-display=""
      title={link?.url}
    >
      {link?.name ?? '\u00a0'}
    </div>
  )
}
