import { expect, test, vi } from 'vitest'
import { guardPagePermissions } from './page-permissions.ts'

const pages = vi.hoisted(() => ({
  setDevicePermissionHandler: vi.fn(),
  setPermissionCheckHandler: vi.fn(),
  setPermissionRequestHandler: vi.fn(),
}))
vi.mock('electron', () => ({ session: { defaultSession: pages } }))

test.each([
  ['openExternal', { externalURL: 'search-ms:query=a' }, false],
  ['openExternal', {}, false],
  ['openExternal', { externalURL: 'mailto:ann@example.com', isMainFrame: false }, true],
  ['clipboard-read', { isMainFrame: true }, true],
  ['clipboard-read', { isMainFrame: false }, false],
  ['media', { isMainFrame: true }, false],
])('a page that asks for %s with %o', (permission, details, isAllowed) => {
  guardPagePermissions()
  const answer = vi.fn()
  pages.setPermissionRequestHandler.mock.lastCall![0]({}, permission, answer, details)
  expect(answer).toHaveBeenCalledExactlyOnceWith(isAllowed)
})
