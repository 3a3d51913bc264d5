import {
  coerceCellValue,
  FIELD_TYPES,
  fieldOptionsOf,
  type MultiTableField,
  type MultiTableFieldType,
  optionKey,
  parseLinkItems,
  serializeLinkItems,
} from '../../shared/multi-table/index.ts'
import { linkCell, normalizeLinkUrl } from './cells/attachments.ts'
import { notRead, wasRounded } from './cells/cell-problems.ts'
import { DEFAULT_DATE_FORMAT } from './cells/date-formats.ts'
import { dateModeOf, readDateText } from './cells/date-values.ts'

/** What cells make of a text that was typed or comes from the clipboard: both are read alike. */

type PasteReader = (text: string, field: MultiTableField) => unknown

const asText: PasteReader = text => text

function asAttachments(text: string, { type }: MultiTableField): string {
  const shown = FIELD_TYPES[type].attachments
  const address = shown === 'link' ? typedAddress(text) : undefined
  if (address !== undefined) return linkCell(address, '', undefined)
  const words = text.trim().split(/\s+/)
  // As a table tells a link to other programs.
  const named =
    shown === 'link' && /^https?:/i.test(words.at(-1)!) ? normalizeLinkUrl(words.pop()!) : undefined
  if (named !== undefined) return linkCell(named, words.join(' '), undefined)
  return serializeLinkItems(parseLinkItems(text).filter(item => item.type === shown))
}

/** A pasted word alone is no address: whole lists of them are pasted into the wrong column. */
function typedAddress(text: string): string | undefined {
  const address = text.trim()
  const [host = ''] = address.split('/', 1)
  const isAddress = /^https?:\/\//i.test(address) || (host.includes('.') && !/\s/.test(address))
  return isAddress ? normalizeLinkUrl(address) : undefined
}

/** Options stand between commas, but may have some of their own. */
function asOptions(text: string, field: MultiTableField): string[] {
  const withCommas = fieldOptionsOf(field).filter(option => option.includes(','))
  const parts = text.split(',')
  if (withCommas.length === 0) return parts
  const known = new Set(withCommas.map(optionKey))
  const mostParts = Math.max(...withCommas.map(option => option.split(',').length))
  const options: string[] = []
  for (let start = 0, end = 0; start < parts.length; start = end) {
    end = Math.min(parts.length, start + mostParts)
    while (end > start + 1 && !known.has(optionKey(parts.slice(start, end).join(',')))) end--
    options.push(parts.slice(start, end).join(','))
  }
  return options
}

const READERS: Readonly<Record<Exclude<MultiTableFieldType, 'number'>, PasteReader>> = {
  boolean: asText,
  date: (text, field) => readDateText(text, dateModeOf(field), field.dateFormat ?? DEFAULT_DATE_FORMAT),
  files: asAttachments,
  link: asAttachments,
  'multi-select': asOptions,
  person: asText,
  select: asText,
  superlink: asAttachments,
  text: asText,
}

export interface PastedValue {
  /** There is a text, but none that this cell can hold. It becomes empty. */
  isLost: boolean
  isRounded: boolean
  value: unknown
}

/** Reads the cells of a column. How amounts and days are written in it is told by all of its texts together. */
export function pasteReader(field: MultiTableField, texts: readonly string[]): (text: string) => PastedValue {
  const { type } = field
  const decimalCommas = type === 'number' && hasDecimalCommas(texts)
  const dated = type === 'date' ? inDayOrder(field, texts) : field
  return copied => {
    const text = FIELD_TYPES[type].attachments ? copied : withoutList(copied)
    const value = type === 'number' ? readAmount(text, decimalCommas) : READERS[type](text, dated)
    const read = coerceCellValue(field, value)
    return {
      isLost: text.trim() !== '' && read === undefined,
      isRounded: typeof read === 'number' && isRounded(text, read),
      value,
    }
  }
}

/** "16/09/2026" tells that "03/04/2026" in the same column is in April, whatever the column itself looks like. */
function inDayOrder(field: MultiTableField, texts: readonly string[]): MultiTableField {
  const days = texts.map(text => /^\s*(\d\d?)[/-](\d\d?)[/-]\d/.exec(text))
  const areDaysFirst = days.some(day => Number(day?.[1]) > 12)
  const areMonthsFirst = days.some(day => Number(day?.[2]) > 12)
  if (areDaysFirst === areMonthsFirst) return field
  return { ...field, dateFormat: areDaysFirst ? 'day-first' : 'numeric' }
}

/** Cells that hold files or links are copied as their list. Elsewhere only the names can be read. */
function withoutList(copied: string): string {
  return copied.startsWith('{"items":[') ? FIELD_TYPES.link.text(copied) || copied : copied
}

const MAX_AMOUNT_LENGTH = 60
/** A currency or a percent sign, before or after the digits, as spreadsheets and banks write them. */
const AMOUNT = /^([-+−]?)\s*(\p{Sc}|[A-Z]{3})?\s*([-+−]?)\s*(\d[\d.,'’\s]*|[.,]\d+)\s*(\p{Sc}|[A-Z]{3}|%)?$/u
const GROUPED = /^([1-9]\d{0,2}(?:([.,'’\s])\d{3})(?:\2\d{3})*)(?:([.,])(\d+))?$/

/** "1.234" is more than a thousand where other amounts of the column are written like "2,50". */
function hasDecimalCommas(column: readonly string[]): boolean {
  return column.some(text => /^[^,]*\d,\d\d?\D*$/.test(text))
}

/** What amounts are written with, and the "e" of "1e3". Other letters are slips, or the name of a currency. */
const NO_PART_OF_AMOUNT = /(?<!\d)e|e(?!$|[\d+-])|[^\d.,'’\s+\-−()e%\p{Sc}]/giu

export const withoutSlips = (typed: string) => typed.replace(NO_PART_OF_AMOUNT, '')

/** The number as it is stored, and what is wrong with it. */
export function readTypedAmount(text: string): [number: string, problem?: string] {
  if (text.trim() === '') return ['']
  const number = Number(readAmount(text) ?? Number.NaN)
  if (!Number.isFinite(number)) return ['', notRead(text, 'number')]
  return [String(number), isRounded(text, number) ? wasRounded(text) : undefined]
}

/** Numbers are exact to some fifteen digits. Behind the point the others say nothing, but every digit of a long key counts. */
function isRounded(text: string, number: number): boolean {
  if (!Number.isInteger(number) || Number.isSafeInteger(number) || /e/i.test(text)) return false
  return text.length > MAX_AMOUNT_LENGTH || BigInt(Math.abs(number)) !== BigInt(text.replace(/\D/g, ''))
}

function readAmount(text: string, decimalCommas = false): number | string | undefined {
  const trimmed = text.trim()
  if (trimmed === '') return undefined
  // A minus in the books.
  const inBrackets = /^\(([^()+\-−]+)\)$/.exec(trimmed)?.[1]
  if (inBrackets !== undefined) return -Number(readAmount(inBrackets, decimalCommas))
  // As programs write them.
  const isPlain = !decimalCommas && Number.isFinite(Number(trimmed))
  if (isPlain || trimmed.length > MAX_AMOUNT_LENGTH) return trimmed
  const [, sign, currency, innerSign, digits = '', unit] = AMOUNT.exec(trimmed) ?? []
  const isMoney = currency !== undefined || (unit !== undefined && unit !== '%')
  const number = readDigits(digits.trim(), isMoney || decimalCommas)
  return /[-−]/.test(`${sign}${innerSign}`) ? -number : number
}

/** "1.234" alone is a fraction; as an amount of money it is more than a thousand. */
function readDigits(digits: string, isMoney: boolean): number {
  const plain = Number(digits || Number.NaN)
  if (!isMoney && !Number.isNaN(plain)) return plain
  const [, whole, separator, point, fraction = ''] = GROUPED.exec(digits) ?? []
  if (whole !== undefined && point !== separator) return Number(`${whole.replace(/\D/g, '')}.${fraction}`)
  return Number.isNaN(plain)
    ? Number(/^\d*,\d+$/.test(digits) ? digits.replace(',', '.') : Number.NaN)
    : plain
}
