import { beforeEach, expect, it, vi } from 'vitest'
import type { ContextItem } from '../../shared/chat-context/context-item.ts'
import { createBrowserContextToolExecutor, resolveBrowserToolOrigin } from './browser-context.ts'

const getPageContext = vi.fn()
beforeEach(() => {
  getPageContext.mockReset()
  vi.stubGlobal('browser', { getPageContext })
})

const page = (tabId: string) => ({
  browserPageLocation: `https://${tabId}.example/`,
  browserPageReadIdentity: `identity of ${tabId}`,
  browserTabId: tabId,
  tabKind: 'browser' as const,
})
const shown = { ...page('shown'), id: 'active', kind: 'active-tab', label: 'Shown' } as ContextItem
const selection = { tabId: 'quoted', text: 'a quote' }
const quoted = {
  ...page('quoted'),
  browserSelectionReference: selection,
  id: 'quote',
  kind: 'browser-selection',
  label: 'Quote',
} as ContextItem

const call = (items: ContextItem[], name: string, args: unknown, stored = [] as (typeof selection)[]) =>
  createBrowserContextToolExecutor({ browserOrigin: resolveBrowserToolOrigin(items, stored) ?? {} })(
    name,
    args,
    { conversationArtifacts: [], signal: new AbortController().signal },
  )

it('reads the page that the selection comes from, else the one that is shown', async () => {
  const context = { headings: ['H'], interactiveElements: [{ label: 'L' }], visibleText: 'T' }
  getPageContext.mockResolvedValue({ context, pageLocation: 'https://a.example/' })
  expect(await call([shown], 'browser_read_page_context', { scope: 'article' })).toMatchObject({
    data: { headings: ['H'], interactiveElements: [], visibleText: 'T' },
    success: true,
  })
  const controls = await call([shown, quoted], 'browser_read_page_context', { scope: 'controls' })
  expect(controls).toMatchObject({ data: { interactiveElements: [{ label: 'L' }] } })
  expect(controls).not.toHaveProperty('data.visibleText')
  expect(getPageContext.mock.calls).toEqual([
    ['shown', 'identity of shown'],
    ['quoted', 'identity of quoted'],
  ])
  expect(await call([quoted], 'browser_read_selection', {})).toMatchObject({ data: { text: 'a quote' } })
})

it.each([
  [
    'unknown arguments',
    [shown],
    [],
    { extra: 1, scope: 'article' },
    'Invalid browser page-context arguments.',
  ],
  [
    'an earlier message, of which only the selection is left',
    [],
    [selection],
    { scope: 'article' },
    'No live browser page is attached to this Agent turn. The persisted selection is still available.',
  ],
  [
    'a page that has changed',
    [shown],
    [],
    { scope: 'article' },
    'The attached browser page changed, is loading, or no longer exposes readable context.',
  ],
])('says why nothing is read: %s', async (_what, items, stored, args, message) => {
  getPageContext.mockResolvedValue(null)
  expect(await call(items, 'browser_read_page_context', args, stored)).toEqual({ message, success: false })
})
