import { expect, it } from 'vitest'
import { failedPage, loadingPage } from './page-load.ts'

const url = 'http://localhost:3000/'
const reset = { code: -101, description: 'ERR_CONNECTION_RESET', url }

it('tries twice again when the connection broke, and then says so for good', () => {
  const first = failedPage(loadingPage(url, { allowed: true, done: 0 }), reset, 1000)
  expect(first.retryAfterMs).toBe(500)
  expect(first.load.loadError).toMatchObject({ retryAt: 1500, retryAttempt: 1, retryLimit: 2 })
  const second = failedPage(loadingPage(url, first.load.retries), reset, 1500)
  expect(second.retryAfterMs).toBe(2000)
  expect(second.load.loadError).toMatchObject({ retryAt: 3500, retryAttempt: 2 })
  const third = failedPage(loadingPage(url, second.load.retries), reset, 3500)
  expect(third).toMatchObject({ load: { isLoading: false, loadError: reset } })
  expect(third.retryAfterMs).toBeUndefined()
  expect(third.load.loadError).not.toHaveProperty('retryAt')
})

it.each([
  ['a link in the page', loadingPage(url), reset],
  [
    'an address that nobody has',
    loadingPage(url, { allowed: true, done: 0 }),
    { ...reset, description: 'ERR_NAME_NOT_RESOLVED' },
  ],
])('does not try %s again by itself', (_what, load, failure) => {
  expect(failedPage(load, failure, 0).retryAfterMs).toBeUndefined()
})
