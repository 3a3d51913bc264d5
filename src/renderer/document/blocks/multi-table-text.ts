import type { Versions } from '../../../shared/merge-lists.ts'
import { parseMultiTableDocument, serializeMultiTableDocument } from '../../../shared/multi-table/index.ts'
import { mergeTables } from '../../multi-table/index.ts'

export const MULTI_TABLE_LANGUAGE = 'multitable'

/**
 * Texts in that form, the last ones. With each save of a document the tables around a change are read, and most are as
 * they were.
 */
let canonical: readonly string[] = []
const MAX_CANONICAL = 8

/** The one written form of a table; text that is no table of today's version stays for the view to handle. */
export function canonicalMultiTableText(text: string): string {
  // In Markdown the last line end belongs to the fence around it.
  const known = canonical.find(one => one.length - text.length <= 1 && one.startsWith(text))
  if (known !== undefined) return known
  const outcome = parseMultiTableDocument(text)
  return outcome.kind === 'valid' ? rememberCanonical(serializeMultiTableDocument(outcome.document)) : text
}

/** For a text that was just written in that form. */
export function rememberCanonical(text: string): string {
  if (!canonical.includes(text)) canonical = [text, ...canonical].slice(0, MAX_CANONICAL)
  return text
}

/** What two people have made of one table. Nothing where one of the texts is none. */
export function mergeMultiTableTexts(texts: Versions<string>): string | undefined {
  const [base, mine, theirs] = [texts.base, texts.mine, texts.theirs].map(parseMultiTableDocument)
  if (base!.kind !== 'valid' || mine!.kind !== 'valid' || theirs!.kind !== 'valid') return undefined
  return serializeMultiTableDocument(
    mergeTables({ base: base!.document, mine: mine!.document, theirs: theirs!.document }),
  )
}
