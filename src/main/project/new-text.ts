import { z } from 'zod'
import { isNotFound } from '../base/file-errors.ts'
import { readFileBytes } from '../base/read-file.ts'
import { UserError } from '../base/user-error.ts'

/** What of a stored text stays before and after the piece that is new, in bytes, and how long it is altogether. */
export const KeptTextSchema = z.object({
  after: z.int().min(0),
  before: z.int().min(0),
  length: z.int().min(0),
})
type KeptText = z.infer<typeof KeptTextSchema>

/** A text to store, or how it follows from the one that is stored. */
export type NewText = string | Buffer | ((stored: Buffer | undefined) => Buffer)

/** Of a long text in which little has changed only that is sent. */
export function newText(piece: string | Buffer, kept: KeptText | undefined): NewText {
  if (!kept) return piece
  return stored => {
    if (stored?.length !== kept.length || kept.before + kept.after > kept.length)
      throw new UserError('Another text is stored than the one that was changed.', {
        code: 'PRECONDITION_FAILED',
      })
    const end = stored.subarray(stored.length - kept.after)
    return Buffer.concat([stored.subarray(0, kept.before), Buffer.from(piece), end])
  }
}

/** The whole text. What is stored is read only where that is a part of it. */
export async function wholeText(
  text: NewText,
  readStored: () => Promise<Buffer | undefined> | Buffer | undefined,
): Promise<Buffer> {
  if (typeof text === 'string') return Buffer.from(text)
  return typeof text === 'function' ? text(await readStored()) : text
}

export async function readIfThere(filePath: string): Promise<Buffer | undefined> {
  return readFileBytes(filePath, { isChecked: true }).catch(error => {
    if (isNotFound(error)) return undefined
    throw error
  })
}
