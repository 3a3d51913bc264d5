/*
 * Checks that an address from offerToPage yields its bytes and media type through serveText once,
 * and a 404 after that.
 */
import { expect, it } from 'vitest'
import { offerToPage, serveText } from './text-offers.ts'

it('hands over what is too large for a call, byte by byte and once', async () => {
  // Values wrap at 256, so the 300 entries contain every possible byte.
  const content = Uint8Array.from({ length: 300 }, (_, index) => index)
  const address = offerToPage(content, 'application/pdf')
  const answer = await serveText(new Request(address))
  expect(answer.headers.get('content-type')).toBe('application/pdf')
  expect(new Uint8Array(await answer.arrayBuffer())).toEqual(content)
  expect((await serveText(new Request(address))).status).toBe(404)
})
