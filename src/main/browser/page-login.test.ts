import type { AuthenticationResponseDetails } from 'electron'
import { expect, test, vi } from 'vitest'
import { keepLogin, PageLogin } from './page-login.ts'

const site = { host: 'site.example', isProxy: false, port: 443, realm: '', scheme: 'basic' }

function ask(login: PageLogin, url: string, details: Partial<AuthenticationResponseDetails> = {}) {
  const answer = vi.fn()
  login.ask({ firstAuthAttempt: true, isRequestForNavigation: true, pid: 1, url, ...details }, site, answer)
  return answer
}

test('what stands in an address is for its own site, once', () => {
  const login = new PageLogin()
  keepLogin('https://ada:50%@site.example/start')
  const other = ask(login, 'https://other.example/')
  expect(other).not.toHaveBeenCalled()
  expect(login.question).toEqual({ host: 'other.example', isRepeated: false, isSecure: true })
  login.leave()
  expect(other).toHaveBeenCalledExactlyOnceWith()
  expect(ask(login, 'https://site.example/')).toHaveBeenCalledExactlyOnceWith('ada', '50%')
  expect(ask(login, 'https://site.example/', { firstAuthAttempt: false })).not.toHaveBeenCalled()
  expect(login.question).toMatchObject({ isRepeated: true })
})

test('an answer reaches the site that asked, and who declines is left alone until the next page', () => {
  const login = new PageLogin()
  const [first, second] = [ask(login, 'http://site.example/'), ask(login, 'http://site.example/data')]
  expect(ask(login, 'http://other.example/')).toHaveBeenCalledExactlyOnceWith()
  login.answer({ password: 'secret', username: 'ada' })
  for (const answer of [first, second]) expect(answer).toHaveBeenCalledExactlyOnceWith('ada', 'secret')

  ask(login, 'http://site.example/')
  login.answer()
  const data = { isRequestForNavigation: false }
  expect(ask(login, 'http://site.example/data', data)).toHaveBeenCalledExactlyOnceWith()
  expect(login.question).toBeUndefined()
  login.leave()
  expect(ask(login, 'http://site.example/data', data)).not.toHaveBeenCalled()
})
