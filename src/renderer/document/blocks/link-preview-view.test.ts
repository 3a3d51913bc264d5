/*
 * Checks which title a link view shows after its page's metadata has arrived or failed to. The
 * request is mocked, so no network is needed.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { linkPreviewView } from './link-preview-view.ts'

/**
 * Hoisted because the mock below is moved above the imports and needs this function by then.
 */
const getLinkPreviewMetadata = vi.hoisted(() => vi.fn())
vi.mock('../../base/ipc.ts', () => ({ ipc: { client: { linkPreview: { getLinkPreviewMetadata } } } }))

beforeEach(() => vi.stubGlobal('IntersectionObserver', undefined))

test.each([
  ['a.b', 'Their title'],
  ['', 'Their title'],
  ['Mine', 'Mine'],
])('a link with the title %j shows %j once its page is known', async (title, shown) => {
  getLinkPreviewMetadata.mockResolvedValue({ title: 'Their title' })
  const props = { display: 'card', showPasteAsMenu: false, title, url: `https://a.b/${title}` } as const
  const { destroy, dom } = linkPreviewView({ id: 'link', props }, {})
  // The status sign is removed after the title is set, so its absence marks the end of loading.
  await expect.poll(() => dom.querySelector('[role=status]')).toBeNull()
  expect(dom.querySelector('.document-link-preview__title')?.textContent).toBe(shown)
  destroy()
})

test('a page that can’t be reached is named after its host', async () => {
  getLinkPreviewMetadata.mockRejectedValue(new Error('unreachable'))
  // A mention shows no address, so the whole text is the name alone.
  const props = { display: 'mention', showPasteAsMenu: false, title: '', url: 'https://www.c.d/e' } as const
  const { dom } = linkPreviewView({ id: 'link', props }, {})
  await expect.poll(() => dom.querySelector('[role=status]')).toBeNull()
  expect(dom.textContent).toBe('c.d')
})
