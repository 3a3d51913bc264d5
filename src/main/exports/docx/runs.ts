import { ExternalHyperlink, type IRunOptions, type ParagraphChild } from 'docx'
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

function runOptions(styles: Members, base: BaseLook): IRunOptions {
  const isCode = Boolean(styles.code)
  const ground = colorOf(styles.backgroundColor, 'background')
  const ownFill = isCode ? 'EEEDEA' : styles.highlight ? 'FFF2A8' : undefined
  const ownColor = isCode ? 'EB5757' : (base.color ?? TEXT_COLOR)
  const look = {
    bold: styles.bold === true || base.bold === true,
    color: colorOf(styles.textColor, 'text') ?? ownColor,
    ...(isCode && { font: fontOf(CODE_FONT) }),
    italics: styles.italic === true,
    size: base.size,
    strike: styles.strike === true,
    subScript: styles.subscript === true,
    superScript: styles.superscript === true,
    ...(styles.underline === true || base.underline ? { underline: {} } : {}),
    ...fill(ground ?? ownFill),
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
