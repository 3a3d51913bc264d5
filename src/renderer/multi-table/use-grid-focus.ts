import { type RefObject, useLayoutEffect, useRef } from 'react'
import { scrollerOf } from '../controls/scroller-of.ts'
import type { EditorState } from './editor-state.ts'
import { type CellPosition, gridCellKey, isSameCell } from './grid-cells.ts'
import { cellElementOf, DOCUMENT_EDITOR_SELECTOR } from './grid-targets.ts'

const MEASURING_FRAMES = 10

/** Rows that were far away may be higher than expected, and push out of view what was just scrolled there. */
export function whileRowsAreMeasured(look: () => unknown, frames = MEASURING_FRAMES): void {
  if (frames === 0) return
  requestAnimationFrame(() => {
    look()
    whileRowsAreMeasured(look, frames - 1)
  })
}

/**
 * Keeps the keyboard on the active cell as long as it is in the grid at all, also when that cell goes elsewhere or the
 * field of an open one disappears.
 */
export function useGridFocus(
  scrollAreaRef: RefObject<HTMLElement | null>,
  { activeCell, cellRange, focusRequest }: EditorState,
  openCell: CellPosition | undefined,
) {
  const isInGrid = useRef(false)
  const answeredRequest = useRef(focusRequest)
  const reached = useRef<CellPosition>(undefined)
  const wasOpen = useRef(false)

  useLayoutEffect(() => {
    const scrollArea = scrollAreaRef.current
    const isAsked = answeredRequest.current !== focusRequest
    answeredRequest.current = focusRequest
    if (!scrollArea || !activeCell) return
    const cell = elementOf(scrollArea, activeCell)
    if (openCell) {
      // Some kinds of cells need more room than their column to be edited in.
      if (reached.current !== openCell) reveal(scrollArea, cell, cell?.scrollWidth)
      reached.current = openCell
      wasOpen.current = true
      return
    }
    if (cell && (isAsked || (isInGrid.current && isMisplaced(scrollArea, cell)))) {
      cell.focus({ preventScroll: true })
    }
    const end = cellRange && !cellRange.isInPlace ? cellRange.focus : activeCell
    // Who scrolls an open cell away stores it, and wants to see what is there. Enter goes along with a record that is sorted.
    const hasClosed = !isAsked && wasOpen.current && isSameCell(reached.current, end)
    wasOpen.current = false
    if (isInGrid.current && reached.current !== end && !hasClosed) {
      const look = () => reveal(scrollArea, elementOf(scrollArea, end))
      if (look() > scrollArea.clientHeight) whileRowsAreMeasured(() => reached.current === end && look())
    }
    reached.current = end
  })

  // What is taken out of the page while it has the keyboard tells nobody of a blur.
  return {
    onBlur: () => {
      isInGrid.current = false
    },
    onFocus: () => {
      isInGrid.current = true
    },
  }
}

function elementOf(scrollArea: Element, cell: CellPosition): HTMLElement | null {
  return scrollArea.querySelector(`[data-multi-table-cell="${CSS.escape(gridCellKey(cell))}"]`)
}

/** Nowhere, or on the table as a whole while the cell wasn't drawn, or on another cell. */
function isMisplaced(scrollArea: Element, cell: Element): boolean {
  const focused = document.activeElement
  if (focused === null || focused === document.body) return true
  if (focused === scrollArea.closest('[data-multi-table-editor]')) return true
  return focused !== cell && focused === cellElementOf(focused) && scrollArea.contains(focused)
}

/**
 * Scrolls the grid, and the document that it stands in, by as little as needed. The header and the first column lie over
 * the rest. Answers how far the grid went up or down.
 */
function reveal(scrollArea: HTMLElement, cell: HTMLElement | null, contentWidth = 0): number {
  if (!cell) return 0
  const { bottom, left, right, scale, top } = visibleCellArea(scrollArea)
  const rect = cell.getBoundingClientRect()
  const distance = overhang(rect.top, rect.bottom, top, bottom) / scale
  scrollArea.scrollTop += distance
  scrollArea.scrollLeft +=
    overhang(rect.left, Math.max(rect.right, rect.left + contentWidth * scale), left, right) / scale
  const around = scrollerAround(scrollArea)
  if (around) {
    const seen = around.getBoundingClientRect()
    const { bottom, top } = cell.getBoundingClientRect()
    around.scrollTop += overhang(top, bottom, seen.top, seen.bottom) / scale
  }
  return Math.abs(distance)
}

/** In a document a table is as high as its records, and goes up and down with the text. On a canvas nothing may move. */
function scrollerAround(scrollArea: Element): Element | undefined {
  return scrollArea.closest(DOCUMENT_EDITOR_SELECTOR) ? scrollerOf(scrollArea) : undefined
}

/** Where cells can be seen. On a canvas the grid may be drawn in another scale. */
export function visibleCellArea(scrollArea: HTMLElement) {
  const area = scrollArea.getBoundingClientRect()
  const scale = area.width / scrollArea.offsetWidth || 1
  return {
    bottom: area.top + scrollArea.clientHeight * scale,
    left: scrollArea.querySelector('th')?.getBoundingClientRect().right ?? area.left,
    right: area.left + scrollArea.clientWidth * scale,
    scale,
    top: scrollArea.querySelector('thead')?.getBoundingClientRect().bottom ?? area.top,
  }
}

/** How many records a page of the grid shows whole, but at least one. */
export function visibleRowCount(grid: Element): number {
  const scrollArea = grid.closest<HTMLElement>('[data-multi-table-scroll-area]')
  if (!scrollArea) return 1
  const areas = [visibleCellArea(scrollArea), scrollerAround(scrollArea)?.getBoundingClientRect()]
  const rows = [...grid.querySelectorAll('[data-multi-table-row-id]')].filter(row => {
    const { bottom, top } = row.getBoundingClientRect()
    return areas.every(area => !area || (top >= area.top && bottom <= area.bottom))
  })
  return Math.max(1, rows.length)
}

function overhang(start: number, end: number, from: number, to: number): number {
  // Of what is larger than the room, its beginning counts.
  if (start < from || end - start > to - from) return start - from
  return Math.max(0, end - to)
}
