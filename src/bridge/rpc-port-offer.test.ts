/*
 * Runs the acceptance rule through a table in which a row names just the fields that differ from
 * an acceptable offer, so that a refusal can be traced to them.
 */
import { expect, test } from 'vitest'
import { acceptRpcPortMessage } from './rpc-port-offer.ts'

/**
 * Passes as it stands. A new condition in the rule needs a field here that meets it, or the
 * refusing rows prove nothing.
 */
const offer = {
  alreadyForwarded: false,
  data: 'start-orpc-server',
  isFromOwnWindow: true,
  origin: 'file://',
  location: { protocol: 'file:', origin: 'file://' },
  portCount: 1,
}
const served = { protocol: 'http:', origin: 'http://app' }

test.each([
  ['the page’s own offer', {}, true],
  ['one of a page whose files have no rights beyond their own', { origin: 'null' }, true],
  ['one of a page that comes from a server', { location: served, origin: 'http://app' }, true],
  ['a second offer of the same page load', { alreadyForwarded: true }, false],
  ['another message', { data: 'start' }, false],
  ['an offer from a frame', { isFromOwnWindow: false }, false],
  ['an offer from another origin', { origin: 'https://example.com' }, false],
  ['one without an origin to a page that has one', { location: served, origin: 'null' }, false],
  ['an offer without a port', { portCount: 0 }, false],
  ['an offer with two ports', { portCount: 2 }, false],
])('%s', (_name, change, accepted) => {
  // Spread last, the row's fields win.
  expect(acceptRpcPortMessage({ ...offer, ...change })).toBe(accepted)
})
