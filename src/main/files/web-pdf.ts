/*
 * Fetches an address with the helper for public requests and returns the bytes of the answer, if
 * they are a PDF. Another status, no content or content without the PDF mark ends in one and the
 * same error for the user.
 */
import { type PublicRequestOptions, readBody, requestPublicUrl } from '../base/public-request.ts'
import { UserError } from '../base/user-error.ts'

const MAX_PDF_BYTES = 32 * 1024 * 1024

/** A PDF of the public web that a document shows. */
export async function readWebPdf(
  url: string,
  options?: PublicRequestOptions,
): Promise<Uint8Array<ArrayBuffer>> {
  const response = await requestPublicUrl(url, options)
  const content = await readBody(response, { maxBytes: MAX_PDF_BYTES, whole: true })
  // The mark need not come first, but all five characters must lie within the first 1024 bytes: at
  // offset 1019 it is found, at 1020 it is not.
  if (response.statusCode !== 200 || !content?.subarray(0, 1024).includes('%PDF-')) {
    throw new UserError('There is no PDF file at this address.')
  }
  // The copy has an `ArrayBuffer` of its own, as the return type promises; a `Buffer` may be a
  // view of a larger one.
  return new Uint8Array(content)
}
