import type { StoreSnapshot } from '@tldraw/store'
import type { TLRecord } from '@tldraw/tlschema'
import { allowFonts, createCanvasSchema, fontsOf } from './schema.ts'
import { migrateCanvasSnapshot, storedCanvasOf } from './snapshot.ts'

/** The canvas of a file from outside, repaired. Undefined when the page could not show it. */
export function readImportedCanvas(value: unknown): unknown {
  const canvas = storedCanvasOf(value)
  if (!canvas) return undefined
  // Any text may name a font: whoever opens the canvas may have it.
  allowFonts(fontsOf(canvas.document.store))
  const schema = createCanvasSchema()
  try {
    const migrated = schema.migrateStoreSnapshot(canvas.document as unknown as StoreSnapshot<TLRecord>)
    if (migrated.type === 'error') return undefined
    for (const record of Object.values(migrated.value)) schema.types[record.typeName].validate(record)
    return migrateCanvasSnapshot(value)
  } catch {
    return undefined
  }
}
