import { readFile } from 'node:fs/promises'
import type { z } from 'zod'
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
  const parsed = schema.safeParse(JSON.parse(text))
  if (!parsed.success) throw new InvalidRecordError(filePath, parsed.error)
  return parsed.data
}

/** Whether a record is there and damaged, as against a file that could not be read at all. */
export function isDamagedRecord(error: unknown): boolean {
  return error instanceof SyntaxError || error instanceof InvalidRecordError
}

export class InvalidRecordError extends UserError {
  override name = 'InvalidRecordError'

  constructor(filePath: string, cause: unknown) {
    super(`Invalid JSON data in ${filePath}.`, { cause })
  }
}
