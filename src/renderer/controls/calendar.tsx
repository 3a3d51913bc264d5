/*
 * Dresses react-day-picker's `DayPicker` in the application's look and replaces its chevrons, day
 * buttons and day labels. The picker works out dates and modifiers and hands them to each day
 * button, which turns them into data attributes that its own classes read. Entries that the caller
 * gives in `classNames`, `components` or `labels` are spread after the presets, so they replace
 * single entries and leave the rest standing.
 */
import { ChevronDownIcon, ChevronLeftIcon, ChevronRightIcon, ChevronUpIcon } from 'lucide-react'
import { type ComponentProps, useEffect, useRef } from 'react'
import { type DayButtonProps, DayPicker, type Modifiers } from 'react-day-picker'
import { buttonVariants } from './button.tsx'
import { cn } from './cn.ts'

/**
 * The keys double as the type of `orientation`, so a direction added here is accepted there too.
 */
const chevrons = { up: ChevronUpIcon, down: ChevronDownIcon, left: ChevronLeftIcon, right: ChevronRightIcon }

interface CalendarChevronProps {
  className?: string
  orientation?: keyof typeof chevrons
}

function CalendarChevron({ className, orientation = 'left' }: CalendarChevronProps) {
  const Icon = chevrons[orientation]
  return <Icon className={cn('size-4', className)} />
}

/** Begins with the number on the button, so that it can be called by what is written on it. */
function dayLabel(date: Date, modifiers: Modifiers): string {
  // The locale is fixed, so the label doesn't change with the system's language. 5 March 2025, if
  // it is today and not selected, reads "5 March 2025, Wednesday, today"; modifiers that don't
  // hold are filtered out.
  const weekday = date.toLocaleDateString('en', { weekday: 'long' })
  const month = date.toLocaleDateString('en', { month: 'long', year: 'numeric' })
  const marks = [modifiers.today && 'today', modifiers.selected && 'selected'].filter(Boolean)
  return [`${date.getDate()} ${month}`, weekday, ...marks].join(', ')
}

/** `mode` says how many days can be chosen: "single", "multiple" or "range". */
export function Calendar({
  className,
  classNames,
  components,
  labels,
  ...props
}: ComponentProps<typeof DayPicker>) {
  // The opacity given last replaces the 60% that `buttonVariants` sets for `aria-disabled`.
  const navigation = cn(buttonVariants({ size: 'icon-sm', variant: 'ghost' }), 'aria-disabled:opacity-40')
  return (
    <DayPicker
      data-slot="calendar"
      showOutsideDays
      className={cn('w-fit p-1 text-sm', className)}
      classNames={{
        months: 'relative flex flex-wrap gap-4',
        month: 'flex flex-col gap-2',
        nav: 'absolute inset-x-0 top-0 flex items-center justify-between',
        button_previous: navigation,
        button_next: navigation,
        month_caption: 'flex h-6 items-center justify-center',
        caption_label: 'inline-flex items-center gap-1 font-medium',
        dropdowns: 'flex items-center gap-2 font-medium',
        dropdown_root: 'relative flex items-center gap-1 rounded-md border px-1.5',
        dropdown: 'absolute inset-0 opacity-0',
        month_grid: 'border-collapse',
        weekday: 'h-7 w-8 font-normal text-muted-foreground text-xs',
        week_number: 'size-7 text-center text-muted-foreground text-xs',
        day: 'group h-7 w-8 p-0 text-center',
        hidden: 'invisible',
        ...classNames,
      }}
      components={{
        Chevron: CalendarChevron,
        DayButton: CalendarDayButton,
        ...components,
      }}
      labels={{ labelDayButton: dayLabel, ...labels }}
      {...props}
    />
  )
}

/** One day. Outside a calendar it is a plain button with the same look. */
export function CalendarDayButton({ className, day, modifiers, ...props }: Partial<DayButtonProps>) {
  // The picker only marks the day that should have the focus. The button that stands in for the
  // picker's own has to move the real focus there, or the arrow keys would change the mark and
  // leave the focus behind.
  const ref = useRef<HTMLButtonElement>(null)
  const focused = modifiers?.focused ?? false
  useEffect(() => {
    if (focused) ref.current?.focus()
  }, [focused])
  // In a range from the 3rd to the 6th, the 3rd and 6th become "end" and keep `data-selected`. The
  // 4th and 5th become "middle" and give it up, so they show the accent colour of the band and not
  // the primary colour.
  const range = modifiers?.range_middle
    ? 'middle'
    : modifiers?.range_start || modifiers?.range_end
      ? 'end'
      : undefined
  // `day` and `modifiers` are taken out of the props because they are objects for the picker, not
  // attributes for the DOM. Without them the data attributes are undefined, and React leaves those
  // out.
  return (
    <button
      ref={ref}
      type="button"
      data-slot="calendar-day-button"
      data-day={day?.isoDate}
      data-selected={modifiers?.selected && range !== 'middle' ? true : undefined}
      data-range={range}
      className={cn(
        'focus-ring flex h-7 w-8 select-none items-center justify-center rounded-md tabular-nums hover:bg-accent hover:text-accent-foreground',
        'data-[range=middle]:rounded-none data-[range=middle]:bg-accent data-[range=middle]:text-accent-foreground',
        'data-[selected=true]:bg-primary data-[selected=true]:text-primary-foreground disabled:pointer-events-none disabled:opacity-40',
        modifiers?.today && !modifiers.selected && 'font-semibold underline underline-offset-4',
        modifiers?.outside && !modifiers.selected && 'text-muted-foreground',
        className,
      )}
      {...props}
    />
  )
}
