/*
 * Shows a list of labelled values as a menu and reports the chosen value. It is controlled: the
 * choice shown comes from `value`, so the owner must store what `onChange` reports.
 */
import { cn } from '../../controls/cn.ts'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../controls/select.tsx'
import type { StyleOption } from './style-options.ts'

/** One of a list of named values. */
export function OptionSelect<Value extends string>({
  className,
  disabled,
  label,
  onChange,
  options,
  value,
}: {
  className?: string
  disabled?: boolean
  /** The accessible name. */
  label: string
  onChange: (value: Value) => void
  options: readonly StyleOption<Value>[]
  value: Value
}) {
  // The select hands back a plain string. The cast holds because the items are built from
  // `options`, whose values are of type `Value`.
  return (
    <Select disabled={disabled} value={value} onValueChange={next => onChange(next as Value)}>
      <SelectTrigger aria-label={label} className={cn('w-full', className)} size="sm">
        <SelectValue />
      </SelectTrigger>
      <SelectContent>
        {options.map(option => (
          <SelectItem key={option.value} value={option.value}>
            {option.label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}
