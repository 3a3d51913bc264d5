import type { CellPosition } from './grid-cells.ts'

/** What a press or a key in the page means to a grid, told by where it lands. */

const INTERACTIVE =
  'input, textarea, select, button, a[href], [contenteditable="true"], [role="textbox"], [data-multi-table-cell-editor]'

const OVERLAYS =
  '[role="menu"], [role="dialog"], [role="listbox"], [data-multi-table-cell-popup], [data-radix-popper-content-wrapper]'

const asElement = (target: EventTarget | null) => (target instanceof Element ? target : undefined)

/** A table can stand in a document. */
export const DOCUMENT_EDITOR_SELECTOR = '.bn-editor'

/** It has keys and a clipboard of its own. The text that a table stands in is none of the table's. */
export function isInteractiveGridTarget(target: EventTarget | null): boolean {
  const nearest = asElement(target)?.closest(`${INTERACTIVE}, [contenteditable="false"]`)
  return nearest?.matches(INTERACTIVE) ?? false
}

/** Letters are typed there, so that it needs Delete and Escape for itself. */
export function isTextField(target: EventTarget | null): boolean {
  return isInteractiveGridTarget(target) && !asElement(target)?.matches('button, a[href]')
}

export function isInCellPopup(target: EventTarget | null): boolean {
  return Boolean(asElement(target)?.closest('[data-multi-table-cell-popup]'))
}

/** Lies over the page: what is done there belongs to whoever opened it. */
export function isInOverlay(target: EventTarget | null): boolean {
  return Boolean(asElement(target)?.closest(OVERLAYS))
}

export function isGridBackgroundTarget(target: EventTarget | null): boolean {
  return !isInteractiveGridTarget(target) && !isInOverlay(target) && !asElement(target)?.closest('table')
}

export function cellElementOf(target: EventTarget | null): HTMLElement | undefined {
  return asElement(target)?.closest<HTMLElement>('[data-multi-table-cell]') ?? undefined
}

export function cellPositionOf(element: HTMLElement | undefined): CellPosition | undefined {
  const rowId = element?.closest<HTMLElement>('[data-multi-table-row-id]')?.dataset.multiTableRowId
  const fieldId = element?.dataset.fieldId
  return rowId !== undefined && fieldId !== undefined ? { fieldId, rowId } : undefined
}

export function hasTextSelectionInside(element: Element): boolean {
  const selection = document.getSelection()
  return Boolean(selection && !selection.isCollapsed && element.contains(selection.anchorNode))
}
