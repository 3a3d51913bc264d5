import { z } from 'zod'
import { isRecord } from '../unknown-values.ts'
import { optionKey } from './options.ts'

/** In the order that the hash of an option picks from. */
export const MULTI_TABLE_OPTION_COLORS = ['blue', 'emerald', 'amber', 'cyan', 'rose', 'pink', 'gray'] as const
export type MultiTableOptionColor = (typeof MULTI_TABLE_OPTION_COLORS)[number]

/** What options look like on paper and in spreadsheets, in hexadecimal digits. */
export const PRINTED_OPTION_COLORS: Readonly<Record<MultiTableOptionColor, { fill: string; text: string }>> =
  {
    amber: { fill: 'FEF3C7', text: '78350F' },
    blue: { fill: 'DBEAFE', text: '1E3A8A' },
    cyan: { fill: 'CFFAFE', text: '164E63' },
    emerald: { fill: 'D1FAE5', text: '064E3B' },
    gray: { fill: 'EBECED', text: '3F3F3F' },
    pink: { fill: 'FCE7F3', text: '831843' },
    rose: { fill: 'FFE4E6', text: '881337' },
  }

/** The colour of each option, under its `optionKey`. */
export type OptionColorMap = Record<string, MultiTableOptionColor>

/** Not `z.record`, which drops a key named "__proto__". */
export const OPTION_COLOR_MAP_SCHEMA = z.custom<OptionColorMap>(
  value =>
    isRecord(value) &&
    Object.values(value).every(color => (MULTI_TABLE_OPTION_COLORS as readonly unknown[]).includes(color)),
  'Invalid option colors.',
)

/** The colour of an option that nobody chose one for: the same on every machine. */
export function hashedOptionColor(text: string): MultiTableOptionColor {
  let hash = 0
  for (const character of optionKey(text)) hash = (hash * 31 + character.codePointAt(0)!) % 360
  return MULTI_TABLE_OPTION_COLORS[hash % MULTI_TABLE_OPTION_COLORS.length]!
}

export function optionColorOf(
  field: { optionColors?: OptionColorMap },
  value: string,
): MultiTableOptionColor {
  const key = field.optionColors && storedColorKey(field.optionColors, value)
  return key === undefined ? hashedOptionColor(value) : field.optionColors![key]!
}

/** One colour for each option: the existing one, else the hashed one. Colours of former options are dropped. */
export function assignOptionColors(
  options: readonly string[],
  existing: OptionColorMap = {},
): OptionColorMap {
  const byKey = Object.fromEntries(Object.entries(existing).map(([key, color]) => [optionKey(key), color]))
  // `fromEntries` makes a member of any name; an assignment to "__proto__" would be lost.
  return Object.fromEntries(
    options.map(option => [optionKey(option), optionColorOf({ optionColors: byKey }, option)]),
  )
}

/**
 * The colours of a stored field under today's keys, the same object when they already are;
 * undefined when they don't name every option exactly once.
 */
export function readOptionColors(
  options: readonly string[],
  stored: OptionColorMap,
): OptionColorMap | undefined {
  const storedKeys = new Set<string>()
  const colors = new Map<string, MultiTableOptionColor>()
  let current = true
  for (const option of options) {
    const storedKey = storedColorKey(stored, option)
    if (storedKey === undefined) return undefined
    const key = optionKey(option)
    storedKeys.add(storedKey)
    colors.set(key, stored[storedKey]!)
    current &&= storedKey === key
  }
  if (storedKeys.size !== colors.size || storedKeys.size !== Object.keys(stored).length) return undefined
  return current ? stored : Object.fromEntries(colors)
}

/**
 * The languages whose own lower-casing differs from everybody's. Keys were once made in the user's language,
 * so a Turkish system has stored "ın progress" for "In progress".
 */
const LANGUAGES_WITH_OWN_LOWER_CASE = ['tr', 'lt']

function storedColorKey(colors: OptionColorMap, option: string): string | undefined {
  const key = optionKey(option)
  if (Object.hasOwn(colors, key)) return key
  const text = option.normalize('NFKC').trim()
  return LANGUAGES_WITH_OWN_LOWER_CASE.map(language => text.toLocaleLowerCase(language)).find(formerKey =>
    Object.hasOwn(colors, formerKey),
  )
}
