import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import { cn } from '../../controls/cn.ts'
import type { CellDisplayProps, CellEditorProps, CellKind } from '../editor-types.ts'
import { CellPopover } from './CellPopover.tsx'
import { cellTextClass } from './cell-look.ts'
import { DatePicker } from './DatePicker.tsx'
import { DEFAULT_DATE_FORMAT } from './date-formats.ts'
import {
  dateModeOf,
  formatDateCell,
  formatDateValue,
  formatIsoDate,
  parseLocalDate,
  readDateText,
  toDateTimeValue,
  toDateValue,
  toTimeValue,
} from './date-values.ts'

export const DATE_CELL: CellKind = { display: DateCellDisplay, editor: DateTimeCellEditor, isInline: true }

const NO_TIME = '00:00'

function DateCellDisplay({ field, value }: CellDisplayProps) {
  const text = typeof value === 'string' ? formatDateCell(field, value) : ''
  return (
    <div className={cn(cellTextClass, 'truncate')} data-multi-table-cell-display="">
      {text || '\u00a0'}
    </div>
  )
}

/** What is typed is part of the value with every key, because the edit may end without asking. */
function DateTimeCellEditor(props: CellEditorProps) {
  const { field, onChange, onRequestCancel, onRequestCommit, typeAhead } = props
  const value = typeof props.value === 'string' ? props.value : ''
  const mode = dateModeOf(field)
  const format = field.dateFormat ?? DEFAULT_DATE_FORMAT
  const { day, time } = partsOf(value, mode)
  const selected = parseLocalDate(day)
  const dayText = formatDateValue(day, format)

  /** While a day is being typed: its text, and the value to go back to when that reads as no date. */
  const [typing, setTyping] = useState(
    typeAhead === undefined ? undefined : { text: typeAhead, before: value },
  )
  const [month, setMonth] = useState(() => monthOf(selected ?? new Date()))
  const [shownDay, setShownDay] = useState(day)
  if (day !== shownDay) {
    setShownDay(day)
    if (selected) setMonth(monthOf(selected))
  }

  const dayInput = useRef<HTMLInputElement>(null)
  const timeInput = useRef<HTMLInputElement>(null)
  useLayoutEffect(() => {
    const input = dayInput.current ?? timeInput.current
    input?.focus({ preventScroll: true })
    if (input?.type !== 'text') return
    // A key that opened the cell stays, and the next ones follow it.
    const end = input.value.length
    input.setSelectionRange(typeAhead === undefined ? 0 : end, end)
  }, [typeAhead])

  // Its value is set only from outside: a time that is half typed would start over.
  useLayoutEffect(() => {
    const input = timeInput.current
    if (input && input !== document.activeElement) input.value = time || NO_TIME
  }, [time])

  function chooseDay(date: Date | undefined) {
    setTyping(undefined)
    if (!date) onChange('')
    else onChange(mode === 'datetime' ? `${formatIsoDate(date)}T${time || NO_TIME}` : formatIsoDate(date))
    if (mode === 'date') onRequestCommit()
    else timeInput.current?.focus()
  }

  function type(text: string) {
    const before = typing?.before ?? value
    setTyping({ text, before })
    const formerTime = partsOf(before, mode).time || NO_TIME
    onChange(text.trim() === '' ? '' : readDateText(text, mode, format, formerTime) || before)
  }

  function followKey(event: KeyboardEvent<HTMLInputElement>) {
    event.stopPropagation()
    if (event.nativeEvent.isComposing) return
    const input = event.currentTarget
    if (event.key === 'Enter') {
      event.preventDefault()
      // A day with a time becomes a plain day once the cell of a plain date is confirmed.
      if (!typing && mode === 'date' && day !== '') onChange(day)
      onRequestCommit()
    } else if (event.key === 'Escape') {
      event.preventDefault()
      onRequestCancel()
    } else if (event.key === 'ArrowRight' && input === dayInput.current && timeInput.current) {
      // Tab leaves the cell, so the arrow leads on to the time.
      if (input.selectionStart !== input.value.length) return
      event.preventDefault()
      timeInput.current.focus()
    }
  }

  const inputProps = {
    className: 'h-10 min-w-0 bg-transparent px-2 text-left outline-none placeholder:text-muted-foreground',
    'data-multi-table-cell-editor': '',
    onKeyDown: followKey,
  }

  const inputs = (
    <div
      className={cn(
        'flex w-full',
        // A day and a time need more room than most columns have.
        mode === 'datetime' &&
          'relative z-10 min-w-64 bg-background outline-2 outline-(--multi-table-accent) -outline-offset-2',
      )}
    >
      {mode !== 'time' && (
        <input
          {...inputProps}
          ref={dayInput}
          aria-label={`${field.name} date`}
          className={cn(inputProps.className, 'flex-1')}
          placeholder="Select date"
          spellCheck={false}
          type="text"
          value={typing?.text ?? dayText}
          onChange={event => type(event.target.value)}
        />
      )}
      {mode !== 'date' && (
        <input
          {...inputProps}
          ref={timeInput}
          aria-label={`${field.name} time`}
          className={cn(
            inputProps.className,
            mode === 'time' ? 'w-full' : 'w-[7.5em] shrink-0',
            '[&::-webkit-calendar-picker-indicator]:hidden',
          )}
          type="time"
          defaultValue={time || NO_TIME}
          onChange={event => {
            const chosen = event.target.value || NO_TIME
            setTyping(undefined)
            onChange(mode === 'time' ? chosen : `${day || formatIsoDate(new Date())}T${chosen}`)
          }}
        />
      )}
    </div>
  )
  if (mode === 'time') return inputs

  return (
    <CellPopover
      anchor={inputs}
      ariaLabel={`${field.name} calendar`}
      className="w-auto"
      onKeyDown={event => {
        if (event.key === 'Escape') onRequestCancel()
      }}
      onLeave={onRequestCommit}
    >
      <DatePicker
        ariaLabel={`${field.name} date`}
        month={month}
        selected={selected}
        onMonthChange={setMonth}
        onSelect={chooseDay}
      />
    </CellPopover>
  )
}

function partsOf(value: string, mode: 'date' | 'datetime' | 'time'): { day: string; time: string } {
  if (mode === 'time') return { day: '', time: toTimeValue(value) }
  if (mode === 'date') return { day: toDateValue(value), time: '' }
  const dateTime = toDateTimeValue(value)
  return { day: dateTime.slice(0, 10), time: dateTime.slice(11, 16) }
}

const monthOf = (date: Date) => new Date(date.getFullYear(), date.getMonth(), 1)
