/*
 * Shows and edits cells that hold a day, a time or both, depending on the mode of the field. The
 * value stays with the parent: typing or choosing a day computes a new one and hands it to
 * onChange, and the next render splits it into day and time again. Local state holds only the raw
 * text being typed, the value to fall back to, and the month on view. Confirming or cancelling is
 * merely requested from the parent, so the value has to be up to date before a request goes out.
 */
import { type KeyboardEvent, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { cn } from '../../controls/cn.ts'
import type { CellDisplayProps, CellEditorProps, CellKind } from '../editor-types.ts'
import { CellPopover } from './CellPopover.tsx'
import { cellTextClass } from './cell-look.ts'
import { notRead } from './cell-problems.ts'
import { DatePicker } from './DatePicker.tsx'
import { DEFAULT_DATE_FORMAT } from './date-formats.ts'
import { parseTimeInput } from './date-input.ts'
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

export const DATE_CELL: CellKind = {
  display: DateCellDisplay,
  editor: DateTimeCellEditor,
  isInline: true,
  takesWords: true,
}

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
  // Shown in the day input whenever nobody is typing there; the raw text takes precedence, so that
  // reformatting does not disturb the typist.
  const dayText = formatDateValue(day, format)

  /** While a day is being typed: its text, and the value to go back to when that reads as no date. */
  const [typing, setTyping] = useState(
    typeAhead === undefined ? undefined : { text: typeAhead, before: value },
  )
  const [month, setMonth] = useState(() => monthOf(selected ?? new Date()))
  const [shownDay, setShownDay] = useState(day)
  // The month follows the day only when the day changes. Paging through the calendar leaves the
  // day alone and so is not undone by the next render, and clearing the day keeps the month on
  // view.
  if (day !== shownDay) {
    setShownDay(day)
    if (selected) setMonth(monthOf(selected))
  }

  /** The same for a time, which has a field of its own. */
  const [typedTime, setTypedTime] = useState(
    typeAhead === undefined || mode !== 'time' ? undefined : { text: typeAhead, before: time },
  )

  const dayInput = useRef<HTMLInputElement>(null)
  const timeInput = useRef<HTMLInputElement>(null)
  // The key that opened the cell is the first of its first field, and the next ones follow it.
  const takeKeyboard = useEffectEvent(() => {
    // In time mode there is no day input, so the time input takes the focus.
    const input = dayInput.current ?? timeInput.current
    input?.focus({ preventScroll: true })
    const end = input?.value.length ?? 0
    // Must come after focus(), because the time input selects its whole text on focus and the next
    // key would then replace the first one. Without a first key the whole text is selected, ready
    // to be overwritten.
    input?.setSelectionRange(typeAhead === undefined ? 0 : end, end)
    if (typedTime) typeTime(typedTime.text)
  })
  useLayoutEffect(() => takeKeyboard(), [])

  function chooseDay(date: Date | undefined) {
    // Drops the typed text, so that the input shows the chosen day.
    setTyping(undefined)
    if (!date) onChange('')
    else onChange(mode === 'datetime' ? `${formatIsoDate(date)}T${time || NO_TIME}` : formatIsoDate(date))
    // A plain day is complete with one click. With a time the edit goes on in the time input, and
    // the day has been stored with the time it had, or 00:00.
    if (mode === 'date') onRequestCommit()
    else timeInput.current?.focus()
  }

  function type(text: string) {
    // Taken at the first key and kept through the following ones, so that a half-typed date never
    // becomes the value to go back to.
    const before = typing?.before ?? value
    setTyping({ text, before })
    // Read from the value before typing, not from the current one. If 2026-09-16T13:30 is emptied
    // and another day typed, the current value has lost its time, but 13:30 is still passed on.
    const formerTime = partsOf(before, mode).time || NO_TIME
    const typed = readDateText(text, mode, format, formerTime)
    if (typed || text.trim() === '') onChange(typed)
    else onChange(before, notRead(text, 'date'))
  }

  function typeTime(text: string) {
    const before = typedTime?.before ?? time
    setTypedTime({ text, before })
    // The day input returns to showing the stored day, since the new value is built from that and
    // not from the raw text.
    setTyping(undefined)
    // An emptied input means 00:00, not an empty cell. Text that can't be read gives undefined,
    // which brings back the former time along with a notice.
    const read = text.trim() === '' ? NO_TIME : parseTimeInput(text)
    const typed = read ?? before
    // A time needs a day to belong to: typed into an empty cell with both parts, 09:30 is stored
    // with today's date.
    onChange(
      mode === 'time' ? typed : `${day || formatIsoDate(new Date())}T${typed || NO_TIME}`,
      read === undefined ? notRead(text, 'time') : undefined,
    )
  }

  function followKey(event: KeyboardEvent<HTMLInputElement>) {
    // Comes before the check for a composition, so that handlers further up don't get those keys
    // either.
    event.stopPropagation()
    if (event.nativeEvent.isComposing) return
    const input = event.currentTarget
    if (event.key === 'Enter') {
      event.preventDefault()
      // A day with a time becomes a plain day once the cell of a plain date is confirmed.
      if (!typing && mode === 'date' && day !== '') onChange(day)
      props.onRequestCommitAndAdvance()
    } else if (event.key === 'Escape') {
      event.preventDefault()
      onRequestCancel()
    } else if (event.key === 'ArrowRight' && input === dayInput.current && timeInput.current) {
      // Tab leaves the cell, so the arrow leads on to the time.
      if (input.selectionStart !== input.value.length) return
      // Reached only when the selection starts at the end of the text. While the whole text is
      // selected it starts at 0, so the first arrow just collapses the selection and the second
      // moves on; in an empty input the first one does.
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
          className={cn(inputProps.className, mode === 'time' ? 'w-full' : 'w-[7.5em] shrink-0')}
          spellCheck={false}
          type="text"
          value={typedTime?.text ?? (time || NO_TIME)}
          onChange={event => typeTime(event.target.value)}
          onFocus={event => event.target.select()}
        />
      )}
    </div>
  )
  // A time has no calendar. Hooks have to stay above this return, as React needs the same ones in
  // each render.
  if (mode === 'time') return inputs

  return (
    <CellPopover
      anchor={inputs}
      ariaLabel={`${field.name} calendar`}
      className="w-auto"
      onKeyDown={event => {
        // Covers Escape pressed in the calendar; the inputs handle their own and stop it there.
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

/**
 * Cuts by position: 2026-09-16T13:30 gives 2026-09-16 and 13:30. An empty text gives two empty
 * parts, and a part that the mode lacks is empty too.
 */
function partsOf(value: string, mode: 'date' | 'datetime' | 'time'): { day: string; time: string } {
  if (mode === 'time') return { day: '', time: toTimeValue(value) }
  if (mode === 'date') return { day: toDateValue(value), time: '' }
  const dateTime = toDateTimeValue(value)
  return { day: dateTime.slice(0, 10), time: dateTime.slice(11, 16) }
}

const monthOf = (date: Date) => new Date(date.getFullYear(), date.getMonth(), 1)
