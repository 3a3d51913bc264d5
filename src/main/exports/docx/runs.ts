import { ExternalHyperlink, type IRunOptions, type ParagraphChild } from 'docx'
import type { MarkStyle } from '../../../shared/document/index.ts'
import { isRecord, membersOf } from '../../../shared/unknown-values.ts'
import { CODE_FONT, colorOf, fill, fontOf, LINK_COLOR, TEXT_COLOR, TEXT_SIZE } from './looks.ts'
import { runLook, textRun } from './written-text.ts'

export type Members = Record<string, unknown>

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

export interface BaseLook {
  bold?: boolean
  color?: string
  /** The styles of headings have looks of their own. */
  isHeading?: boolean
  size: number
  underline?: boolean
}

export const isWebLink = (address: string) => /^https?:\/\//i.test(address)

/** Text runs, with a break wherever the text has a line end. */
export function textRuns(text: string, look: string): ParagraphChild[] {
  return text.split(/\r?\n/).map((line, index) => textRun(line, look, index > 0))
}

export function inlineRuns(content: unknown, base: BaseLook): ParagraphChild[] {
  const items = typeof content === 'string' ? [{ text: content, type: 'text' }] : listOf(content)
  return items.filter(isRecord).flatMap(item => {
    if (item.type !== 'link') return styledRuns(item, base)
    const runs = inlineRuns(item.content, { ...base, color: LINK_COLOR, underline: true })
    const link = textOf(item.href)
    return isWebLink(link) ? [new ExternalHyperlink({ children: runs, link })] : runs
  })
}

/** What an item reads as. A picture or a formula within a line is told by its name. */
export function itemText({ props, text }: Members): string {
  const { caption, expression, name } = membersOf(props)
  return textOf(text) || textOf(expression) || textOf(name) || textOf(caption)
}

function styledRuns(item: Members, base: BaseLook): ParagraphChild[] {
  const text = itemText(item)
  return text ? textRuns(text, lookOfRun(membersOf(item.styles), base)) : []
}

/** Most of a long text has few looks: each is made up once. */
const runLooks = new Map<string, string>()

function lookOfRun(styles: Members, base: BaseLook): string {
  const key = JSON.stringify([styles, base])
  const look = runLooks.get(key) ?? runLook(runOptions(styles, base))
  runLooks.set(key, look)
  return look
}

/** What each mark becomes. Where several stand around the same words, the last one decides. */
const MARK_LOOKS: Readonly<Record<MarkStyle, IRunOptions>> = {
  bold: { bold: true },
  highlight: fill('FFF2A8'),
  italic: { italics: true },
  keyboard: {},
  small: {},
  strike: { strike: true },
  subscript: { subScript: true },
  superscript: { superScript: true },
  underline: { underline: {} },
  code: { color: 'EB5757', font: fontOf(CODE_FONT), ...fill('EEEDEA') },
}

/** Said of headings, too, whose own styles may have them. */
const PLAIN = { bold: false, italics: false, strike: false, subScript: false, superScript: false }

function runOptions(styles: Members, base: BaseLook): IRunOptions {
  const marks = Object.entries(MARK_LOOKS).filter(([style]) => styles[style] === true)
  const color = colorOf(styles.textColor, 'text')
  const look: IRunOptions = {
    ...PLAIN,
    bold: base.bold === true,
    color: base.color ?? TEXT_COLOR,
    size: base.size,
    ...(base.underline && { underline: {} }),
    ...Object.assign({}, ...marks.map(([, markLook]) => markLook)),
    ...(color && { color }),
    ...fill(colorOf(styles.backgroundColor, 'background')),
  }
  return base.isHeading ? look : withoutUsual(look)
}

const USUAL: Readonly<Record<string, unknown>> = { color: TEXT_COLOR, size: TEXT_SIZE }

/**
 * What the document's own style says needs no word: whoever changes that style changes the text, and a long document is
 * written in half the time.
 */
function withoutUsual<Look extends object>(look: Look): Partial<Look> {
  const own = Object.entries(look).filter(([name, value]) => value !== false && value !== USUAL[name])
  return Object.fromEntries(own) as Partial<Look>
}
