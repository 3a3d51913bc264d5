import { BorderStyle } from 'docx'

/** What a Word file looks like: colours as six digits, sizes in half points, lengths in twentieths of a point. */

export const FONTS = { default: 'Arial', mono: 'Consolas', serif: 'Georgia' } as const
export const CODE_FONT = 'Consolas'

/** One font for Latin letters, and one for Chinese. */
export const fontOf = (name: string) => ({ ascii: name, cs: name, eastAsia: 'PingFang SC', hAnsi: name })

export const TEXT_COLOR = '202020'
export const LINK_COLOR = '0B6E99'
export const HEADER_FILL = 'F5F5F5'
export const TEXT_SIZE = 24
export const TABLE_TEXT_SIZE = 21
export const HEADING_SIZES = [48, 36, 30, 27, 24, 24] as const
export const PAGE_WIDTH = 9000

const NAMED_COLORS: Readonly<Record<string, { background: string; text: string }>> = {
  blue: { background: 'DDEBF1', text: '0B6E99' },
  brown: { background: 'E9E5E3', text: '64473A' },
  gray: { background: 'EBECED', text: '9B9A97' },
  green: { background: 'DDEDEA', text: '4D6461' },
  orange: { background: 'F6E9D9', text: 'D9730D' },
  pink: { background: 'F4DFEB', text: 'AD1A72' },
  purple: { background: 'EAE4F2', text: '6940A5' },
  red: { background: 'FBE4E4', text: 'E03E3E' },
  yellow: { background: 'FBF3DB', text: 'DFAB01' },
}

/** A colour by its name in the editor, or one of its own. */
export function colorOf(value: unknown, use: 'background' | 'text'): string | undefined {
  if (typeof value !== 'string') return undefined
  if (Object.hasOwn(NAMED_COLORS, value)) return NAMED_COLORS[value]![use]
  return /^#?([\da-f]{6})$/i.exec(value)?.[1]?.toUpperCase()
}

const line = { color: 'D9D9D9', size: 4, style: BorderStyle.SINGLE }
export const TABLE_BORDERS = {
  bottom: line,
  insideHorizontal: line,
  insideVertical: line,
  left: line,
  right: line,
  top: line,
}
const none = { color: 'auto', size: 0, style: BorderStyle.NONE }
export const NO_BORDERS = {
  bottom: none,
  insideHorizontal: none,
  insideVertical: none,
  left: none,
  right: none,
  top: none,
}
export const CELL_MARGINS = { bottom: 90, left: 120, right: 120, top: 90 }

export const fill = (color: string | undefined) =>
  color === undefined ? {} : { shading: { color: 'auto', fill: color, type: 'clear' as const } }
