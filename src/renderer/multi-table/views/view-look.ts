import {
  ActivityIcon,
  CalendarDaysIcon,
  ChartColumnIcon,
  ClipboardListIcon,
  GanttChartIcon,
  ImagesIcon,
  ListIcon,
  type LucideIcon,
  MapIcon,
  SquareKanbanIcon,
  Table2Icon,
} from 'lucide-react'
import type { MultiTableViewType } from '../../../shared/multi-table/index.ts'

export const VIEW_TYPE_ICONS: Readonly<Record<MultiTableViewType, LucideIcon>> = {
  activity: ActivityIcon,
  calendar: CalendarDaysIcon,
  chart: ChartColumnIcon,
  form: ClipboardListIcon,
  gallery: ImagesIcon,
  kanban: SquareKanbanIcon,
  list: ListIcon,
  map: MapIcon,
  table: Table2Icon,
  timeline: GanttChartIcon,
}

/** The others come from agents or with a file. */
export const ADDABLE_VIEW_TYPES: readonly MultiTableViewType[] = ['table', 'kanban']
