import { expect, test } from 'vitest'
import { acceptRpcPortMessage, expectedOfferOrigin } from './rpc-port-offer.ts'

const offer = {
  alreadyForwarded: false,
  data: 'start-orpc-server',
  isFromOwnWindow: true,
  origin: 'null',
  expectedOrigin: 'null',
  portCount: 1,
}

test.each([
  ['the page’s own offer', {}, true],
  ['a second offer of the same page load', { alreadyForwarded: true }, false],
  ['another message', { data: 'start' }, false],
  ['an offer from a frame', { isFromOwnWindow: false }, false],
  ['an offer from another origin', { origin: 'https://example.com' }, false],
  ['an offer without a port', { portCount: 0 }, false],
  ['an offer with two ports', { portCount: 2 }, false],
])('%s', (_name, change, accepted) => {
  expect(acceptRpcPortMessage({ ...offer, ...change })).toBe(accepted)
})

test('a page from a file posts without an origin', () => {
  expect(expectedOfferOrigin({ protocol: 'file:', origin: 'file://' })).toBe('null')
  expect(expectedOfferOrigin({ protocol: 'http:', origin: 'http://app' })).toBe('http://app')
})
