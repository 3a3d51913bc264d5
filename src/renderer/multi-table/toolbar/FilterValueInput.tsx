/*
 * Picks the control for the value of a filter condition and reports what is entered as a string. A
 * field with options gets a select, one of the date kind a calendar in a popover, and the others a
 * plain input of the kind the field asks for. The value stays with the caller; only the popover's
 * open state is kept here.
 */
import { useState } from 'react'
import {
  filterValueInputKind,
  getSelectOptions,
  localDayStart,
  type MultiTableField,
} from '../../../shared/multi-table/index.ts'
import { Button } from '../../controls/button.tsx'
import { Calendar } from '../../controls/calendar.tsx'
import { cn } from '../../controls/cn.ts'
import { Input } from '../../controls/input.tsx'
import { Popover, PopoverContent, PopoverTrigger } from '../../controls/popover.tsx'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../controls/select.tsx'
import { DAY_PICKER_FORMATTERS, DAY_PICKER_LABELS } from '../cells/date-formats.ts'
import { formatIsoDate } from '../cells/date-values.ts'
import { takeKeyboard } from '../take-keyboard.ts'

export interface FilterValueInputProps {
  ariaLabel: string
  field: MultiTableField | undefined
  takesKeyboard: boolean
  /**
   * Text for numbers and days too; empty while nothing is chosen.
   */
  value: string
  onChange: (value: string) => void
}

/** What a condition compares with: an option, a day, a number or a text. */
export function FilterValueInput(props: FilterValueInputProps) {
  const { ariaLabel, field, onChange, value } = props
  // The function is the same one on each render, so React calls it when the element appears and
  // not again on every key. An inline arrow would take the keyboard back with each render.
  const ref = props.takesKeyboard ? takeKeyboard : undefined
  const options = getSelectOptions(field)
  // Options come first. A field whose list is empty falls through to the input by kind.
  if (options.length > 0) {
    return (
      <Select value={value} onValueChange={onChange}>
        <SelectTrigger ref={ref} aria-label={ariaLabel} className="w-full">
          <SelectValue placeholder="Select filter value" />
        </SelectTrigger>
        <SelectContent>
          {options.map(option => (
            <SelectItem key={option} value={option}>
              {option}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    )
  }
  // For numbers the step is set to any, since the browser's default step of 1 treats 1.5 as
  // invalid.
  const kind = filterValueInputKind(field)
  if (kind === 'date') return <FilterDayInput {...props} />
  return (
    <Input
      ref={ref}
      aria-label={ariaLabel}
      placeholder="Enter filter value"
      step={kind === 'number' ? 'any' : undefined}
      type={kind}
      value={value}
      onChange={event => onChange(event.target.value)}
    />
  )
}

function FilterDayInput({ ariaLabel, onChange, takesKeyboard, value }: FilterValueInputProps) {
  const [isOpen, setIsOpen] = useState(false)
  // Date reads a bare ISO day as midnight UTC, which is still the day before in zones behind it,
  // so the text isn't given to Date directly.
  const start = localDayStart(value)
  const selected = start === undefined ? undefined : new Date(start)
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>
        <Button
          ref={takesKeyboard ? takeKeyboard : undefined}
          aria-label={ariaLabel}
          className={cn('w-full justify-start px-2 font-normal', value === '' && 'text-muted-foreground')}
          variant="outline"
        >
          {value || 'Select date'}
        </Button>
      </PopoverTrigger>
      <PopoverContent align="start" aria-label={ariaLabel} className="w-auto p-2">
        <Calendar
          aria-label={ariaLabel}
          autoFocus
          defaultMonth={selected}
          formatters={DAY_PICKER_FORMATTERS}
          labels={DAY_PICKER_LABELS}
          mode="single"
          selected={selected}
          onSelect={day => {
            // Clicking the selected day again yields no day. The value then stays as it was, and
            // the popover just closes.
            if (day) onChange(formatIsoDate(day))
            setIsOpen(false)
          }}
        />
      </PopoverContent>
    </Popover>
  )
}
