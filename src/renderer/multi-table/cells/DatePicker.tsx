/*
 * Draws a small date panel with a page for days, one for months and one for years. The shown month
 * and the selected day belong to the caller, who gets each change through `onMonthChange` and
 * `onSelect`; only the page and the shown decade are kept here. Choosing goes from coarse to fine:
 * a year leads to the months, a month to the days, and a day is handed to the caller.
 */
import { ChevronLeftIcon, ChevronRightIcon, ChevronsLeftIcon, ChevronsRightIcon } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { DayButtonProps } from 'react-day-picker'
import { Button } from '../../controls/button.tsx'
import { Calendar, CalendarDayButton } from '../../controls/calendar.tsx'
import { cn } from '../../controls/cn.ts'
import { DAY_PICKER_FORMATTERS, DAY_PICKER_LABELS, monthName } from './date-formats.ts'

/**
 * The double arrows stop at these years on the day and month pages. On the year page they turn
 * decades and don't look at them.
 */
const FIRST_YEAR = 1900
const LAST_YEAR = 2100

export interface DatePickerProps {
  ariaLabel: string
  /** Only its year and month count. */
  month: Date
  selected: Date | undefined
  /** Gets the first day of the month. */
  onMonthChange: (month: Date) => void
  /**
   * Gets `undefined` when the selected day is pressed again, since the calendar's single mode
   * takes the selection back.
   */
  onSelect: (day: Date | undefined) => void
}

type Page = 'day' | 'month' | 'year'

/**
 * 2024 gives 2024 - 4 = 2020.
 */
const decadeOf = (year: number) => year - (year % 10)

/** Days of a month, months of a year or years of a decade. It leaves the keyboard where it is. */
export function DatePicker({ ariaLabel, month, onMonthChange, onSelect, selected }: DatePickerProps) {
  const [page, setPage] = useState<Page>('day')
  // Only the start value. Turning months or years doesn't move it, so it is set anew when the year
  // page opens.
  const [decade, setDecade] = useState(decadeOf(month.getFullYear()))
  const year = month.getFullYear()

  // Months out of range roll over: one back from January 2024 is `new Date(2023 + 1, -1, 1)`,
  // which is December 2023. The fixed first day keeps a 31st from spilling into the month after a
  // shorter one.
  const show = (shownYear: number, shownMonth: number) => onMonthChange(new Date(shownYear, shownMonth, 1))
  // On the year page this moves only the decade shown, by ten years, and the caller hears nothing
  // until a year is chosen.
  const turnYear = (step: 1 | -1) => {
    if (page === 'year') setDecade(decade + 10 * step)
    else show(year + step, month.getMonth())
  }

  // Preventing the default of the mouse press keeps the focus from moving, while the click still
  // reaches the buttons.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the keyboard in the cell's input
    <div className="w-64 p-2" onMouseDown={event => event.preventDefault()}>
      <div className="flex items-center">
        <TurnButton
          isDisabled={page !== 'year' && year <= FIRST_YEAR}
          label="Previous year"
          onClick={() => turnYear(-1)}
        >
          <ChevronsLeftIcon />
        </TurnButton>
        {page === 'day' && (
          <TurnButton label="Previous month" onClick={() => show(year, month.getMonth() - 1)}>
            <ChevronLeftIcon />
          </TurnButton>
        )}
        <div className="flex flex-1 items-center justify-center">
          {page === 'year' && (
            <span className="font-medium">
              {decade}–{decade + 9}
            </span>
          )}
          {page === 'day' && (
            <Button size="sm" variant="ghost" className="px-1.5 text-sm" onClick={() => setPage('month')}>
              {monthName(month.getMonth(), 'long')}
            </Button>
          )}
          {page !== 'year' && (
            <Button
              size="sm"
              variant="ghost"
              className="px-1.5 text-sm"
              onClick={() => {
                // The month may have left the remembered decade in the meantime, for example from
                // 2019 to 2020.
                setDecade(decadeOf(year))
                setPage('year')
              }}
            >
              {year}
            </Button>
          )}
        </div>
        {page === 'day' && (
          <TurnButton label="Next month" onClick={() => show(year, month.getMonth() + 1)}>
            <ChevronRightIcon />
          </TurnButton>
        )}
        <TurnButton
          isDisabled={page !== 'year' && year >= LAST_YEAR}
          label="Next year"
          onClick={() => turnYear(1)}
        >
          <ChevronsRightIcon />
        </TurnButton>
      </div>
      {page === 'day' && (
        <Calendar
          aria-label={ariaLabel}
          className="mx-auto [--primary-foreground:white] [--primary:var(--multi-table-accent)]"
          classNames={{ month_caption: 'sr-only' }}
          components={{ DayButton }}
          formatters={DAY_PICKER_FORMATTERS}
          hideNavigation
          labels={DAY_PICKER_LABELS}
          mode="single"
          month={month}
          selected={selected}
          onMonthChange={onMonthChange}
          onSelect={onSelect}
        />
      )}
      {page === 'month' && (
        <div className="grid grid-cols-3 gap-1 py-2">
          {Array.from({ length: 12 }, (_, index) => (
            <Choice
              key={monthName(index, 'short')}
              isCurrent={index === month.getMonth()}
              onClick={() => {
                // `index` counts from 0, as `Date` counts its months.
                show(year, index)
                setPage('day')
              }}
            >
              {monthName(index, 'short')}
            </Choice>
          ))}
        </div>
      )}
      {page === 'year' && (
        <div className="grid grid-cols-3 gap-1 py-2">
          {Array.from({ length: 12 }, (_, index) => decade - 1 + index).map((shown, index) => (
            <Choice
              key={shown}
              isCurrent={shown === year}
              isMuted={index === 0 || index === 11}
              onClick={() => {
                // Twelve years are offered: for the decade 2020 those from 2019 to 2030. The first
                // and the last lie outside it and are muted, but can be chosen like the others.
                show(shown, month.getMonth())
                setPage('month')
              }}
            >
              {shown}
            </Choice>
          ))}
        </div>
      )}
      <div className="flex justify-end border-t pt-1.5">
        <Button
          size="sm"
          variant="ghost"
          onClick={() => {
            // Works from any page: the month, the page and the selection all go to today. The date
            // handed on also carries the current time of day.
            const today = new Date()
            show(today.getFullYear(), today.getMonth())
            setPage('day')
            onSelect(today)
          }}
        >
          Today
        </Button>
      </div>
    </div>
  )
}

/** The kit gives the keyboard to a day that is pressed; here it stays in the cell. */
function DayButton({ modifiers, ...props }: DayButtonProps) {
  // `modifiers` is taken out of `props`, so the spread that follows can't undo the changed ones.
  return <CalendarDayButton modifiers={{ ...modifiers, focused: false }} {...props} />
}

interface TurnButtonProps {
  children: ReactNode
  isDisabled?: boolean
  label: string
  onClick: () => void
}

function TurnButton({ children, isDisabled, label, onClick }: TurnButtonProps) {
  return (
    <Button aria-label={label} disabled={isDisabled} size="icon-sm" variant="ghost" onClick={onClick}>
      {children}
    </Button>
  )
}

interface ChoiceProps {
  children: ReactNode
  isCurrent: boolean
  isMuted?: boolean
  onClick: () => void
}

function Choice({ children, isCurrent, isMuted, onClick }: ChoiceProps) {
  // `|| undefined` leaves the attribute out for the other choices instead of writing `false`.
  return (
    <Button
      aria-current={isCurrent || undefined}
      className={cn('h-9', isMuted && 'text-muted-foreground', isCurrent && 'bg-accent')}
      variant="ghost"
      onClick={onClick}
    >
      {children}
    </Button>
  )
}
