import { type MultiTableField, readDate } from '../../shared/multi-table/index.ts'

/** What a text that was typed or pasted into a date cell is stored as. Nothing when it names no date. */
export function readTypedDate(field: MultiTableField, text: string): string | undefined {
  const instant = readDate(text)
  if (instant === undefined) return undefined
  const date = new Date(instant)
  const pad = (part: number, length = 2) => String(part).padStart(length, '0')
  const day = `${pad(date.getFullYear(), 4)}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`
  const time = `${pad(date.getHours())}:${pad(date.getMinutes())}`
  return { date: day, datetime: `${day}T${time}`, time }[field.dateMode ?? 'date']
}
