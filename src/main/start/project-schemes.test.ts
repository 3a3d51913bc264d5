/*
 * Checks how a page's permission request is answered, with electron replaced by mocks so that no
 * real session is needed. Each row gives the permission, the address it is asked for and the
 * expected answer.
 */
import { expect, test, vi } from 'vitest'
import { installProjectSchemes } from './project-schemes.ts'

/**
 * Vitest moves vi.mock above the imports, so an ordinary constant wouldn't exist yet when the
 * factory runs; vi.hoisted moves this one up as well.
 */
const { setPermissionRequestHandler } = vi.hoisted(() => ({ setPermissionRequestHandler: vi.fn() }))
vi.mock('electron', () => ({
  protocol: { handle: vi.fn() },
  session: { defaultSession: { setPermissionRequestHandler } },
}))

test.each([
  ['openExternal', 'search-ms:query=a', false],
  ['openExternal', undefined, false],
  ['openExternal', 'mailto:ann@example.com', true],
  ['fullscreen', undefined, true],
])('a page of the project’s files that asks for %s of %s', (permission, externalURL, isAllowed) => {
  installProjectSchemes()
  const answer = vi.fn()
  setPermissionRequestHandler.mock.lastCall![0]({}, permission, answer, { externalURL })
  expect(answer).toHaveBeenCalledExactlyOnceWith(isAllowed)
})
