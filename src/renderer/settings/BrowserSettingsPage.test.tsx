/*
 * Renders the browser settings page against a faked `ipc` client and follows one failed removal
 * through the history view and back to the settings.
 */
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

/**
 * `vi.mock` is moved to the top of the module, before ordinary constants exist. `vi.hoisted` moves
 * these fakes up with it, so the factory can use them.
 */
const browser = vi.hoisted(() => ({ listHistory: vi.fn(), removeHistoryEntry: vi.fn() }))
vi.mock('../base/ipc.ts', () => ({ ipc: { client: { browser } } }))

const { BrowserSettingsPage } = await import('./BrowserSettingsPage.tsx')

let root: Root
beforeEach(() => {
  // Tells React that updates are wrapped in `act`; without it React warns about the environment.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(() => act(() => root.unmount()))

/**
 * Finds a button by its `aria-label` or, without one, by its text, and throws if there is none.
 * The async `act` also lets the promises started by the click settle before the test goes on.
 */
const press = (name: string) =>
  act(async () => {
    const buttons = [...document.querySelectorAll('button')]
    buttons.find(button => (button.getAttribute('aria-label') ?? button.textContent) === name)!.click()
  })

it('brings a page back that could not be removed, and says so where the user returns to', async () => {
  const entry = { title: '', url: 'https://a.example:8080/b', visitCount: 1, visitedAt: 'no date' }
  // The second entry differs in its address, so removing the first leaves it in place.
  browser.listHistory.mockResolvedValue([entry, { ...entry, title: 'Other', url: 'no address' }])
  browser.removeHistoryEntry.mockRejectedValue(new Error('The disk is full.'))
  await act(async () => root.render(<BrowserSettingsPage />))
  await press('Manage')
  expect(document.body.textContent).toContain('a.example:8080a.example:8080 · ')
  await press('Remove https://a.example:8080/b')
  // Two buttons mean the rejected entry is back; without the rollback there would be one.
  expect(document.querySelectorAll('[aria-label^="Remove "]')).toHaveLength(2)
  await press('Back to browser settings')
  expect(document.body.textContent).toContain('Could not remove that page. Please try again.')
})
