import { type Range, useVirtualizer } from '@tanstack/react-virtual'
import { type ComponentProps, type RefObject, useCallback, useLayoutEffect, useRef } from 'react'
import type { MultiTableRow } from '../../shared/multi-table/index.ts'
import type { ColumnWindow } from './column-window.ts'
import type { EditorState } from './editor-state.ts'
import { type GridLook, GridRow } from './GridRow.tsx'
import { type CellPosition, rowIndexOf, type SelectionBounds } from './grid-cells.ts'
import {
  directionalRowRange,
  FIRST_SCROLL_SAMPLE,
  INITIAL_VIEWPORT_HEIGHT_PX,
  ROW_HEIGHT_ESTIMATE_PX,
  ROW_OVERSCAN,
  sampleScrollVelocity,
} from './row-window.ts'

export interface GridBodyProps {
  bounds: SelectionBounds | undefined
  columns: ColumnWindow | undefined
  events: Omit<ComponentProps<'tbody'>, 'children' | 'className' | 'ref'>
  look: GridLook
  /** There are too many rows to draw all of them. */
  isVirtual: boolean
  openCell: CellPosition | undefined
  rows: readonly MultiTableRow[]
  scrollAreaRef: RefObject<HTMLElement | null>
  state: EditorState
}

const INITIAL_VIEWPORT = { height: INITIAL_VIEWPORT_HEIGHT_PX, width: 0 }
const estimateSize = () => ROW_HEIGHT_ESTIMATE_PX
const measureRow = (element: HTMLElement, entry: ResizeObserverEntry | undefined) =>
  Math.max(ROW_HEIGHT_ESTIMATE_PX, entry?.borderBoxSize[0]?.blockSize ?? element.offsetHeight)

/** The same list as long as the same records stand in the same order: with another one every row is placed anew. */
function useSameIds(rows: readonly MultiTableRow[]): readonly string[] {
  const known = useRef<{ ids: readonly string[]; rows: readonly MultiTableRow[] }>({ ids: [], rows: [] })
  if (known.current.rows === rows) return known.current.ids
  const { ids } = known.current
  const isSame = ids.length === rows.length && rows.every(({ id }, index) => id === ids[index])
  known.current = { ids: isSame ? ids : rows.map(({ id }) => id), rows }
  return known.current.ids
}

/**
 * Draws all rows, or of very many those near the visible part, the one that has the keyboard, and the one that a selection
 * was extended to. A table that others make longer keeps its elements, and with them what is being typed.
 */
export function GridBody(props: GridBodyProps) {
  const { isVirtual, look, openCell, rows, scrollAreaRef, state } = props
  const { editor } = look
  const sample = useRef(FIRST_SCROLL_SAMPLE)
  const inWindow = useRef<readonly number[]>([])
  const activeIndex = state.activeCell ? rowIndexOf(rows, state.activeCell.rowId) : -1
  const { cellRange } = state
  const endIndex = cellRange && !cellRange.isInPlace ? rowIndexOf(rows, cellRange.focus.rowId) : -1
  const rangeExtractor = useCallback(
    (range: Range) => {
      const offset = scrollAreaRef.current?.scrollTop ?? 0
      sample.current = sampleScrollVelocity(sample.current, offset, performance.now())
      const indices = directionalRowRange(range, sample.current)
      inWindow.current = indices
      const others = [...new Set([activeIndex, endIndex])].filter(
        index => index !== -1 && !indices.includes(index),
      )
      return others.length === 0 ? indices : [...indices, ...others].sort((one, other) => one - other)
    },
    [activeIndex, endIndex, scrollAreaRef],
  )
  const ids = useSameIds(rows)
  const getItemKey = useCallback((index: number) => ids[index] ?? index, [ids])
  const virtualizer = useVirtualizer<HTMLElement, HTMLElement>({
    count: rows.length,
    directDomUpdates: true,
    directDomUpdatesMode: 'position',
    enabled: isVirtual,
    estimateSize,
    getItemKey,
    getScrollElement: () => scrollAreaRef.current,
    initialOffset: () => scrollAreaRef.current?.scrollTop ?? 0,
    initialRect: INITIAL_VIEWPORT,
    measureElement: measureRow,
    overscan: ROW_OVERSCAN,
    rangeExtractor,
    useAnimationFrameWithResizeObserver: true,
  })
  const drawn = isVirtual ? virtualizer.getVirtualItems().map(({ index }) => index) : [...rows.keys()]

  // What is scrolled away is stored. A cell that is opened out of view is about to be scrolled there.
  const openIndex = openCell ? rowIndexOf(rows, openCell.rowId) : -1
  const wasInWindow = useRef(false)
  useLayoutEffect(() => {
    const isInWindow = isVirtual && inWindow.current.includes(openIndex)
    if (openIndex !== -1 && wasInWindow.current && !isInWindow) editor.commitEdit()
    wasInWindow.current = isInWindow
  })

  return (
    <tbody
      // The kit leaves its heights and places on the elements.
      className={isVirtual ? 'relative block' : 'block h-auto!'}
      ref={isVirtual ? virtualizer.containerRef : undefined}
      {...props.events}
    >
      {drawn.map(index => {
        const row = rows[index]
        const measure = isVirtual ? virtualizer.measureElement : undefined
        return row && <GridRow {...rowProps(props, row, index)} key={row.id} measure={measure} />
      })}
    </tbody>
  )
}

function rowProps(
  { bounds, columns, look, openCell, rows, state }: GridBodyProps,
  row: MultiTableRow,
  index: number,
): ComponentProps<typeof GridRow> {
  const { id } = row
  const { activeCell, checkedRows, rowDrag } = state
  const isInRange = bounds !== undefined && index >= bounds.startRowIndex && index <= bounds.endRowIndex
  const activeFieldId = activeCell?.rowId === id ? activeCell.fieldId : undefined
  const firstFieldId = !activeCell && row === rows[0] ? look.fields[0]?.id : undefined
  return {
    activeFieldId,
    columns,
    dropSide: rowDrag?.target?.rowId === id ? rowDrag.target.side : undefined,
    index,
    isChecked: checkedRows[id] === true,
    isDragged: rowDrag?.rowIds.includes(id) ?? false,
    look,
    openFieldId: openCell?.rowId === id ? openCell.fieldId : undefined,
    row,
    selectionEnd: isInRange ? bounds.endFieldIndex : undefined,
    selectionStart: isInRange ? bounds.startFieldIndex : undefined,
    tabStopFieldId: activeFieldId ?? firstFieldId,
  }
}
