import {
  coerceCellValue,
  FIELD_TYPES,
  type MultiTableField,
  type MultiTableFieldType,
  parseLinkItems,
  serializeLinkItems,
} from '../../shared/multi-table/index.ts'
import { linkCell, normalizeLinkUrl } from './cells/attachments.ts'
import { DEFAULT_DATE_FORMAT } from './cells/date-formats.ts'
import { dateModeOf, readDateText } from './cells/date-values.ts'

/** What cells make of a text from the clipboard: the same as if somebody had typed it. */

type PasteReader = (text: string, field: MultiTableField) => unknown

const asText: PasteReader = text => text

function asAttachments(text: string, { type }: MultiTableField): string {
  const shown = FIELD_TYPES[type].attachments
  const address = shown === 'link' ? typedAddress(text) : undefined
  if (address !== undefined) return linkCell(address, '', undefined)
  return serializeLinkItems(parseLinkItems(text).filter(item => item.type === shown))
}

/** A pasted word alone is no address: whole lists of them are pasted into the wrong column. */
function typedAddress(text: string): string | undefined {
  const address = text.trim()
  const [host = ''] = address.split('/', 1)
  const isAddress = /^https?:\/\//i.test(address) || (host.includes('.') && !/\s/.test(address))
  return isAddress ? normalizeLinkUrl(address) : undefined
}

const READERS: Readonly<Record<Exclude<MultiTableFieldType, 'number'>, PasteReader>> = {
  boolean: readTick,
  date: (text, field) => readDateText(text, dateModeOf(field), field.dateFormat ?? DEFAULT_DATE_FORMAT),
  files: asAttachments,
  link: asAttachments,
  'multi-select': text => text.split(','),
  person: asText,
  select: asText,
  superlink: asAttachments,
  text: asText,
}

/** `isLost`: there is a text, but none that this cell can hold. It becomes empty. */
export function readPastedValue(
  field: MultiTableField,
  copied: string,
  decimalCommas = false,
): { isLost: boolean; value: unknown } {
  const text = FIELD_TYPES[field.type].attachments ? copied : withoutList(copied)
  const value = field.type === 'number' ? readAmount(text, decimalCommas) : READERS[field.type](text, field)
  return { isLost: text.trim() !== '' && coerceCellValue(field, value) === undefined, value }
}

/** Cells that hold files or links are copied as their list. Elsewhere only the names can be read. */
function withoutList(copied: string): string {
  return copied.startsWith('{"items":[') ? FIELD_TYPES.link.text(copied) || copied : copied
}

/** As people and the spreadsheets of their countries write them. */
const TICKS = new Set(['1', 'ja', 'oui', 'true', 'vrai', 'wahr', 'x', 'y', 'yes', '✓', '✔', '☑'])
const NO_TICKS = new Set(['0', 'false', 'falsch', 'faux', 'n', 'nein', 'no', 'non', '☐'])

function readTick(text: string): boolean | undefined {
  const word = text.trim().toLowerCase()
  return TICKS.has(word) || (NO_TICKS.has(word) ? false : undefined)
}

const MAX_AMOUNT_LENGTH = 60
/** A currency or a percent sign, before or after the digits, as spreadsheets and banks write them. */
const AMOUNT = /^([-+−]?)\s*(\p{Sc}|[A-Z]{3})?\s*([-+−]?)\s*(\d[\d.,'’\s]*|[.,]\d+)\s*(\p{Sc}|[A-Z]{3}|%)?$/u
const GROUPED = /^([1-9]\d{0,2}(?:([.,'’\s])\d{3})(?:\2\d{3})*)(?:([.,])(\d+))?$/

/** "1.234" is more than a thousand where other amounts of the column are written like "2,50". */
export function hasDecimalCommas(column: readonly string[]): boolean {
  return column.some(text => /^[^,]*\d,\d\d?\D*$/.test(text))
}

function readAmount(text: string, decimalCommas: boolean): number | string | undefined {
  const trimmed = text.trim()
  if (trimmed === '') return undefined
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
