/*
 * Takes date texts from what is typed to what is stored, and from what is stored to what a cell
 * shows. On the way in, readDateText tries the strict stored shapes and the lenient parsers, and
 * gives a stored text or an empty one. On the way out, formatDateCell brings the text into the
 * shape of the column's mode, parses it strictly and hands the Date to the formatters. Text
 * functions say "no date" with an empty string, parsers with undefined.
 */
import {
  type MultiTableDateFormat,
  type MultiTableDateMode,
  type MultiTableField,
  type MultiTableTimeFormat,
  readDate,
} from '../../../shared/multi-table/index.ts'
import {
  DEFAULT_DATE_FORMAT,
  DEFAULT_TIME_FORMAT,
  formatDate,
  formatDateAndTime,
  formatTime,
} from './date-formats.ts'
import { parseDateInput, parseTimeInput, parseTypedTime } from './date-input.ts'

/** Stored dates are plain local texts: a day, a day with its time, or a time. */

const ISO_DATE_PATTERN = /^\d{4}-\d{2}-\d{2}$/
const ISO_DATE_TIME_PATTERN = /^(\d{4}-\d{2}-\d{2})T(\d{2}):(\d{2})$/
/**
 * Looser than the pattern above: it also catches texts that go on with seconds or a zone, which
 * toDateTimeValue then converts.
 */
const ISO_DATE_TIME_START = /^\d{4}-\d{2}-\d{2}T\d/
const TIME_PATTERN = /^(\d{2}):(\d{2})$/

export function dateModeOf(field: Pick<MultiTableField, 'dateMode' | 'role'>): MultiTableDateMode {
  return field.dateMode ?? (field.role === 'created-time' ? 'datetime' : 'date')
}

/**
 * Checks the shape alone: 2026-02-30 passes unchanged and is refused later by parseLocalDate.
 */
export function toDateValue(text: string): string {
  return ISO_DATE_PATTERN.test(text) ? text : convert(text, formatIsoDate)
}

export function toDateTimeValue(text: string): string {
  if (ISO_DATE_TIME_PATTERN.test(text)) return text
  return ISO_DATE_PATTERN.test(text) ? `${text}T00:00` : convert(text, formatIsoDateTime)
}

export function toTimeValue(text: string): string {
  if (TIME_PATTERN.test(text)) return text
  // The pattern fixes the width, so the time starts at place 11: 2026-09-16T13:30 gives 13:30.
  return ISO_DATE_TIME_PATTERN.test(text) ? text.slice(11) : convert(text, date => timeOf(date))
}

function convert(text: string, write: (date: Date) => string): string {
  const instant = readDate(text)
  return instant === undefined ? '' : write(new Date(instant))
}

export function parseLocalDate(text: string): Date | undefined {
  if (!ISO_DATE_PATTERN.test(text)) return undefined
  const [year, month, day] = text.split('-').map(Number) as [number, number, number]
  // The Date constructor takes the years 0 to 99 for 1900 to 1999; setFullYear takes them as they
  // are.
  const date = new Date(2000, 0, 1)
  date.setFullYear(year, month - 1, day)
  // A day too many rolls over: 2026-02-30 becomes the 2nd of March, whose month is no longer the
  // one asked for.
  return date.getMonth() === month - 1 && date.getDate() === day ? date : undefined
}

export function parseLocalDateTime(text: string): Date | undefined {
  const [, day, hours, minutes] = ISO_DATE_TIME_PATTERN.exec(text) ?? []
  const date = day === undefined ? undefined : parseLocalDate(day)
  return date && atTime(date, hours, minutes)
}

export function parseLocalTime(text: string): Date | undefined {
  const [, hours, minutes] = TIME_PATTERN.exec(text) ?? []
  return hours === undefined ? undefined : atTime(new Date(), hours, minutes)
}

function atTime(date: Date, hours: string | undefined, minutes: string | undefined): Date | undefined {
  // setHours would roll 24:00 over into the next day instead of failing.
  if (Number(hours) > 23 || Number(minutes) > 59) return undefined
  // Changes the Date it is given, so callers must pass one that nobody else holds.
  date.setHours(Number(hours), Number(minutes), 0, 0)
  return date
}

export function formatIsoDate(date: Date): string {
  return `${String(date.getFullYear()).padStart(4, '0')}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
}

export function formatIsoDateTime(date: Date): string {
  return `${formatIsoDate(date)}T${timeOf(date)}`
}

function timeOf(date: Date): string {
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`
}

function twoDigits(number: number): string {
  return String(number).padStart(2, '0')
}

export function formatDateValue(day: string, format: MultiTableDateFormat): string {
  const date = parseLocalDate(day)
  return date ? formatDate(date, format) : ''
}

export function formatDateTimeValue(
  dateTime: string,
  dateFormat: MultiTableDateFormat,
  timeFormat: MultiTableTimeFormat,
): string {
  const date = parseLocalDateTime(dateTime)
  return date ? formatDateAndTime(date, dateFormat, timeFormat) : ''
}

export function formatTimeValue(time: string, format: MultiTableTimeFormat): string {
  const date = parseLocalTime(time)
  return date ? formatTime(date, format) : ''
}

/** What a date cell shows: nothing for a text that reads as no date. */
export function formatDateCell(field: MultiTableField, text: string): string {
  const { dateFormat = DEFAULT_DATE_FORMAT, timeFormat = DEFAULT_TIME_FORMAT } = field
  switch (dateModeOf(field)) {
    case 'time':
      return formatTimeValue(toTimeValue(text), timeFormat)
    case 'datetime':
      return formatDateTimeValue(toDateTimeValue(text), dateFormat, timeFormat)
    case 'date':
      return formatDateValue(toDateValue(text), dateFormat)
  }
}

/**
 * What a typed or pasted text stands for, as it is stored; empty when it is no date. A text without a time keeps
 * the one that the cell had.
 */
export function readDateText(
  text: string,
  mode: MultiTableDateMode,
  format: MultiTableDateFormat,
  formerTime = '00:00',
): string {
  const trimmed = text.trim()
  if (mode === 'time') {
    // The order matters: a bare 9 or 930 is a time only to the first parser, the second finds a
    // time at the end of a longer text, and the last one converts what is left.
    const time = parseTimeInput(trimmed) ?? parseTypedTime(trimmed) ?? toTimeValue(trimmed)
    // toTimeValue lets 24:00 through by its shape, so the range is checked here.
    return parseLocalTime(time) ? time : ''
  }
  if (ISO_DATE_TIME_START.test(trimmed)) {
    const dateTime = toDateTimeValue(trimmed)
    // A text that begins as a date-time is settled here: 2026-02-30T08:00 gives an empty text and
    // is not tried as typed input.
    if (!parseLocalDateTime(dateTime)) return ''
    return mode === 'date' ? dateTime.slice(0, 10) : dateTime
  }
  const day = parseLocalDate(trimmed) ?? parseDateInput(trimmed, format)
  if (!day) return ''
  // With a former time of 09:15, 9/16/2026 is stored as 2026-09-16T09:15. The former time goes in
  // as it stands, so it must already be HH:MM.
  return mode === 'date'
    ? formatIsoDate(day)
    : `${formatIsoDate(day)}T${parseTypedTime(trimmed) ?? formerTime}`
}
