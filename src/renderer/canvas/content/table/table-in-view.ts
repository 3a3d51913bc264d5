import type { Editor } from 'tldraw'
import { EMBEDDED_SHAPE_MIN_SCALE } from '../../../../shared/canvas/shape-scale.ts'
import { coveredEdges } from '../../covered-edges.ts'
import type { TableShape } from './shape-table.ts'

/** What the columns of a new table need. */
const MIN_WIDTH = 520
const MARGIN_PX = 24
/** Bars float over the canvas's upper and lower edge. */
const BARS_PX = 80

/** A new table is as wide as what is seen of the canvas. Where even its columns have no room, it is drawn smaller. */
export function fitNewTable(
  editor: Editor,
  { h, w }: Pick<TableShape['props'], 'h' | 'w'>,
): Pick<TableShape['props'], 'scaleX' | 'scaleY' | 'w'> {
  const view = editor.getViewportPageBounds()
  const zoom = editor.getZoomLevel()
  const { left, right } = coveredEdges(editor)
  const room = { h: view.h - (2 * BARS_PX) / zoom, w: view.w - (left + right + 2 * MARGIN_PX) / zoom }
  const width = Math.min(w, Math.max(MIN_WIDTH, Math.floor(room.w)))
  const scale = Math.max(EMBEDDED_SHAPE_MIN_SCALE, Math.min(1, room.w / width, room.h / h))
  return { scaleX: scale, scaleY: scale, w: width }
}
