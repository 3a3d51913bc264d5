/*
 * Turns a press on a column header into a move of that column in the shown view. The edges of the
 * columns are measured once at the press; each pointer move then looks up a drop target among them
 * and puts it in the editor state, and the release hands the last target to the reordering. A drag
 * that really moved also arms a short guard, which `guardClick` uses to swallow the click that
 * follows.
 */
import type { MouseEvent, PointerEvent } from 'react'
import { followPointer } from '../controls/follow-pointer.ts'
import type { ColumnDropTarget } from './editor-state.ts'
import { reorderFields } from './field-changes.ts'
import { GRID_DRAG_THRESHOLD_PX } from './row-drag.ts'
import type { TableEditor } from './table-editor.ts'
import { activeViewOf } from './view-fields.ts'

const COLUMN_DRAG_CLICK_GUARD_MS = 200

/** Drags a column by its header. */
export class ColumnDrag {
  readonly #editor: TableEditor
  /** The release of a drag is a click, too, and must not select the column. */
  #clickGuard: ReturnType<typeof setTimeout> | undefined

  constructor(editor: TableEditor) {
    this.#editor = editor
  }

  start(press: PointerEvent, fieldId: string): void {
    const scrollArea = press.currentTarget.closest('[data-multi-table-scroll-area]')
    if (press.button !== 0 || !scrollArea) return
    // A guard left from the drag before would swallow the click of this press.
    this.dispose()
    const editor = this.#editor
    // Edges count from the window, as `clientX` does. Elements whose id has no field in the editor
    // are left out, so they can't become a target.
    const columns = [...scrollArea.querySelectorAll<HTMLElement>('[data-multi-table-column-id]')].flatMap(
      element => {
        const id = element.dataset.multiTableColumnId!
        const { left, right } = element.getBoundingClientRect()
        return editor.fieldOf({ fieldId: id, rowId: '' }) ? { id, left, right } : []
      },
    )
    let target: ColumnDropTarget | undefined
    editor.ownGesture(
      followPointer(press, {
        isDrag: ({ x, y }) => Math.max(x, y) >= GRID_DRAG_THRESHOLD_PX,
        onCancel: () => editor.set({ columnDrag: undefined }),
        onEnd: hasMoved => {
          if (!hasMoved) return
          if (target) moveColumn(editor, fieldId, target)
          editor.set({ columnDrag: undefined })
          // If no click comes, the guard ends by itself, and a later click counts again.
          this.#clickGuard = setTimeout(() => this.dispose(), COLUMN_DRAG_CLICK_GUARD_MS)
        },
        onMove: ({ clientX }) => {
          const found = columnAt(columns, clientX)
          // Over the dragged column itself there is no target, so a release there changes nothing.
          target = found?.fieldId === fieldId ? undefined : found
          editor.set({ columnDrag: { fieldId, target } })
        },
        onStart: () => {
          editor.clearCellSelection()
          editor.set({ menuFieldId: undefined })
        },
      }),
    )
  }

  readonly guardClick = (event: MouseEvent): void => {
    if (this.#clickGuard === undefined) return
    event.preventDefault()
    event.stopPropagation()
    this.dispose()
  }

  dispose(): void {
    clearTimeout(this.#clickGuard)
    this.#clickGuard = undefined
  }
}

/** In the order of the view that is shown. */
function moveColumn(editor: TableEditor, movedId: string, { fieldId, side }: ColumnDropTarget): void {
  const { activeViewId } = editor.state.get()
  editor.change(document =>
    reorderFields(document, activeViewOf(document.views, activeViewId).id, movedId, fieldId, side),
  )
}

/** The column under the pointer, else the one with the nearest edge. */
function columnAt(
  columns: readonly { id: string; left: number; right: number }[],
  x: number,
): ColumnDropTarget | undefined {
  // Inside a column counts as -1, which beats even a distance of 0 from a neighbour's edge. On
  // equal distances the earlier column stays.
  const distanceOf = ({ left, right }: { left: number; right: number }) =>
    x >= left && x <= right ? -1 : Math.min(Math.abs(x - left), Math.abs(x - right))
  const [first, ...others] = columns
  if (!first) return undefined
  const { id, left, right } = others.reduce(
    (nearest, column) => (distanceOf(column) < distanceOf(nearest) ? column : nearest),
    first,
  )
  // For a column from 100 to 300, an x of 199 gives left and 200 gives right.
  return { fieldId: id, side: x < (left + right) / 2 ? 'left' : 'right' }
}
