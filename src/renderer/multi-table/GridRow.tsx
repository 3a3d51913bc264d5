import { memo } from 'react'
import { truncateWithEllipsis } from '../../shared/chat-context/cut-text.ts'
import {
  cellOf,
  type MultiTableCellValue,
  type MultiTableField,
  type MultiTableRow,
} from '../../shared/multi-table/index.ts'
import { cn } from '../controls/cn.ts'
import { type ColumnWindow, mayGrow } from './column-window.ts'
import type { OpenFile } from './editor-types.ts'
import { GridCell } from './GridCell.tsx'
import { RowActionsHandle } from './RowActionsHandle.tsx'
import { RowSelectCheckbox } from './RowSelectCheckbox.tsx'
import { startRowDrag } from './row-drag.ts'
import type { TableEditor } from './table-editor.ts'
import { propertyText, titleFieldOf } from './views/record-summary.ts'

/** What all rows of a grid are drawn with. The same object as long as none of it changes. */
export interface GridLook {
  actionsWidth: number
  canReorder: boolean
  editor: TableEditor
  fields: readonly MultiTableField[]
  onOpenFile: OpenFile | undefined
  widths: readonly number[]
}

/** What is scrolled away beneath it must not read on from its number. */
export const PINNED_CLASS =
  'sticky left-0 z-10 w-11 shrink-0 border-b p-0 group-data-scrolled-sideways/grid:border-r'

export interface GridRowProps {
  /** Those that are drawn, if not all are. */
  columns: ColumnWindow | undefined
  look: GridLook
  row: MultiTableRow
  index: number
  /** The cell that has the keyboard, the one that a Tab reaches, and the one that is open, if they are in this row. */
  activeFieldId: string | undefined
  tabStopFieldId: string | undefined
  openFieldId: string | undefined
  /** The selected cells: the first field's index, and the last one's. */
  selectionStart: number | undefined
  selectionEnd: number | undefined
  isChecked: boolean
  isDragged: boolean
  dropSide: 'bottom' | 'top' | undefined
  /** Only where rows are drawn as they come into view. */
  measure?: (element: HTMLElement | null) => void
}

export const GridRow = memo(function GridRow({
  activeFieldId,
  columns,
  dropSide,
  index,
  isChecked,
  isDragged,
  look,
  measure,
  openFieldId,
  row,
  selectionEnd = -1,
  selectionStart = 0,
  tabStopFieldId,
}: GridRowProps) {
  const { actionsWidth, canReorder, editor, fields, onOpenFile, widths } = look
  const { id } = row
  /** Of the cells that were left out before the next one. */
  let skippedWidth = 0
  const isDrawn = (field: MultiTableField, place: number, value: MultiTableCellValue | undefined) =>
    (columns && place >= columns.first && place <= columns.last) ||
    // The keyboard is there, or may go there next.
    [activeFieldId, openFieldId, tabStopFieldId].includes(field.id) ||
    place === selectionStart ||
    place === selectionEnd ||
    mayGrow(field, value, widths[place]!)
  const surface = isChecked || isDragged ? 'bg-(--multi-table-selected-surface)' : 'bg-background'
  return (
    <tr
      aria-rowindex={index + 2}
      className={cn(
        'group/row flex w-full',
        surface,
        isDragged && 'opacity-60',
        measure && 'absolute left-0',
        dropSide &&
          'after:pointer-events-none after:absolute after:inset-x-0 after:z-20 after:h-0.5 after:bg-(--multi-table-accent)',
        dropSide && !measure && 'relative top-auto!',
        dropSide === 'top' && 'after:top-0',
        dropSide === 'bottom' && 'after:bottom-0',
      )}
      data-index={index}
      data-multi-table-row-id={id}
      ref={measure}
    >
      <th
        aria-label={rowName(row, fields, index)}
        className={cn(PINNED_CLASS, 'font-normal', surface)}
        scope="row"
      >
        <RowActionsHandle
          canReorder={canReorder}
          isDragging={isDragged}
          isSelected={isChecked}
          rowNumber={index + 1}
          onDeleteRow={() => editor.deleteRows([id])}
          onInsertRowAbove={() => editor.insertRow(id, 'above')}
          onInsertRowBelow={() => editor.insertRow(id, 'below')}
          onPointerReorderStart={event => startRowDrag(editor, event, id)}
        />
        <div className="pt-1">
          <RowSelectCheckbox
            checked={isChecked}
            hideUntilRowHover
            onToggle={event => editor.toggleRow(id, event.shiftKey)}
          />
        </div>
      </th>
      {fields.map((field, place) => {
        const value = cellOf(row, field.id)
        const width = widths[place]!
        if (columns && !isDrawn(field, place, value)) {
          skippedWidth += width
          return null
        }
        const cell = (
          <GridCell
            columnNumber={columns && place + 2}
            editor={editor}
            field={field}
            isActive={field.id === activeFieldId}
            isOpen={field.id === openFieldId}
            isSelected={place >= selectionStart && place <= selectionEnd}
            isTabStop={field.id === tabStopFieldId}
            key={field.id}
            left={skippedWidth}
            rowId={id}
            value={value}
            width={width}
            onOpenFile={onOpenFile}
          />
        )
        skippedWidth = 0
        return cell
      })}
      <td
        aria-hidden="true"
        className="shrink-0 border-b p-0"
        style={{ marginLeft: skippedWidth, width: actionsWidth }}
      />
    </tr>
  )
})

const MAX_NAME_LENGTH = 80

/** For those who hear the page. */
function rowName(row: MultiTableRow, fields: readonly MultiTableField[], index: number): string {
  const field = titleFieldOf(fields)
  const title = field ? propertyText(field, cellOf(row, field.id)).trim() : ''
  return title === '' ? `Record ${index + 1}` : truncateWithEllipsis(title, MAX_NAME_LENGTH)
}
