import type { TLRecord, TLSessionStateSnapshot, TLStore } from 'tldraw'
import { canvasFile, canvasFileText } from '../../shared/canvas/snapshot.ts'

type Layout = 'indented' | 'short'

/** Records are replaced and never changed, so each is written once, however often its canvas is saved. */
const written: Record<Layout, WeakMap<TLRecord, string>> = { indented: new WeakMap(), short: new WeakMap() }

/** What stands before a record in the file of a canvas. */
const INDENT = ' '.repeat(8)

function textOf(record: TLRecord, layout: Layout): string {
  const known = written[layout].get(record)
  if (known !== undefined) return known
  const id = JSON.stringify(record.id)
  const text =
    layout === 'short'
      ? `${id}:${JSON.stringify(record)}`
      : `\n${INDENT}${id}: ${JSON.stringify(record, null, 2).replaceAll('\n', `\n${INDENT}`)}`
  written[layout].set(record, text)
  return text
}

/**
 * The same as the text of the kit's `getSnapshot`, in a fraction of the time: whoever draws on a large canvas would notice
 * each save.
 */
export function canvasText(
  store: TLStore,
  session: TLSessionStateSnapshot | null | undefined,
  format: 'file' | 'live' | 'task',
): string {
  const layout = format === 'file' ? 'indented' : 'short'
  const records = store
    .allRecords()
    .filter(({ typeName }) => store.scopedTypes.document.has(typeName))
    .map(record => textOf(record, layout))
  const frame = { document: { store: {}, schema: store.schema.serialize() }, session }
  const text =
    format === 'file' ? canvasFileText(frame) : JSON.stringify(format === 'live' ? canvasFile(frame) : frame)
  // Nothing before the records holds anything of the user's.
  const [place] = /"store": ?\{/.exec(text)!
  const start = text.indexOf(place) + place.length
  // Joined in one go: each further copy of so long a text is one more that whoever draws has to see cleared away.
  records[0] = text.slice(0, start) + (records[0] ?? '')
  records[records.length - 1] += (format === 'file' ? `\n${INDENT.slice(2)}` : '') + text.slice(start)
  return records.join(',')
}
