import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { acceptSignOutCallbackUrl, buildSignOutStartUrl, takeCompletedSignOut } from './browser-sign-out.ts'
import { acceptSignInCallbackUrl, createLoginChallenge, takeAcceptedLoginCode } from './login-challenge.ts'

beforeEach(() => {
  vi.stubEnv('CORVANA_CLOUD_SITE_URL', 'https://corvana.test/')
  vi.useFakeTimers()
})
afterEach(() => {
  vi.unstubAllEnvs()
  vi.useRealTimers()
})

const CODE = 'c'.repeat(40)

test('a sign-in link is taken once, and only when nothing about it is unusual', () => {
  const challenge = createLoginChallenge()
  const link = `corvana://auth?code=${CODE}&challenge=${challenge}`
  const refused = [
    link.replace('corvana:', 'https:'),
    link.replace('auth?', 'auth-logout?'),
    link.replace('auth?', 'auth/x?'),
    link.replace('auth?', 'auth:80?'),
    link.replace('auth?', 'me@auth?'),
    `${link}&more=1`,
    `${link}&code=${CODE}`,
    link.replace(CODE, CODE.slice(0, 31)),
    link.replace(CODE, `${CODE}%20`),
    `${link}x`,
    `corvana://auth?code=${CODE}&challenge=${'x'.repeat(43)}`,
    'corvana://',
  ]
  expect(refused.filter(acceptSignInCallbackUrl)).toEqual([])
  expect(takeAcceptedLoginCode()).toBeUndefined()
  expect(acceptSignInCallbackUrl(link.replace('auth?', 'auth/?'))).toBe(true)
  expect(takeAcceptedLoginCode()?.code).toBe(CODE)
  expect(acceptSignInCallbackUrl(link)).toBe(false)
})

test('a sign-out link counts for ten minutes, and once', () => {
  const begin = () => {
    const page = new URL(buildSignOutStartUrl('https://id.test/v2/logout'))
    const nonce = new URLSearchParams(page.hash.slice(1)).get('nonce')
    return `corvana://auth-logout?nonce=${nonce}`
  }
  const late = begin()
  vi.advanceTimersByTime(11 * 60 * 1000)
  expect(acceptSignOutCallbackUrl(late)).toBe(false)

  const link = begin()
  expect([late, `${link}#`, `${link}&more=1`, `${link}x`].filter(acceptSignOutCallbackUrl)).toEqual([])
  expect(takeCompletedSignOut()).toBe(false)
  expect(acceptSignOutCallbackUrl(link)).toBe(true)
  expect(acceptSignOutCallbackUrl(link)).toBe(false)
  expect([takeCompletedSignOut(), takeCompletedSignOut()]).toEqual([true, false])
})
