import { isRecord } from '../unknown-values.ts'
import { splitFrontMatter } from './front-matter.ts'
import { markdownDigest } from './markdown-digest.ts'

/**
 * What Markdown has no place for is kept in two comments at the end of a document. Each names the digest of the text
 * above it: after an edit elsewhere the comment no longer fits and is dropped.
 */

const WIDTHS_PREFIX = '<!-- corvana-document-table-widths:'
const COLORS_PREFIX = '<!-- corvana-document-color-state:'

/** A column's width in pixels, or null where it has none. */
export type ColumnWidth = number | null

export interface DocumentTableWidthState {
  markdownDigest: string
  /** One list for each table, in document order. */
  tables: ColumnWidth[][]
  version: 1
}

export interface DocumentColorState {
  /** A sparse copy of the block list, holding colours, alignments and media widths alone. */
  colors: unknown
  markdownDigest: string
  version: 2
}

export interface StoredDocumentParts {
  /** The Markdown itself, with LF line ends. */
  body: string
  /** Present when the widths belong to this body. */
  tableWidths?: ColumnWidth[][]
  /** Present when the colours belong to this body. */
  colors?: unknown
}

export function isColumnWidth(value: unknown): value is number {
  return typeof value === 'number' && value > 0 && value <= 10_000
}

/** Takes a document without its front matter apart. */
export function splitTrailers(text: string): StoredDocumentParts {
  // Git on Windows turns every line end into CRLF; the digests are those of the text as it was written.
  const lines = text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text
  const colorTrailer = cutTrailer(lines, COLORS_PREFIX)
  const widthTrailer = cutTrailer(colorTrailer.text, WIDTHS_PREFIX)
  const parts: StoredDocumentParts = { body: widthTrailer.text }
  const widthState = decodeState(widthTrailer.payload)
  if (
    widthState?.version === 1 &&
    isWidthList(widthState.tables) &&
    coversText(widthState, widthTrailer.text)
  ) {
    parts.tableWidths = widthState.tables
  }
  const colorState = decodeState(colorTrailer.payload)
  if (colorState?.version === 2 && 'colors' in colorState && coversText(colorState, colorTrailer.text)) {
    parts.colors = colorState.colors
  }
  return parts
}

/** Puts the trailers that are needed under a body that ends with a line feed. */
export function appendTrailers(body: string, tables: ColumnWidth[][], colors: unknown): string {
  let text = body
  if (tables.some(columns => columns.some(width => width !== null))) {
    const state: DocumentTableWidthState = { markdownDigest: markdownDigest(text), tables, version: 1 }
    text += `${WIDTHS_PREFIX}${encodeURIComponent(JSON.stringify(state))} -->\n`
  }
  if (colors != null) {
    const state: DocumentColorState = { colors, markdownDigest: markdownDigest(text), version: 2 }
    text += `${COLORS_PREFIX}${encodeURIComponent(JSON.stringify(state))} -->\n`
  }
  return text
}

/** What a reader outside the editor wants of a stored document: its Markdown alone. */
export function storedDocumentBody(markdown: string): string {
  return splitTrailers(splitFrontMatter(markdown).body).body
}

function cutTrailer(text: string, prefix: string): { text: string; payload?: string } {
  const start = text.lastIndexOf(prefix)
  if (start === -1) return { text }
  const payload = /^(\S+) -->\s*$/.exec(text.slice(start + prefix.length))?.[1]
  return payload === undefined ? { text } : { text: text.slice(0, start), payload }
}

function decodeState(payload: string | undefined): Record<string, unknown> | undefined {
  if (payload === undefined) return undefined
  try {
    const state: unknown = JSON.parse(decodeURIComponent(payload))
    return isRecord(state) ? state : undefined
  } catch {
    // A damaged trailer counts as none: the text is whole without it.
    return undefined
  }
}

function isWidthList(value: unknown): value is ColumnWidth[][] {
  return (
    Array.isArray(value) &&
    value.every(
      columns => Array.isArray(columns) && columns.every(width => width === null || isColumnWidth(width)),
    )
  )
}

function coversText(state: Record<string, unknown>, text: string): boolean {
  // A byte order mark is no part of the text.
  return state.markdownDigest === markdownDigest(text.replace(/^\ufeff/, ''))
}
