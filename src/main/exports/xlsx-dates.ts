import type { MultiTableDateFormat, MultiTableField } from '../../shared/multi-table/index.ts'

const DATE_NUMBER_FORMATS: Readonly<Record<MultiTableDateFormat, string>> = {
  chinese: 'yyyy"年"m"月"d"日"',
  'day-first': 'dd/mm/yyyy',
  full: 'mmmm d, yyyy',
  iso: 'yyyy-mm-dd',
  medium: 'mmm d, yyyy',
  'month-day': 'mm-dd',
  numeric: 'm/d/yyyy',
  'year-first': 'yyyy/mm/dd',
}

/** Spreadsheets count days from 1900, which they take for a leap year, and show earlier ones as an error. */
const FIRST_DAY = new Date(Date.UTC(1900, 2, 1))

const TIME = /^([01]\d|2[0-3]):([0-5]\d)$/
const DAY = /^(\d{4})-(\d\d)-(\d\d)(?:T([01]\d|2[0-3]):([0-5]\d))?$/

/** A date that the program can reckon with. Nothing for a text that names none. */
export function dateCell(
  field: MultiTableField,
  text: string,
): { numFmt: string; value: Date | number } | undefined {
  const mode = field.dateMode ?? (field.role === 'created-time' ? 'datetime' : 'date')
  const date = DATE_NUMBER_FORMATS[field.dateFormat ?? 'iso']
  const time = field.timeFormat === '12h' ? 'h:mm AM/PM' : 'hh:mm'
  const clock = mode === 'time' ? TIME.exec(text) : null
  if (clock) return { numFmt: time, value: (Number(clock[1]) * 60 + Number(clock[2])) / 1440 }
  const value = field.source.kind === 'system' ? localInstant(text) : dayInstant(text)
  if (!value || value < FIRST_DAY) return undefined
  return { numFmt: { date, datetime: `${date} ${time}`, time }[mode], value }
}

/** Spreadsheets know no time zones: what stands there is read as it is. */
function dayInstant(text: string): Date | undefined {
  const parts = DAY.exec(text)
  if (!parts) return undefined
  const [year, month, day, hours, minutes] = parts.slice(1).map(part => Number(part ?? 0)) as [
    number,
    number,
    number,
    number,
    number,
  ]
  const date = new Date(Date.UTC(year, month - 1, day, hours, minutes))
  const isReal = date.getUTCMonth() === month - 1 && date.getUTCDate() === day
  return isReal ? date : undefined
}

/** The time of day that the user's clock showed. */
function localInstant(text: string): Date | undefined {
  const instant = new Date(text)
  if (Number.isNaN(instant.getTime())) return undefined
  return new Date(instant.getTime() - instant.getTimezoneOffset() * 60_000)
}
