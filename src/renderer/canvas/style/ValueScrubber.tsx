import { type KeyboardEvent, type PointerEvent, type ReactNode, useRef, useState } from 'react'
import { cn } from '../../controls/cn.ts'
import { clampOptional, formatDecimal3, parseNumericInput, scrubStepForModifiers } from './numeric-input.ts'
import { useDrag } from './use-drag.ts'

export interface ValueScrubberProps {
  className?: string
  disabled?: boolean
  /** Units for each pixel that the pointer moves, and for each press of an arrow key. */
  dragStep?: number
  formatValue?: (value: number) => string
  /** The accessible name of the field. */
  label: string
  maximum?: number
  minimum?: number
  onCommit: (value: number) => void
  onDragStart?: () => void
  /** What stands before the field. The value changes when it is dragged to the side. */
  prefix?: ReactNode
  prefixAsButton?: boolean
  /** The field itself can be dragged, too. */
  scrubInput?: boolean
  suffix?: string
  value: number
}

/** Whoever presses into a field wants to type; his hand may tremble. */
const FIELD_TOLERANCE = 2

/** A number to type, or to drag up and down by its name. */
export function ValueScrubber({
  className,
  disabled = false,
  dragStep = 1,
  formatValue = formatDecimal3,
  label,
  maximum,
  minimum,
  onCommit,
  onDragStart,
  prefix,
  prefixAsButton = false,
  scrubInput = false,
  suffix,
  value,
}: ValueScrubberProps) {
  const shown = formatValue(value)
  const [typed, setTyped] = useState({ of: shown, text: shown })
  const text = typed.of === shown ? typed.text : shown
  const hasMoved = useRef(false)
  const type = (next: string) => setTyped({ of: shown, text: next })

  const commit = (field: HTMLInputElement) => {
    if (field.value === shown) return
    const number = parseNumericInput(field.value, minimum)
    type(shown)
    if (number !== null) onCommit(clampOptional(number, minimum, maximum))
  }
  const step = (from: number, units: number, keys: { altKey: boolean; shiftKey: boolean }) =>
    onCommit(clampOptional(from + units * dragStep * scrubStepForModifiers(keys), minimum, maximum))

  const start = () => {
    if (disabled) return undefined
    hasMoved.current = false
    onDragStart?.()
    return value
  }
  const move = (event: PointerEvent, from: number, dx: number) => {
    event.preventDefault()
    hasMoved.current = true
    step(from, dx, event)
  }
  const handleDrag = useDrag<number>({
    onMove: (event, drag) => move(event, drag.start, drag.dx),
    onStart: event => {
      event.preventDefault()
      event.stopPropagation()
      return start()
    },
  })
  const fieldDrag = useDrag<number>({
    onMove: (event, drag) => {
      if (hasMoved.current || Math.abs(drag.dx) > FIELD_TOLERANCE) move(event, drag.start, drag.dx)
    },
    onStart: start,
  })

  const pressOnHandle = (event: KeyboardEvent) => {
    const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    if (!direction || disabled) return
    event.preventDefault()
    step(value, direction, event)
  }
  const pressInField = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key === 'Escape') {
      // The field is left without what was typed.
      event.currentTarget.value = shown
      type(shown)
    }
    if (event.key !== 'Enter') return
    event.preventDefault()
    commit(event.currentTarget)
  }

  const handle = {
    ...handleDrag,
    'aria-label': `Adjust ${label}`,
    children: prefix,
    className: 'canvas-scrubber__handle focus-ring',
    onClick: (event: { preventDefault: () => void }) => {
      // The click that follows a drag would put the cursor into the field.
      if (hasMoved.current) event.preventDefault()
    },
    onKeyDown: pressOnHandle,
    title: 'Drag left or right to adjust the value',
  }
  return (
    <label className={cn('canvas-scrubber', className)} data-disabled={disabled || undefined}>
      {prefix !== undefined &&
        (prefixAsButton ? (
          <button disabled={disabled} type="button" {...handle} />
        ) : (
          <span
            role="slider"
            aria-disabled={disabled || undefined}
            aria-valuemax={maximum}
            aria-valuemin={minimum}
            aria-valuenow={value}
            tabIndex={disabled ? -1 : 0}
            {...handle}
          />
        ))}
      <input
        aria-label={label}
        autoComplete="off"
        disabled={disabled}
        inputMode="decimal"
        value={text}
        onBlur={event => commit(event.currentTarget)}
        onChange={event => type(event.target.value)}
        onKeyDown={pressInField}
        {...(scrubInput && fieldDrag)}
      />
      {suffix && <span className="canvas-scrubber__suffix">{suffix}</span>}
    </label>
  )
}
