/*
 * Gathers the components that the editor draws with: it passes on the header, the type menu and
 * the toolbar, and maps field types to cell kinds and views to layouts. The cell map is a complete
 * record, so a new field type fails to compile until it has a kind. Types may share one, as link
 * and superlink do.
 */
import type { ComponentType } from 'react'
import type { MultiTableFieldType } from '../../shared/multi-table/index.ts'
import { FILES_CELL, LINK_CELL } from './cells/attachment-cells.tsx'
import { DATE_CELL } from './cells/date-cell.tsx'
import { MULTI_SELECT_CELL, SELECT_CELL } from './cells/option-cells.tsx'
import { MARKDOWN_TEXT_CELL } from './cells/text-cell.tsx'
import type { CalendarViewProps, CellKind, KanbanViewProps, ViewLayoutProps } from './editor-types.ts'
import { CHECKBOX_CELL, NUMBER_CELL, TEXT_CELL } from './plain-cells.tsx'
import { CalendarView } from './views/CalendarView.tsx'
import { GalleryView } from './views/GalleryView.tsx'
import { KanbanView } from './views/KanbanView.tsx'
import { ListView } from './views/ListView.tsx'

export { ColumnHeader } from './columns/ColumnHeader.tsx'
export { FieldTypeMenuContent } from './columns/FieldTypeMenu.tsx'
export { MultiTableToolbar } from './toolbar/MultiTableToolbar.tsx'

/** What the editor draws its pieces with, one line each. */

export const CELL_KINDS: Readonly<Record<MultiTableFieldType, CellKind>> = {
  boolean: CHECKBOX_CELL,
  date: DATE_CELL,
  files: FILES_CELL,
  link: LINK_CELL,
  'multi-select': MULTI_SELECT_CELL,
  number: NUMBER_CELL,
  person: TEXT_CELL,
  select: SELECT_CELL,
  superlink: LINK_CELL,
  text: MARKDOWN_TEXT_CELL,
}

/**
 * A kind either sets isInline to true or leaves it out, so the fallback turns a missing flag into
 * false.
 */
export function isInlineEditableType(type: MultiTableFieldType): boolean {
  return CELL_KINDS[type].isInline ?? false
}

/** A layout that isn't here shows a placeholder. */
export const VIEW_LAYOUTS: {
  /**
   * Typed key by key because the calendar and the kanban need more props than the other layouts.
   */
  readonly calendar: ComponentType<CalendarViewProps>
  readonly gallery: ComponentType<ViewLayoutProps>
  readonly kanban: ComponentType<KanbanViewProps>
  readonly list: ComponentType<ViewLayoutProps>
} = { calendar: CalendarView, gallery: GalleryView, kanban: KanbanView, list: ListView }
