import { isUtf8 } from 'node:buffer'
import { stat } from 'node:fs/promises'
import { readFileBytes } from '../base/read-file.ts'
import { UserError } from '../base/user-error.ts'

/** More than this keeps a page busy for seconds, and some ten times more than it can hold. */
const MAX_TEXT_BYTES = 10 * 1024 * 1024

/** Whether a document can be opened. One that has grown while it was open is read and saved on. */
export function isEditable(bytes: number): boolean {
  return bytes <= MAX_TEXT_BYTES
}

export function assertEditable(bytes: number): void {
  if (isEditable(bytes)) return
  throw new UserError('It is longer than 10 MB, which is more than can be edited here.', {
    code: 'PAYLOAD_TOO_LARGE',
  })
}

/** A file's text to be looked at, in whatever encoding it was written. */
export async function readPreviewText(filePath: string): Promise<string> {
  if ((await stat(filePath)).size > MAX_TEXT_BYTES) {
    throw new UserError('This file is too large to preview.', { code: 'PAYLOAD_TOO_LARGE' })
  }
  const content = await readFileBytes(filePath, { isChecked: true })
  return new TextDecoder(encodingOf(content)).decode(content)
}

function encodingOf(content: Uint8Array): string {
  const [first, second] = content
  if (first === 0xff && second === 0xfe) return 'utf-16le'
  if (first === 0xfe && second === 0xff) return 'utf-16be'
  // What is no text shows at least the words in it.
  return isUtf8(content) || content.includes(0) ? 'utf-8' : 'windows-1252'
}
