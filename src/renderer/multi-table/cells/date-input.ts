import type { MultiTableDateFormat } from '../../../shared/multi-table/index.ts'

/** Reads the dates that people type. What it can't be sure of is no date: a wrong day looks like a right one. */

/** Chinese and Japanese dates have their units between the numbers; Latin letters there are a month. */
const NUMBERS = /^(\d{1,4})[^\da-z]+(\d{1,2})(?:[^\da-z]+(\d{1,4}))?[^\da-z]*$/i

const TIME = /(?:^|(?<![\s,T])[\s,T]+(?:at\s+)?)(\d{1,2}):(\d{2})(?::\d{2}(?:\.\d+)?)?(?:\s*([ap])\.?m\.?)?$/i

const TIME_ALONE = /^(\d{1,2})(?:[:.h]?(\d{2}))?(?::\d{2}(?:\.\d+)?)?(?:\s*([ap])\.?m?\.?)?$/i

/** The page's own parser takes every word that begins like a month for one: "marketing" would be March. */
const MONTH =
  /^(?:jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sept?(?:ember)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?)$/i
const OTHER_WORD =
  /^(?:mon(?:day)?|tue(?:s(?:day)?)?|wed(?:nesday)?|thu(?:rs?(?:day)?)?|fri(?:day)?|sat(?:urday)?|sun(?:day)?|[tz]|utc|gmt|am|pm)$/i

export function parseDateInput(
  text: string,
  format: MultiTableDateFormat,
  thisYear = new Date().getFullYear(),
): Date | undefined {
  const day = text.trim().replace(TIME, '')
  const numbers = NUMBERS.exec(day)
  if (!numbers) return parseWrittenDate(day, thisYear)
  const [a, b, c] = numbers.slice(1).map(number => (number === undefined ? undefined : Number(number))) as [
    number,
    number,
    number?,
  ]
  // Nobody who writes dots puts the month first.
  const isDayFirst = format === 'day-first' || /^\d+\./.test(day)
  if (c === undefined) return isDayFirst ? dayOf(thisYear, b, a) : dayOf(thisYear, a, b)
  if (numbers[1]!.length === 4) return dayOf(a, b, c)
  return isDayFirst || format === 'iso' || format === 'year-first' ? dayOf(c, b, a) : dayOf(c, a, b)
}

/** The time at the end of what was typed, as HH:MM. */
export function parseTypedTime(text: string): string | undefined {
  return timeOf(TIME.exec(text.trim()))
}

/** Where nothing but a time is typed, "9", "930" and "2pm" are times, too. */
export function parseTimeInput(text: string): string | undefined {
  return timeOf(TIME_ALONE.exec(text.trim()))
}

function timeOf(found: RegExpExecArray | null): string | undefined {
  const [, hour, minute = '00', half] = found ?? []
  if (hour === undefined) return undefined
  if (half && (Number(hour) < 1 || Number(hour) > 12)) return undefined
  const hours = half ? (Number(hour) % 12) + (half.toLowerCase() === 'p' ? 12 : 0) : Number(hour)
  return hours < 24 && Number(minute) < 60 ? `${String(hours).padStart(2, '0')}:${minute}` : undefined
}

/** None for a day that the month doesn't have. */
function dayOf(year: number, month: number, day: number): Date | undefined {
  const date = new Date(year, month - 1, day)
  return date.getMonth() === month - 1 && date.getDate() === day ? date : undefined
}

function parseWrittenDate(text: string, thisYear: number): Date | undefined {
  const written = text.replace(/(\d)(?:st|nd|rd|th)\b/gi, '$1')
  const words = written.match(/\p{L}+/gu) ?? []
  const numbers = written.match(/\d+/g) ?? []
  const hasMonth = words.some(word => MONTH.test(word))
  if (!words.every(word => MONTH.test(word) || OTHER_WORD.test(word))) return undefined
  if (!hasMonth && numbers.length < 3) return undefined
  // The page's parser would take a year of its own choice.
  const hasYear = numbers.length > 1 || (numbers[0]?.length ?? 0) > 2
  const date = new Date(hasYear ? written : `${written} ${thisYear}`)
  if (Number.isNaN(date.getTime())) return undefined
  // It rolls the 30th of February over into March.
  return numbers.length === 0 || numbers.some(number => Number(number) === date.getDate()) ? date : undefined
}
