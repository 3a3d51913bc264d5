/*
 * A button that shows the chosen day or a placeholder and opens a calendar in a popover. The date
 * comes either from the caller or from the control's own state, and each choice goes to both.
 */
import { CalendarIcon } from 'lucide-react'
import { useState } from 'react'
import { Button } from './button.tsx'
import { Calendar } from './calendar.tsx'
import { cn } from './cn.ts'
import { Popover, PopoverContent, PopoverTrigger } from './popover.tsx'

/**
 * English ordinal rules give 1, 21 and 31 "one", 2 and 22 "two", 3 and 23 "few". The rest, 11 to
 * 13 among them, are "other", which has no entry below and falls back to "th".
 */
const ordinals = new Intl.PluralRules('en', { type: 'ordinal' })
const suffixes: Partial<Record<Intl.LDMLPluralRule, string>> = { one: 'st', two: 'nd', few: 'rd' }

/** For example "June 3rd, 2026". */
export function formatLongDate(date: Date): string {
  const day = date.getDate()
  const month = date.toLocaleDateString('en', { month: 'long' })
  return `${month} ${day}${suffixes[ordinals.select(day)] ?? 'th'}, ${date.getFullYear()}`
}

export interface DatePickerProps {
  className?: string
  disabled?: boolean
  placeholder?: string
  /** Leave it out to let the control keep the date itself. */
  value?: Date | null
  onValueChange?: (date: Date | undefined) => void
}

export function DatePicker({
  className,
  disabled,
  onValueChange,
  placeholder = 'Pick a date',
  value,
}: DatePickerProps) {
  const [own, setOwn] = useState<Date>()
  // Only undefined means the control keeps the date itself. Null means the caller holds it and
  // nothing is chosen, so the placeholder shows.
  const date = value === undefined ? own : (value ?? undefined)
  return (
    <Popover>
      <PopoverTrigger asChild>
        <Button
          variant="outline"
          disabled={disabled}
          className={cn('w-[280px] justify-start font-normal', !date && 'text-muted-foreground', className)}
        >
          <CalendarIcon />
          {date ? formatLongDate(date) : placeholder}
        </Button>
      </PopoverTrigger>
      <PopoverContent align="start" className="w-auto p-2">
        <Calendar
          mode="single"
          autoFocus
          defaultMonth={date}
          selected={date}
          onSelect={chosen => {
            // Recorded even when the caller holds the date, though it is not shown then.
            setOwn(chosen)
            onValueChange?.(chosen)
          }}
        />
      </PopoverContent>
    </Popover>
  )
}
