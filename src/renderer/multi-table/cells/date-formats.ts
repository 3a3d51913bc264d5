/*
 * Turns dates into text for cells, menus and calendars. The tables map each format name to Intl
 * options, and the functions below get their formatter from one shared cache. No time zone is set,
 * so dates are read in local time, as they are built here.
 */
import type { MultiTableDateFormat, MultiTableTimeFormat } from '../../../shared/multi-table/index.ts'

/** How dates and times are shown. Each format has the spelling of one language, whatever the system's is. */

const LOOKS: Readonly<Record<MultiTableDateFormat, [locale: string, look: Intl.DateTimeFormatOptions]>> = {
  full: ['en-US', { day: 'numeric', month: 'long', year: 'numeric' }],
  medium: ['en-US', { day: 'numeric', month: 'short', year: 'numeric' }],
  numeric: ['en-US', { day: 'numeric', month: 'numeric', year: 'numeric' }],
  'year-first': ['ja-JP', { day: '2-digit', month: '2-digit', year: 'numeric' }],
  iso: ['en-CA', { day: '2-digit', month: '2-digit', year: 'numeric' }],
  'day-first': ['en-GB', { day: '2-digit', month: '2-digit', year: 'numeric' }],
  'month-day': ['en-US', { day: '2-digit', month: '2-digit' }],
  chinese: ['zh-CN', { dateStyle: 'long' }],
}

const CLOCKS: Readonly<Record<MultiTableTimeFormat, Intl.DateTimeFormatOptions>> = {
  // Not `hour12: false`, which calls the first hour of a day 24.
  '24h': { hour: '2-digit', hourCycle: 'h23', minute: '2-digit' },
  '12h': { hour: 'numeric', hourCycle: 'h12', minute: '2-digit' },
}

export const TIME_FORMAT_LABELS: Readonly<Record<MultiTableTimeFormat, string>> = {
  '24h': '13:30',
  '12h': '1:30 PM',
}

export const DEFAULT_DATE_FORMAT = 'full'
export const DEFAULT_TIME_FORMAT = '24h'

/**
 * Months count from 0, so this is 16 September. A day above 12 can't be mistaken for a month in a
 * sample.
 */
export const DATE_FORMAT_SAMPLE_DAY: Readonly<Date> = new Date(2026, 8, 16)

/**
 * Found by name alone, so a name must stand for one locale and look. Reusing one with other
 * options would return the formatter made first.
 */
const formatters = new Map<string, Intl.DateTimeFormat>()

/** Making one takes far longer than using it, and a column asks for the same one in every cell. */
function formatter(name: string, locale: string, look: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const known = formatters.get(name)
  if (known) return known
  const made = new Intl.DateTimeFormat(locale, look)
  formatters.set(name, made)
  return made
}

/**
 * The sample day comes out as 16/09/2026 with 'day-first'.
 */
export function formatDate(date: Readonly<Date>, format: MultiTableDateFormat): string {
  return formatter(format, ...LOOKS[format]).format(date as Date)
}

export function formatDateSample(format: MultiTableDateFormat): string {
  return formatDate(DATE_FORMAT_SAMPLE_DAY, format)
}

export function formatTime(date: Date, format: MultiTableTimeFormat): string {
  return formatter(format, 'en-US', CLOCKS[format]).format(date)
}

export function formatDateAndTime(
  date: Date,
  dateFormat: MultiTableDateFormat,
  timeFormat: MultiTableTimeFormat,
): string {
  // The other formats are joined with a blank. The full one goes through a single formatter, which
  // lets the locale join date and time, under a name of its own such as "full 24h".
  if (dateFormat !== 'full') return `${formatDate(date, dateFormat)} ${formatTime(date, timeFormat)}`
  const [locale, look] = LOOKS.full
  return formatter(`full ${timeFormat}`, locale, { ...look, ...CLOCKS[timeFormat] }).format(date)
}

/** For example "September 2026". */
export function formatMonth(date: Date): string {
  return formatter('month', 'en-US', { month: 'long', year: 'numeric' }).format(date)
}

export function monthName(month: number, length: 'long' | 'short'): string {
  // The month counts from 0, and the first is a day that every month has.
  return formatter(`month ${length}`, 'en-US', { month: length }).format(new Date(2026, month, 1))
}

export function weekdayName(date: Date): string {
  return formatter('weekday', 'en-US', { weekday: 'short' }).format(date)
}

/** What the day grids of a table call their parts. */
export const DAY_PICKER_LABELS = {
  // Wrapped because formatDate also needs a format.
  labelDayButton: (date: Date) => formatDate(date, 'full'),
  labelGrid: formatMonth,
  labelNav: () => 'Calendar navigation',
  labelNext: () => 'Next month',
  labelPrevious: () => 'Previous month',
}

/**
 * The caption uses the same function as the grid's label, so both name the month alike.
 */
export const DAY_PICKER_FORMATTERS = { formatCaption: formatMonth, formatWeekdayName: weekdayName }
