import {
  cellOf,
  type MultiTableField,
  type MultiTableRow,
  type MultiTableView,
} from '../../../shared/multi-table/index.ts'
import { formatIsoDate } from '../cells/date-values.ts'

export const CALENDAR_WEEKDAY_LABELS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']
const DAYS = 42
const DAY_KEY = /^\d{4}-\d{2}-\d{2}$/

export function calendarDateField(
  fields: readonly MultiTableField[],
  { calendarDateFieldId }: MultiTableView,
): MultiTableField | undefined {
  return fields.find(({ id }) => id === calendarDateFieldId) ?? fields.find(({ type }) => type === 'date')
}

export interface CalendarDay {
  date: Date
  key: string
}

/** Six weeks from the Sunday on which, or after which, the month begins. */
export function calendarMonthDays(month: Date): CalendarDay[] {
  const year = month.getFullYear()
  const first = 1 - new Date(year, month.getMonth(), 1).getDay()
  return Array.from({ length: DAYS }, (_, index) => {
    const date = new Date(year, month.getMonth(), first + index)
    return { date, key: formatIsoDate(date) }
  })
}

/** A cell with a time counts for its day, a created time for its day in UTC. */
export function rowsByDay(
  rows: readonly MultiTableRow[],
  field: MultiTableField,
): Map<string, MultiTableRow[]> {
  const days = new Map<string, MultiTableRow[]>()
  for (const row of rows) {
    const cell = cellOf(row, field.id)
    const key = typeof cell === 'string' ? cell.slice(0, 10) : ''
    if (!DAY_KEY.test(key)) continue
    const others = days.get(key)
    if (others) others.push(row)
    else days.set(key, [row])
  }
  return days
}
