import type { MultiTableField } from '../../shared/multi-table/index.ts'

const MIN_COLUMN_WIDTH = 48
const MAX_COLUMN_WIDTH = 10_000
export const DEFAULT_COLUMN_WIDTH = 180
export const SELECT_COLUMN_WIDTH = 44
export const ACTIONS_COLUMN_WIDTH = 80

/** The widths as they were last set in this editor. They stay until it is opened again. */
export type ColumnSizing = Readonly<Record<string, number>>

export function clampColumnWidth(value: number | undefined): number {
  if (value === undefined || !Number.isFinite(value)) return DEFAULT_COLUMN_WIDTH
  return Math.min(MAX_COLUMN_WIDTH, Math.max(MIN_COLUMN_WIDTH, Math.round(value)))
}

export function columnWidthFor(field: MultiTableField, sizing: ColumnSizing): number {
  return clampColumnWidth(sizing[field.id] ?? field.width)
}

/** The stored widths of fields that have none yet here. The same record when nothing differs. */
export function columnWidthMap(fields: readonly MultiTableField[], previous: ColumnSizing): ColumnSizing {
  const next: Record<string, number> = {}
  for (const { id, width } of fields) {
    const known = previous[id] ?? width
    if (known !== undefined) next[id] = clampColumnWidth(known)
  }
  const ids = Object.keys(next)
  const isSame = ids.length === Object.keys(previous).length && ids.every(id => next[id] === previous[id])
  return isSame ? previous : next
}

export interface GridWidths {
  /** Of all columns, without the room that is left beside them. */
  content: number
  /** Of the drawn table. It fills what is available. */
  layout: number
  /** The last column takes the room that is left. */
  actions: number
  /** How much of it can be seen. Unknown until the editor was shown. */
  available: number | undefined
  fields: readonly number[]
}

export function gridWidths(
  fields: readonly MultiTableField[],
  sizing: ColumnSizing,
  available: number | undefined,
): GridWidths {
  const widths = fields.map(field => columnWidthFor(field, sizing))
  const content = widths.reduce((sum, width) => sum + width, SELECT_COLUMN_WIDTH + ACTIONS_COLUMN_WIDTH)
  const layout = Math.max(content, available ?? 0)
  return { actions: layout - content + ACTIONS_COLUMN_WIDTH, available, content, fields: widths, layout }
}
