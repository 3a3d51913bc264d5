import { parseMultiTableDocument, serializeMultiTableDocument } from '../../../shared/multi-table/index.ts'

export const MULTI_TABLE_LANGUAGE = 'multitable'

/** The one written form of a table; text that is no table of today's version stays for the view to handle. */
export function canonicalMultiTableText(text: string): string {
  const outcome = parseMultiTableDocument(text)
  return outcome.kind === 'valid' ? serializeMultiTableDocument(outcome.document) : text
}
