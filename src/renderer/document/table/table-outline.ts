/*
 * Works out, from the selection alone, which cells get which sides of a frame. The two ends of the
 * selection give a rectangle in the table's grid; walking along its border collects the sides by
 * cell, and each cell found becomes one node decoration whose data-sides attribute names them.
 * Cells inside the rectangle get none.
 */
import type { EditorState } from 'prosemirror-state'
import { CellSelection, cellAround, TableMap } from 'prosemirror-tables'
import { Decoration, DecorationSet } from 'prosemirror-view'

/** What frames the cells that are selected, or the one with the cursor. */
export const TABLE_OUTLINE = 'document-table-selection-outline'

/** One frame around all of them: each cell at the edge draws its own side of it. */
export function outlineCells({ doc, selection }: EditorState): DecorationSet | null {
  const isCells = selection instanceof CellSelection
  const $first = isCells ? selection.$anchorCell : cellAround(selection.$from)
  if (!$first) return null
  const $last = isCells ? selection.$headCell : cellAround(selection.$to)
  // Words selected from one cell to another, or out of the table, have no frame.
  if (!isCells && $last?.pos !== $first.pos) return null
  const table = $first.node(-1)
  // The grid counts positions from the start of the table's content, so this is taken off for a
  // lookup and added again for the decorations.
  const start = $first.start(-1)
  const grid = TableMap.get(table)
  const { bottom, left, right, top } = grid.rectBetween($first.pos - start, $last!.pos - start)
  const sides = new Map<number, Set<string>>()
  const add = (row: number, column: number, side: string) => {
    // The grid is one flat list: with three columns, row 1 and column 2 are at place 5. A merged
    // cell stands at several places with the same position, so its sides come together in one set.
    const position = grid.map[row * grid.width + column]!
    sides.set(position, (sides.get(position) ?? new Set()).add(side))
  }
  for (let column = left; column < right; column++) {
    add(top, column, 'top')
    // The rectangle's bottom and right lie one past its last row and column.
    add(bottom - 1, column, 'bottom')
  }
  for (let row = top; row < bottom; row++) {
    add(row, left, 'left')
    add(row, right - 1, 'right')
  }
  const cells = [...sides].map(([position, names]) => {
    const from = start + position
    return Decoration.node(from, from + table.nodeAt(position)!.nodeSize, {
      class: isCells ? TABLE_OUTLINE : `${TABLE_OUTLINE} document-table-cursor`,
      'data-sides': [...names].join(' '),
    })
  })
  return DecorationSet.create(doc, cells)
}
