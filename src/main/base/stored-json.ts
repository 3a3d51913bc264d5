import { readFile } from 'node:fs/promises'
import type { z } from 'zod'
import { renameWhenFree } from './atomic-write.ts'
import { isNotFound } from './file-errors.ts'
import { UserError } from './user-error.ts'

/** A stored record, or undefined when there is none. A damaged record fails: taking it for absent would overwrite it. */
export async function readStoredJson<T>(filePath: string, schema: z.ZodType<T>): Promise<T | undefined> {
  let text: string
  try {
    text = await readFile(filePath, 'utf8')
  } catch (error) {
    if (isNotFound(error)) return undefined
    throw error
  }
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch (error) {
    throw new InvalidRecordError(filePath, error)
  }
  const parsed = schema.safeParse(value)
  if (!parsed.success) throw new InvalidRecordError(filePath, parsed.error)
  return parsed.data
}

/**
 * The same for a file that the application can do without: a damaged one makes way for a new one. It stays beside it
 * under another name. Only for whoever holds the file's lock, or the new one might be moved away.
 */
export async function readOrSetAside<T>(filePath: string, schema: z.ZodType<T>): Promise<T | undefined> {
  try {
    return await readStoredJson(filePath, schema)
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
