import { hexToHsv } from '../../controls/hsv-color.ts'
import type { DocumentColor } from '../menus/colors.ts'

/** Where a word processor wrote it. Other pages colour their words as they like, and browsers copy that along. */
const WORD_PROCESSORS = '[class^="Mso"], [id^="docs-internal-guid"], meta[name="Generator" i]'
/** In percent. Below it a colour is a shade of grey, which most text has without anybody's choice. */
const LEAST_CHROMA = 7

/** The last hue, in degrees, that has the name. */
const HUES: readonly [end: number, name: DocumentColor][] = [
  [14, 'red'],
  [40, 'orange'],
  [70, 'yellow'],
  [170, 'green'],
  [255, 'blue'],
  [290, 'purple'],
  [345, 'pink'],
  [360, 'red'],
]

/** Those that Word writes as words: its markers. */
const KEYWORDS: Readonly<Record<string, DocumentColor>> = {
  aqua: 'blue',
  blue: 'blue',
  fuchsia: 'pink',
  green: 'green',
  lime: 'green',
  maroon: 'red',
  navy: 'blue',
  olive: 'yellow',
  purple: 'purple',
  red: 'red',
  teal: 'green',
  yellow: 'yellow',
}

/** The colour of a document that comes closest to one of CSS. */
export function documentColorOf(css: string): DocumentColor | undefined {
  const known = KEYWORDS[css.trim().toLowerCase()]
  const hex = /^#[\da-f]{6}\b/i.exec(css)?.[0] ?? hexOfChannels(css)
  if (known || !hex) return known
  const { brightness, hue, saturation } = hexToHsv(hex)
  if ((saturation * brightness) / 100 < LEAST_CHROMA) return undefined
  const name = HUES.find(([end]) => hue <= end)?.[1]
  return name === 'orange' && brightness < 60 ? 'brown' : name
}

function hexOfChannels(css: string): string | undefined {
  const channels = /^rgba?\(\s*(\d+)[\s,]+(\d+)[\s,]+(\d+)\s*\)/i.exec(css)?.slice(1)
  return channels && `#${channels.map(channel => Number(channel).toString(16).padStart(2, '0')).join('')}`
}

/** Notes with each element which colours its author has given it. The blue of a link is nobody's choice. */
export function noteColors(root: Element): void {
  if (!root.querySelector(WORD_PROCESSORS)) return
  for (const element of root.querySelectorAll<HTMLElement>(
    'font[color], [style*="color" i], [style*="background" i]',
  )) {
    if (element.closest('a')) continue
    const { backgroundColor, color } = element.style
    const text = documentColorOf(color || (element.getAttribute('color') ?? ''))
    const ground = documentColorOf(backgroundColor)
    if (text) element.dataset.textColor = text
    if (ground) element.dataset.backgroundColor = ground
  }
}
