import { ExternalHyperlink, type IRunOptions, type ParagraphChild } from 'docx'
import { pictureKey } from '../../../shared/document/export-snapshot.ts'
import type { MarkStyle } from '../../../shared/document/index.ts'
import { isRecord, membersOf } from '../../../shared/unknown-values.ts'
import { CODE_FONT, colorOf, fill, fontOf, LINK_COLOR, TEXT_COLOR, TEXT_SIZE } from './looks.ts'
import { type LoadedImages, pictureRun } from './pictures.ts'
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

export function inlineRuns(content: unknown, base: BaseLook, images: LoadedImages): ParagraphChild[] {
  const items = typeof content === 'string' ? [{ text: content, type: 'text' }] : listOf(content)
  return items.filter(isRecord).flatMap(item => {
    const props = membersOf(item.props)
    const link = textOf(item.href) || textOf(props.href)
    const look = link ? { ...base, color: LINK_COLOR, underline: true } : base
    const image = item.type === 'inlineImage' && images.get(pictureKey(props))
    let runs = image ? [pictureRun(image, textOf(props.name))] : styledRuns(item, look)
    if (item.type === 'link') runs = inlineRuns(item.content, look, images)
    return isWebLink(link) ? [new ExternalHyperlink({ children: runs, link })] : runs
  })
}

/** What an item reads as. A formula within a line is told by its source, a picture that isn't there by its name. */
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
