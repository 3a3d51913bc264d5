import path from 'node:path'
import type { z } from 'zod'
import { renameWhenFree } from './atomic-write.ts'
import { isNotFound } from './file-errors.ts'
import { NotAFileError, readFileText } from './read-file.ts'
import { UserError } from './user-error.ts'

/**
 * A stored record, or undefined when there is none. One that is damaged or too new fails: taking it for absent would
 * overwrite it. `name` is what the user calls it.
 */
export async function readStoredJson<T>(
  filePath: string,
  schema: z.ZodType<T>,
  name = `“${path.basename(filePath)}”`,
): Promise<T | undefined> {
  let text: string
  try {
    text = await readFileText(filePath)
  } catch (error) {
    if (isNotFound(error)) return undefined
    if (error instanceof NotAFileError) throw new InvalidRecordError(filePath, error)
    throw error
  }
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch (error) {
    throw new InvalidRecordError(filePath, error)
  }
  if (isNewerRecord(value)) throw new NewerRecordError(name, value)
  const parsed = schema.safeParse(value)
  if (!parsed.success) throw new InvalidRecordError(filePath, parsed.error)
  return parsed.data
}

/**
 * The same for a file that the application can do without: a damaged one makes way for a new one. It stays beside it
 * under another name. Only for whoever holds the file's lock, or the new one might be moved away.
 */
export async function readOrSetAside<T>(
  filePath: string,
  schema: z.ZodType<T>,
  name?: string,
): Promise<T | undefined> {
  try {
    return await readStoredJson(filePath, schema, name)
  } catch (error) {
    if (!(error instanceof InvalidRecordError)) throw error
    const damaged = `${filePath}.damaged`
    console.warn(`${error.message} It is kept as ${damaged}.`, error.cause)
    await renameWhenFree(filePath, damaged)
    return undefined
  }
}

/** Names the file, because putting it right is up to the user. */
export class InvalidRecordError extends UserError {
  override name = 'InvalidRecordError'

  constructor(filePath: string, cause: unknown) {
    super(`Invalid JSON data in ${filePath}.`, { cause })
  }
}

/** All records still have their first form. */
const KNOWN_VERSION = 1

/** Whether another machine's newer Corvana has left this, or an update that was taken back. */
export function isNewerRecord(record: unknown): record is object {
  if (typeof record !== 'object' || record === null) return false
  // Some files call it the one, some the other.
  return ['schemaVersion', 'version'].some(key => {
    const version: unknown = Reflect.get(record, key)
    return typeof version === 'number' && version > KNOWN_VERSION
  })
}

/** The record is whole, and somebody still works with it: neither a new one nor an older copy may take its place. */
export class NewerRecordError extends UserError {
  override name = 'NewerRecordError'
  /** Not a plain field: a log would show what the user wrote. */
  readonly #record: object

  constructor(name: string, record: object = {}) {
    super(`${name} was saved by a newer version of Corvana. Update Corvana to open it.`, {
      code: 'NEWER_VERSION',
    })
    this.#record = record
  }

  get record(): object {
    return this.#record
  }
}
