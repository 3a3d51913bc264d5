/** How a canvas is stored. Nothing here needs the canvas kit. */

import { isRecord } from '../unknown-values.ts'

export type PlainRecord = Record<string, unknown>

export interface StoredCanvas {
  document: { schema: PlainRecord; store: PlainRecord }
  /** Where the user looked and what was selected. */
  session?: PlainRecord
}

function isStoreSnapshot(value: unknown): value is StoredCanvas['document'] {
  return (
    isRecord(value) && isRecord(value.schema) && isRecord(value.store) && !hasShapesInThemselves(value.store)
  )
}

/** Whoever looks for the page of such a shape never gets there. */
function hasShapesInThemselves(store: PlainRecord): boolean {
  const walks = new Map<string, number>()
  return Object.keys(store).some((start, walk) => {
    let id: unknown = start
    while (typeof id === 'string') {
      const before = walks.get(id)
      if (before !== undefined) return before === walk
      walks.set(id, walk)
      const record = store[id]
      id = isRecord(record) ? record.parentId : undefined
    }
    return false
  })
}

/** The canvas that a stored value holds, whole or as its records alone. Undefined when it is something else. */
export function storedCanvasOf(value: unknown): StoredCanvas | undefined {
  if (isStoreSnapshot(value)) return { document: value }
  if (!isRecord(value) || !isStoreSnapshot(value.document)) return undefined
  const { document, session } = value
  return isRecord(session) ? { document, session } : { document }
}

/** A file holds the canvas in `data`, beside what it is. Older ones hold nothing else. */
export function unwrapCanvasFile(value: unknown): unknown {
  return isRecord(value) && value.data != null ? value.data : value
}

/** Nothing was ever drawn: a new Task stores `{}`, and a new file only says what it is. */
export function isNewCanvas(value: unknown): boolean {
  return (
    isRecord(value) &&
    Object.keys(value).every(key => ['data', 'type', 'version'].includes(key)) &&
    value.data == null &&
    (value.type === undefined || value.type === 'canvas')
  )
}

export const canvasFile = (snapshot: unknown) => ({ type: 'canvas', version: 1, data: snapshot })

export function canvasFileText(snapshot: unknown): string {
  return `${JSON.stringify(canvasFile(snapshot), null, 2)}\n`
}

const OLD_CARD = { w: 220, h: 88 }
const CARD = { w: 300, h: 300 }

/**
 * Repairs what older versions have stored: cards without a place go, with all that names them, and cards of the old
 * size get today's. Answers the same value when there is nothing to do.
 */
export function migrateCanvasSnapshot<Value>(snapshot: Value): Value {
  if (!isRecord(snapshot) || !isRecord(snapshot.document)) return snapshot
  const { store } = snapshot.document
  if (!isRecord(store)) return snapshot
  const entries = Object.entries(store)
  const cards = entries.filter(([, record]) => isShape(record, 'flow-node')) as [string, PlainRecord][]
  const lost = new Set(
    cards.filter(([, { x, y }]) => !Number.isFinite(x) || !Number.isFinite(y)).map(([key]) => key),
  )
  if (lost.size === 0 && !cards.some(([, card]) => hasOldSize(card))) return snapshot

  const namesLost = (...ids: unknown[]) => ids.some(id => lost.has(String(id)))
  const isKept = ([key, record]: [string, unknown]) => {
    if (lost.has(key)) return false
    if (!isRecord(record)) return true
    if (record.typeName === 'binding') return !namesLost(record.fromId, record.toId)
    if (!isShape(record, 'flow-edge') || !isRecord(record.props)) return true
    return !namesLost(record.props.source, record.props.target)
  }
  const resized = (record: unknown) =>
    isShape(record, 'flow-node') && hasOldSize(record)
      ? { ...record, props: { ...(record.props as PlainRecord), ...CARD } }
      : record
  const repaired = entries.filter(isKept).map(([key, record]) => [key, resized(record)])
  return { ...snapshot, document: { ...snapshot.document, store: Object.fromEntries(repaired) } }
}

function isShape(record: unknown, type: string): record is PlainRecord {
  return isRecord(record) && record.typeName === 'shape' && record.type === type
}

function hasOldSize({ props }: PlainRecord): boolean {
  return isRecord(props) && props.w === OLD_CARD.w && props.h === OLD_CARD.h
}
