/*
 * Draws a month as a grid of days, with the records placed by the date field that
 * `calendarDateField` picks. The month on display is local state and is always the first day of a
 * month. The key of a day ties everything together: it finds the records of that day, marks today,
 * and becomes the date of a record that is added there. Without a date field the view offers to
 * add one instead.
 */
import { ChevronLeftIcon, ChevronRightIcon, PlusIcon } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import { formatMonth } from '../cells/date-formats.ts'
import { formatIsoDate } from '../cells/date-values.ts'
import type { CalendarViewProps } from '../editor-types.ts'
import { CALENDAR_WEEKDAY_LABELS, calendarDateField, calendarMonthDays, rowsByDay } from './calendar-days.ts'
import { recordTitle, titleFieldOf } from './record-summary.ts'

/**
 * A day with 6 records shows 4 of them and then "2 more", with the titles of those two in its
 * tooltip.
 */
const SHOWN_RECORDS = 4

/**
 * Going to day 1 keeps a step from skipping a short month: 31 January plus a month would be 31
 * February, which `Date` turns into a day in March. A month out of range moves into the next or
 * previous year, so December 2024 plus 1 gives 1 January 2025. A step of 0 cuts a date down to the
 * start of its month.
 */
const monthFromNow = (date: Date, step: number) => new Date(date.getFullYear(), date.getMonth() + step, 1)

export function CalendarView(props: CalendarViewProps) {
  const { fields, onAddField, onAddRow, rows, view } = props
  const [month, setMonth] = useState(() => monthFromNow(new Date(), 0))
  const dateField = calendarDateField(fields, view)
  // Grouped once for all days, and again only when the rows or the date field change, so going to
  // another month doesn't repeat it.
  const records = useMemo(() => dateField && rowsByDay(rows, dateField), [dateField, rows])
  const days = useMemo(() => calendarMonthDays(month), [month])
  // This has to come after the hooks: React needs the same ones in every render, also when a date
  // field appears later and this branch is no longer taken.
  if (!dateField) {
    return (
      <div className="flex h-full flex-col items-center justify-center gap-1 p-8 text-center">
        <h2 className="font-medium">No date field</h2>
        <p className="text-muted-foreground">Add a date field to display records on the calendar.</p>
        <Button className="mt-2" variant="outline" onClick={() => onAddField('date')}>
          Add date field
        </Button>
      </div>
    )
  }
  const titleField = titleFieldOf(fields, view.titleFieldId)
  // Worked out in each render and compared with the day keys as text, so the mark moves on after
  // midnight with the next render.
  const today = formatIsoDate(new Date())
  return (
    <div className="flex h-full min-h-0 flex-col gap-2">
      <div className="flex items-center gap-1">
        <h2 className="mr-auto font-medium text-base">{formatMonth(month)}</h2>
        <Button
          aria-label="Previous month"
          size="icon"
          variant="ghost"
          onClick={() => setMonth(monthFromNow(month, -1))}
        >
          <ChevronLeftIcon />
        </Button>
        <Button variant="ghost" onClick={() => setMonth(monthFromNow(new Date(), 0))}>
          Today
        </Button>
        <Button
          aria-label="Next month"
          size="icon"
          variant="ghost"
          onClick={() => setMonth(monthFromNow(month, 1))}
        >
          <ChevronRightIcon />
        </Button>
      </div>
      <div className="flex min-h-0 flex-1 flex-col overflow-y-auto rounded-lg border">
        <div className="sticky top-0 z-10 grid grid-cols-7 border-b bg-background text-muted-foreground text-xs">
          {CALENDAR_WEEKDAY_LABELS.map(label => (
            <div key={label} className="px-2 py-1.5">
              {label}
            </div>
          ))}
        </div>
        <div className="grid flex-1 auto-rows-fr grid-cols-7 gap-px bg-border">
          {days.map(({ date, key }) => {
            // A day without an entry gets an empty list. Days of the neighbouring months are
            // looked up too, and differ only in their colors.
            const dayRecords = records?.get(key) ?? []
            return (
              <section
                key={key}
                aria-label={key}
                className={cn(
                  'group/day flex min-h-28 min-w-0 flex-col gap-0.5 bg-background p-1',
                  date.getMonth() !== month.getMonth() && 'bg-sidebar text-muted-foreground',
                )}
              >
                <div className="flex h-6 items-center justify-between">
                  <span
                    className={cn(
                      'flex h-5 min-w-5 items-center justify-center rounded-full px-1 text-xs tabular-nums',
                      key === today && 'bg-primary text-primary-foreground',
                    )}
                  >
                    {date.getDate()}
                  </span>
                  <Button
                    aria-label={`Add record on ${key}`}
                    className="opacity-0 focus-visible:opacity-100 group-hover/day:opacity-100"
                    size="icon-xs"
                    title={`Add record on ${key}`}
                    variant="ghost"
                    onClick={() => onAddRow({ [dateField.id]: key })}
                  >
                    <PlusIcon />
                  </Button>
                </div>
                {dayRecords.slice(0, SHOWN_RECORDS).map(row => {
                  const title = recordTitle(row, titleField)
                  return (
                    <div
                      key={row.id}
                      className="truncate rounded-sm bg-muted px-1.5 text-foreground text-xs leading-5"
                      title={title}
                    >
                      {title}
                    </div>
                  )
                })}
                {dayRecords.length > SHOWN_RECORDS && (
                  <p
                    className="px-1.5 text-muted-foreground text-xs"
                    title={dayRecords
                      .slice(SHOWN_RECORDS)
                      .map(row => recordTitle(row, titleField))
                      .join('\n')}
                  >
                    {dayRecords.length - SHOWN_RECORDS} more
                  </p>
                )}
              </section>
            )
          })}
        </div>
      </div>
    </div>
  )
}
