import { setMarkdownTitle } from '../document/index.ts'
import { isRecord } from '../unknown-values.ts'
import type { TabKind } from '../workspace-record.ts'

/** A note and a table have their title in what is stored of them, too, and would bring the old one back when they open. */
export function withStoredTitle(kind: TabKind, data: unknown, title: string): unknown {
  if (kind === 'document' && typeof data === 'string') return setMarkdownTitle(data, title)
  if (kind !== 'multi-table' || !isRecord(data) || !isRecord(data.document)) return data
  return { ...data, document: { ...data.document, title } }
}
