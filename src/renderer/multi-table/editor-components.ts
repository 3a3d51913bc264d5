import type { ComponentType } from 'react'
import type { MultiTableFieldType } from '../../shared/multi-table/index.ts'
import type {
  CalendarViewProps,
  CellKind,
  ColumnHeaderProps,
  FieldTypeMenuContentProps,
  KanbanViewProps,
  MultiTableToolbarProps,
  ViewLayoutProps,
} from './editor-types.ts'
import { CHECKBOX_CELL, NUMBER_CELL, SEEN_CELL, TEXT_CELL } from './plain-cells.tsx'
import { PlainColumnHeader, PlainFieldTypes, PlainToolbar } from './plain-controls.tsx'

/** What the editor draws its pieces with, one line each. */

export const CELL_KINDS: Readonly<Record<MultiTableFieldType, CellKind>> = {
  boolean: CHECKBOX_CELL,
  date: SEEN_CELL,
  files: SEEN_CELL,
  link: SEEN_CELL,
  'multi-select': SEEN_CELL,
  number: NUMBER_CELL,
  person: TEXT_CELL,
  select: SEEN_CELL,
  superlink: SEEN_CELL,
  text: TEXT_CELL,
}

export const ColumnHeader: ComponentType<ColumnHeaderProps> = PlainColumnHeader

export const FieldTypeMenuContent: ComponentType<FieldTypeMenuContentProps> = PlainFieldTypes

export const MultiTableToolbar: ComponentType<MultiTableToolbarProps> = PlainToolbar

/** A layout that isn't here shows a placeholder. */
export const VIEW_LAYOUTS: {
  readonly calendar?: ComponentType<CalendarViewProps>
  readonly gallery?: ComponentType<ViewLayoutProps>
  readonly kanban?: ComponentType<KanbanViewProps>
  readonly list?: ComponentType<ViewLayoutProps>
} = {}
