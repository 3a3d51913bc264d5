/*
 * Checks who may open an RPC port and what becomes of the port a window already holds. The first
 * two tests cover how an address and a frame are judged; the others give such judgements to
 * `RpcPortClaims` directly. Ports are plain objects with a spied `close`, so closing can be
 * counted.
 */
import { expect, test, vi } from 'vitest'
import { isSameAppPage } from '../windows/app-page.ts'
import { describeSenderFrame } from '../windows/app-windows.ts'
import { RpcPortClaims } from './rpc-port-claims.ts'

const PAGE = 'file:///app/renderer/index.html'

// For file pages the path must match while query and fragment don't count, and the drive letter's
// case is ignored. For http pages another path on the same host passes, but a longer host that
// merely begins with it does not. A data address doesn't even match itself.
test.each([
  ['file:///app/renderer/index.html?corvanaView=native-image-preview#top', PAGE, true],
  ['file:///app/renderer/other.html', PAGE, false],
  ['file:///D:/app/index.html', 'file:///d:/app/index.html', true],
  ['https://example.com/app/renderer/index.html', PAGE, false],
  ['not an address', PAGE, false],
  ['http://app.localhost/other', 'http://app.localhost/index.html', true],
  ['http://app.localhost.example.com/', 'http://app.localhost/index.html', false],
  ['data:text/html,x', 'data:text/html,x', false],
])('%s as a page of %s', (shown, trusted, same) => {
  expect(isSameAppPage(shown, trusted)).toBe(same)
})

// The frame is compared by identity. A second object with the same address is still a trusted page
// but not top-level, and a missing frame is neither.
test('only the top frame of a window of ours is top-level', () => {
  const mainFrame = { url: PAGE }
  const describe = (senderFrame: { url: string } | null, trustedSender: { mainFrame: unknown } | undefined) =>
    describeSenderFrame({ senderFrame, trustedRendererUrl: PAGE, trustedSender })
  expect(describe(mainFrame, { mainFrame })).toEqual({ isTopLevel: true, isTrustedPage: true })
  expect(describe({ url: PAGE }, { mainFrame })).toEqual({ isTopLevel: false, isTrustedPage: true })
  expect(describe(mainFrame, undefined)).toEqual({ isTopLevel: false, isTrustedPage: true })
  expect(describe(null, { mainFrame })).toEqual({ isTopLevel: false, isTrustedPage: false })
})

const port = () => ({ close: vi.fn() })
const sender = {}
/**
 * An offer that is accepted once a port is added. Both sender fields hold the same object, because
 * `claim` compares them by identity.
 */
const offer = { isTopLevel: true, isTrustedPage: true, portCount: 1, sender, trustedSender: sender }

test.each([
  ['from a window that is not ours', { trustedSender: undefined }],
  ['from a frame', { isTopLevel: false }],
  ['from another page', { isTrustedPage: false }],
  ['with two ports', { portCount: 2 }],
  ['without a port', { port: undefined, portCount: 0 }],
])('an offer %s is refused and leaves the window its port', (_name, change) => {
  const claims = new RpcPortClaims()
  const first = port()
  claims.claim({ ...offer, port: first })
  // The change is spread last, so it can also take the port away. Each refusal must come before
  // the held port is touched, or a bad offer could cut off a working page.
  expect(claims.claim({ ...offer, port: port(), ...change })).toBe(false)
  expect(first.close).not.toHaveBeenCalled()
})

test('a reloaded page’s port replaces the old one, whose late close changes nothing', () => {
  const claims = new RpcPortClaims()
  const [first, second, third] = [port(), port(), port()]
  claims.claim({ ...offer, port: first })
  expect(claims.claim({ ...offer, port: second })).toBe(true)
  expect(first.close).toHaveBeenCalledOnce()
  // The first port is no longer the held one, so its release must do nothing. The third claim then
  // closes the second port, which shows that it was still held.
  expect(claims.release(sender, first)).toBe(false)
  claims.claim({ ...offer, port: third })
  expect(second.close).toHaveBeenCalledOnce()
  expect(claims.release(sender, third)).toBe(true)
})
