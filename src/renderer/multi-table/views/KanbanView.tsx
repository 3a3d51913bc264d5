/*
 * Draws a board with a column for each group of rows, and lets cards be dragged within and between
 * the columns. The state of a drag is held outside: cards report its start, the place under the
 * pointer and its end through callbacks, and draggingRowId and rowDropTarget come back as props. A
 * drop on a card moves the row next to that card and passes the value of the column along, while a
 * drop on the rest of a column changes just the value.
 */
import { type DragEvent, memo, useMemo } from 'react'
import { cellOf, type MultiTableField, type MultiTableRow } from '../../../shared/multi-table/index.ts'
import { cn } from '../../controls/cn.ts'
import { fieldTypeIcon } from '../columns/field-type-icon.ts'
import type { KanbanViewProps, RowDropTarget } from '../editor-types.ts'
import { verticalDropSide } from '../reorder.ts'
import { groupRowsByValue, type KanbanGroup, kanbanGroupField, kanbanGroupValues } from './kanban-groups.ts'
import { NewRecordButton } from './NewRecordButton.tsx'
import { propertyText, summaryFieldsOf, UNTITLED } from './record-summary.ts'
import { VirtualStack } from './VirtualStack.tsx'

const DOT_CLASSES = ['bg-blue', 'bg-yellow', 'bg-green', 'bg-purple', 'bg-red']

/** Records as cards, a column for each value of one field. */
export function KanbanView(props: KanbanViewProps) {
  const { fields, rows, view } = props
  const groupField = kanbanGroupField(fields, view)
  // Stands ahead of the early return, as hooks have to run in the same order on every render.
  // Without a group field it gives an empty list.
  const groups = useMemo(() => (groupField ? groupRowsByValue(rows, groupField) : []), [groupField, rows])
  if (!groupField) {
    return (
      <div className="flex h-full flex-col items-center justify-center gap-1 p-8 text-center">
        <p className="font-medium">No groupable field</p>
        <p className="text-muted-foreground">
          Add a status, select, priority, or person field to group the kanban board.
        </p>
      </div>
    )
  }
  // The colour of a column follows from the place of its value in this list. A value that isn't in
  // it gives -1, which is raised to 0 for the first colour, and the sixth value starts over: 5 % 5
  // = 0.
  const values = kanbanGroupValues(groupField)
  return (
    <div className="flex h-full min-h-0 gap-3 overflow-x-auto overscroll-x-contain pb-1">
      {groups.map(group => (
        <KanbanColumn
          key={group.value ?? ''}
          {...props}
          dotClass={DOT_CLASSES[Math.max(values.indexOf(group.value ?? ''), 0) % DOT_CLASSES.length]!}
          group={group}
          groupField={groupField}
        />
      ))}
    </div>
  )
}

interface KanbanColumnProps extends KanbanViewProps {
  dotClass: string
  group: KanbanGroup
  groupField: MultiTableField
}

function KanbanColumn(props: KanbanColumnProps) {
  const { draggingRowId, fields, group, groupField, onRowDropTargetChange, rowDropTarget } = props
  // Kept between renders, so that the memoized KanbanCard gets the same titleField and details
  // while a drag redraws the column.
  const { titleField, details } = useMemo(() => cardFieldsOf(fields, groupField), [fields, groupField])
  const name = group.value ?? 'Unassigned'

  /** Only records of this table have a place here, whatever else is dragged over the board. */
  function allowDrop(event: DragEvent) {
    if (draggingRowId === undefined) return false
    // Without preventDefault the browser refuses the drop. Without stopPropagation a drop on a
    // card would also reach the section, which would handle it again as a drop on the column.
    event.preventDefault()
    event.stopPropagation()
    event.dataTransfer.dropEffect = 'move'
    return true
  }

  function follow(event: DragEvent, rowId: string) {
    if (!allowDrop(event)) return
    // A card is no target for itself, so a bar left at another card is cleared.
    if (rowId === draggingRowId) {
      if (rowDropTarget) onRowDropTargetChange(undefined)
      return
    }
    const side = verticalDropSide(event.clientY, event.currentTarget)
    // The browser repeats dragover even while the pointer rests, so a target is reported only when
    // its row or side differs.
    if (rowDropTarget?.rowId !== rowId || rowDropTarget.side !== side) onRowDropTargetChange({ rowId, side })
  }

  function drop(event: DragEvent, rowId?: string) {
    // allowDrop has already turned down a drop without a dragged row; the second test narrows
    // draggingRowId to a string for TypeScript.
    if (!allowDrop(event) || draggingRowId === undefined) return
    // Dropped beside the cards, a row gets the value of the column but no new position. In the
    // column of records without a value that is undefined.
    if (rowId === undefined) props.onUpdateCell(draggingRowId, groupField.id, group.value)
    else if (rowId !== draggingRowId) {
      // Worked out again from the drop itself, so the result doesn't depend on the target that was
      // reported last.
      const side = verticalDropSide(event.clientY, event.currentTarget)
      props.onMoveRow(draggingRowId, rowId, side, groupField.id, group.value)
    }
    // Also reached when a card is dropped on itself, which changes no row but still ends the drag.
    props.onClearRowDragState()
  }

  return (
    <section
      aria-label={name}
      className="flex max-h-full w-72 shrink-0 flex-col rounded-lg bg-muted/50"
      onDragOver={allowDrop}
      onDrop={event => drop(event)}
    >
      <h2 className="flex h-9 shrink-0 items-center gap-2 px-3">
        <span className={cn('size-2 shrink-0 rounded-full', props.dotClass)} />
        <span className="min-w-0 truncate font-medium" title={name}>
          {name}
        </span>
        <span className="text-muted-foreground text-xs tabular-nums">{group.rows.length}</span>
      </h2>
      <VirtualStack
        after={
          <NewRecordButton
            className="mt-1 w-full justify-start"
            onClick={() => props.onAddRow(group.value === undefined ? {} : { [groupField.id]: group.value })}
          />
        }
        className="px-2 pt-0.5 pb-2"
        count={group.rows.length}
        estimatedSize={64}
        gap={6}
        keptIndex={draggingRowId === undefined ? -1 : group.rows.findIndex(({ id }) => id === draggingRowId)}
        keyOf={index => group.rows[index]!.id}
      >
        {index => {
          const row = group.rows[index]!
          return (
            // biome-ignore lint/a11y/noStaticElementInteractions: values are also changed in the grid, by keyboard
            <div
              className={cn('relative cursor-grab', row.id === draggingRowId && 'opacity-60')}
              draggable
              onDragEnd={props.onClearRowDragState}
              onDragLeave={event => {
                // The browser also sends dragleave when the pointer passes to an element inside
                // the card. relatedTarget is within the card then, and the bar stays.
                if (event.currentTarget.contains(event.relatedTarget as Node | null)) return
                // A target that belongs to another card by now is left alone.
                if (rowDropTarget?.rowId === row.id) onRowDropTargetChange(undefined)
              }}
              onDragOver={event => follow(event, row.id)}
              onDragStart={event => props.onRowDragStart(event, row.id)}
              onDrop={event => drop(event, row.id)}
            >
              <DropBar rowId={row.id} target={rowDropTarget} />
              <KanbanCard details={details} row={row} titleField={titleField} />
            </div>
          )
        }}
      </VirtualStack>
    </section>
  )
}

/**
 * Marks the edge at which the dragged row would be put. It lies over the card and ignores the
 * pointer, so it neither shifts the cards nor becomes a drag target itself.
 */
function DropBar({ rowId, target }: { rowId: string; target: RowDropTarget | undefined }) {
  if (target?.rowId !== rowId) return null
  return (
    <div
      className={cn(
        'pointer-events-none absolute inset-x-0 z-10 h-0.5 rounded-full bg-(--multi-table-accent)',
        target.side === 'top' ? 'top-0' : 'bottom-0',
      )}
    />
  )
}

/**
 * The group field is left out, as the heading of the column shows its value. It is compared by
 * identity, which works because kanbanGroupField returns an element of the same array. The first
 * text field gives the title, or else the first remaining field; with none left titleField is
 * undefined.
 */
function cardFieldsOf(fields: readonly MultiTableField[], groupField: MultiTableField) {
  const others = fields.filter(field => field !== groupField)
  const titleField = others.find(({ type }) => type === 'text') ?? others[0]
  return { titleField, details: summaryFieldsOf(others, titleField) }
}

interface KanbanCardProps {
  details: MultiTableField[]
  row: MultiTableRow
  titleField: MultiTableField | undefined
}

const KanbanCard = memo(function KanbanCard({ details, row, titleField }: KanbanCardProps) {
  // Only a string with more than spaces in it is shown as the title. A value of another type, like
  // a missing one, gives UNTITLED.
  const title = titleField && cellOf(row, titleField.id)
  return (
    <article className="rounded-md border bg-card px-3 py-2 text-card-foreground shadow-raised">
      <h3 className="wrap-anywhere line-clamp-2 font-medium">
        {(typeof title === 'string' && title.trim()) || UNTITLED}
      </h3>
      {details.map(field => {
        const text = propertyText(field, cellOf(row, field.id)).trim()
        if (text === '') return null
        const Icon = fieldTypeIcon(field.type, field.role)
        return (
          <p
            key={field.id}
            className="mt-1 flex items-center gap-1.5 text-muted-foreground text-xs"
            title={field.name}
          >
            <Icon aria-hidden className="size-3.5 shrink-0" />
            <span className="min-w-0 truncate">{text}</span>
          </p>
        )
      })}
    </article>
  )
})
