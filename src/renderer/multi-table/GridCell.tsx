import { memo } from 'react'
import {
  cellSearchText,
  cellValueForEditor,
  holdsList,
  type MultiTableCellValue,
  type MultiTableField,
} from '../../shared/multi-table/index.ts'
import { useStoreValue } from '../base/value-store.ts'
import { cn } from '../controls/cn.ts'
import { cellTextClass } from './cells/cell-look.ts'
import { CELL_KINDS, isInlineEditableType } from './editor-components.ts'
import type { EditableCellValue, OpenFile } from './editor-types.ts'
import { gridCellKey } from './grid-cells.ts'
import type { TableEditor } from './table-editor.ts'

export interface GridCellProps {
  /** Told to those who hear the page where not every column is drawn. */
  columnNumber: number | undefined
  editor: TableEditor
  field: MultiTableField
  /** The room of the cells before it that are not drawn. */
  left: number
  rowId: string
  value: MultiTableCellValue | undefined
  width: number
  isActive: boolean
  isOpen: boolean
  isSelected: boolean
  isTabStop: boolean
  onOpenFile: OpenFile | undefined
}

export const GridCell = memo(function GridCell(props: GridCellProps) {
  const { field, isActive, isOpen, isSelected, isTabStop, left, rowId, value, width } = props
  const isInline = isInlineEditableType(field.type)
  return (
    // Browsers give the cells of a table no text for input methods (`word-composer.ts`).
    <td className="contents" role="presentation">
      {/* biome-ignore lint/a11y/useSemanticElements: as above */}
      <div
        aria-colindex={props.columnNumber}
        aria-label={isInline || isOpen || value === undefined ? undefined : cellSearchText(field, value)}
        aria-selected={isSelected}
        className={cn(
          // The line below belongs to the height of the cell, which is what rows are expected to have.
          'relative min-h-10 shrink-0 border-r border-b caret-transparent outline-none *:-mb-px',
          isSelected && 'bg-(--multi-table-accent-soft)',
          isActive &&
            'after:pointer-events-none after:absolute after:inset-0 after:z-1 after:border-2 after:border-(--multi-table-accent)',
          isActive && isInline && 'select-text',
        )}
        data-field-id={field.id}
        data-multi-table-cell={gridCellKey({ fieldId: field.id, rowId })}
        role="gridcell"
        style={{ marginLeft: left, width }}
        tabIndex={isTabStop ? 0 : -1}
      >
        {isOpen ? <OpenCellEditor {...props} /> : <ClosedCell field={field} value={value} />}
      </div>
    </td>
  )
})

const ClosedCell = memo(function ClosedCell({ field, value }: Pick<GridCellProps, 'field' | 'value'>) {
  const { display: Display } = CELL_KINDS[field.type]
  const shown = cellValueForEditor(field, value)
  if (isInlineEditableType(field.type)) return <Display field={field} value={shown} />
  return (
    <div className="pointer-events-none" inert>
      <Display field={field} value={shown} />
    </div>
  )
})

function OpenCellEditor({ editor, field, onOpenFile, rowId }: GridCellProps) {
  const edit = useStoreValue(editor.edit)
  if (!edit) return null
  if (edit.composed !== undefined) return <ComposedWord text={edit.composed} />
  const { editor: Editor } = CELL_KINDS[field.type]
  const cell = { fieldId: field.id, rowId }
  const { id } = edit
  return (
    <Editor
      field={edit.draftOptions ? { ...field, options: [...edit.draftOptions] } : field}
      key={id}
      typeAhead={edit.typeAhead}
      value={draftValueOf(edit.draftValue, field)}
      onChange={(value, problem) => editor.changeDraft(id, { problem, value })}
      onOpenFile={onOpenFile}
      onOptionsChange={options => editor.changeDraft(id, { options })}
      onRequestCancel={() => {
        if (editor.edit.get()?.id !== id) return
        editor.cancelEdit()
        editor.selectAndFocusCell(cell)
      }}
      onRequestCommit={() => {
        if (editor.edit.get()?.id !== id) return
        editor.commitEdit()
        editor.focusActiveCell()
      }}
      onRequestCommitAndAdvance={() => {
        if (editor.edit.get()?.id === id) editor.commitAndStep(cell, { rows: 1 })
      }}
    />
  )
}

function ComposedWord({ text }: { text: string }) {
  return (
    <div className={cn(cellTextClass, 'wrap-anywhere whitespace-pre-wrap')}>
      <span className="border-foreground border-r underline" data-multi-table-composed="">
        {text}
      </span>
    </div>
  )
}

function draftValueOf(draft: EditableCellValue, field: MultiTableField): EditableCellValue {
  return Array.isArray(draft) === holdsList(field.type) ? draft : cellValueForEditor(field, undefined)
}
