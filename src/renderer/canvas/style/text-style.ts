import type { TLNoteShape, TLShape, TLTheme } from 'tldraw'
import {
  NOTE_BACKGROUND_COLOR_KEY,
  NOTE_TEXT_COLOR_KEY,
  readNoteTextStyle,
  readText,
  type TextAlignment,
} from '../../../shared/canvas/shape-style.ts'
import { type CanvasPalette, hidesBlack } from './color-values.ts'

/** How a text or a note is written, as the user sees it: a scaled text is as large as it looks. */
export interface TextStyleShown {
  font: string
  fontSize: number
  fontWeight: string
  /** Its lines can't be aligned. */
  hasList: boolean
  letterSpacing: number
  lineHeight: number
  textAlign: TextAlignment
}

/** What can change, in the same sizes. */
export type TextStyleChange = Partial<
  Pick<TextStyleShown, 'fontSize' | 'fontWeight' | 'letterSpacing' | 'lineHeight' | 'textAlign'>
>

const TEXT_SIZE_FACTORS: Record<string, number> = { s: 1.125, m: 1.5, l: 2.25, xl: 2.75 }
const NOTE_SIZE_FACTOR = 1.375

/** 1 for a scale that is none. */
export const textScaleOf = ({ scale }: { scale?: number }): number => Math.abs(scale ?? 1) || 1

type Theme = Pick<TLTheme, 'fontSize' | 'lineHeight'>

export function shapeTextStyleForToolbar(
  shape: TLShape,
  sharedFont: string | null,
  { fontSize: base, lineHeight }: Theme,
): TextStyleShown {
  const usual: TextStyleShown = {
    font: sharedFont ?? 'draw',
    fontSize: base,
    fontWeight: '400',
    hasList: false,
    letterSpacing: 0,
    lineHeight,
    textAlign: 'start',
  }
  if (shape.type === 'note') {
    const { align, font } = shape.props
    const textAlign = align === 'start' || align === 'end' ? align : 'middle'
    return { ...usual, font, fontSize: base * NOTE_SIZE_FACTOR, textAlign, ...readNoteTextStyle(shape) }
  }
  if (shape.type !== 'text') return usual
  const { props } = shape
  const scale = textScaleOf(props)
  return {
    font: props.font,
    fontSize: (props.fontSize ?? base * (TEXT_SIZE_FACTORS[props.size] ?? 1)) * scale,
    fontWeight: props.fontWeight ?? usual.fontWeight,
    hasList: hasList(props.richText),
    letterSpacing: (props.letterSpacing ?? 0) * scale,
    lineHeight: props.lineHeight ?? lineHeight,
    textAlign: props.textAlign,
  }
}

/** Words that nobody has coloured are black, or white where that can't be read. */
export function noteTextColor(palette: CanvasPalette, { meta, props }: TLNoteShape): string {
  const chosen = readText(meta, NOTE_TEXT_COLOR_KEY)
  if (chosen !== undefined) return chosen
  const isOnDark = hidesBlack(palette, readText(meta, NOTE_BACKGROUND_COLOR_KEY) ?? 'white')
  return props.labelColor === 'black' && isOnDark ? 'white' : props.labelColor
}

export function hasList(node: unknown): boolean {
  if (typeof node !== 'object' || node === null) return false
  const { content, type } = node as { content?: unknown; type?: string }
  if (type === 'bulletList' || type === 'orderedList') return true
  return Array.isArray(content) && content.some(hasList)
}

/** What the shape stores for a change of what is seen. */
export function unscaledTextChange(change: TextStyleChange, scale: number): TextStyleChange {
  return {
    ...change,
    ...(change.fontSize !== undefined && { fontSize: change.fontSize / scale }),
    ...(change.letterSpacing !== undefined && { letterSpacing: change.letterSpacing / scale }),
  }
}
