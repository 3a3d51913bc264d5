/*
 * Reads a table and tells how much had to be done to it. Readers are tried from the most exact to
 * the most forgiving, first the current check, then the migrations, then the recovery of unknown
 * field types, and the first document found decides the kind. Stored text only adds the JSON step
 * in front.
 */
import type { MultiTableDocument } from './document.ts'
import { checkMultiTableDocument } from './document-check.ts'
import { migrateMislabeledV3, migrateMultiTableV1, migrateMultiTableV2 } from './legacy-document.ts'
import { recoverUnknownFieldTypes } from './unknown-field-types.ts'

export type MultiTableParseOutcome =
  | { kind: 'valid' | 'migrated' | 'recovered'; document: MultiTableDocument }
  | { kind: 'invalid'; error: 'Invalid multi-table JSON.' | 'Unsupported multi-table document.' }

/** Reads the stored text of a document of any version. */
export function parseMultiTableDocument(text: string): MultiTableParseOutcome {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    return { kind: 'invalid', error: 'Invalid multi-table JSON.' }
  }
  return readMultiTableDocument(value)
}

/** The same for a document that is already parsed, such as the one in a `.table` file. */
export function readMultiTableDocument(value: unknown): MultiTableParseOutcome {
  const current = checkMultiTableDocument(value).document
  if (current) return { kind: 'valid', document: current }
  // At most one of these can succeed, as they ask for version 1, 2 and 3. They must follow the
  // current check, so that a proper version 3 is never relabelled.
  const migrated = migrateMultiTableV1(value) ?? migrateMultiTableV2(value) ?? migrateMislabeledV3(value)
  if (migrated) return { kind: 'migrated', document: migrated }
  const recovered = recoverUnknownFieldTypes(value)
  if (recovered) return { kind: 'recovered', document: recovered }
  return { kind: 'invalid', error: 'Unsupported multi-table document.' }
}

export function parseMultiTableDocumentStrict(text: string): MultiTableDocument {
  const outcome = parseMultiTableDocument(text)
  if (outcome.kind === 'invalid') throw new Error('Unsupported multi-table document.')
  return outcome.document
}
