/*
 * Checks which links lead to an announcement and when it is made, using two mock acceptors and a
 * page whose readiness the tests control.
 */
import { expect, test, vi } from 'vitest'
import { DeepLinks, deepLinkIn } from './deep-links.ts'

function links(pageListens: boolean) {
  // An object rather than a bare boolean, so that a test can let the page start listening after
  // links have been opened.
  const page = { listens: pageListens }
  const announced = vi.fn()
  const signIn = vi.fn((url: string) => url.startsWith('corvana://auth?'))
  const signOut = vi.fn((url: string) => url.startsWith('corvana://auth-logout?'))
  const deepLinks = new DeepLinks([signIn, signOut], () => {
    if (page.listens) announced()
    return page.listens
  })
  return { deepLinks, page, announced, signOut }
}

test('what nobody waits for is not announced', () => {
  const { deepLinks, announced, signOut } = links(true)
  deepLinks.open('corvana://nonsense')
  expect(signOut).toHaveBeenCalledWith('corvana://nonsense')
  expect(announced).not.toHaveBeenCalled()
  deepLinks.open('corvana://auth?code=1')
  expect(announced).toHaveBeenCalledOnce()
})

test('links that come before the page are announced once, when it has loaded', () => {
  const { deepLinks, page, announced } = links(false)
  deepLinks.open('corvana://auth?code=1')
  deepLinks.open('corvana://auth-logout?nonce=2')
  page.listens = true
  // The first call uses up the pending mark and the second finds none, so two links and two loads
  // make one announcement.
  deepLinks.pageLoaded()
  deepLinks.pageLoaded()
  expect(announced).toHaveBeenCalledOnce()
})

test('the link is found among a command line’s words', () => {
  expect(deepLinkIn(['/app', '--flag', 'corvana://auth?code=1', 'corvana://b'])).toBe('corvana://auth?code=1')
  // The scheme must begin the word; here it stands only inside another address.
  expect(deepLinkIn(['/app', 'https://corvana://'])).toBeUndefined()
})
