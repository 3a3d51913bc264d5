import { expect, it } from 'vitest'
import type { TabKind, WorkspaceTab } from '../../shared/workspace-record.ts'
import { chatWidthBounds, computeResizedPanelWidth } from '../surface/panel-widths.ts'
import { pickChatAttachmentFiles } from '../workspace/chat-scopes.ts'
import { groupTabsIntoPageScopes } from './page-scopes.ts'

it('gives loose Tasks pages of their own, and the Tasks of a group the page of its first chat', () => {
  const tab = (id: string, kind: TabKind): WorkspaceTab => ({ id, kind, projectId: 'p', title: id })
  const pages = groupTabsIntoPageScopes({
    projectId: 'p',
    workspaceGroups: [{ id: 'g', tabIds: ['a', 'd', 'b'], title: 'g' }],
    workspaceTabs: [
      tab('a', 'agent'),
      tab('d', 'document'),
      tab('b', 'agent'),
      tab('c', 'browser'),
      tab('n', 'new-tab'),
    ],
  })
  expect(pages.map(page => [page.key, page.tabs.map(tab => tab.id).join(), page.scopeId])).toEqual([
    ['["agent-task","p","a"]', 'a,d', '["group","p","g"]'],
    ['["agent-task","p","b"]', 'b', undefined],
    ['["tab","p","c"]', 'c', '["tab","p","c"]'],
    ['["tab","p","n"]', 'n', undefined],
  ])
})

it('hands only whole images and PDFs to the chat', () => {
  const file = (mediaType: string, address = mediaType) => ({
    filename: 'a',
    mediaType,
    type: 'file',
    url: `data:${address};base64,AA==`,
  })
  const given = [
    file('image/png'),
    file('application/pdf'),
    file('text/plain'),
    file('image/png', 'text/html'),
    null,
  ]
  expect(pickChatAttachmentFiles(given)).toEqual(given.slice(0, 2))
  expect(pickChatAttachmentFiles('x')).toEqual([])
})

it('holds a side panel at its minimum before it collapses', () => {
  const drag = { collapseThreshold: 200, maxWidth: 640, minWidth: 350, startWidth: 400 }
  expect(computeResizedPanelWidth({ ...drag, delta: 900 })).toBe(640)
  expect(computeResizedPanelWidth({ ...drag, delta: -390 })).toBe(350)
  expect(computeResizedPanelWidth({ ...drag, delta: -240, hasReachedMinimum: true })).toBe(350)
  expect(computeResizedPanelWidth({ ...drag, delta: -260, hasReachedMinimum: true })).toBe(0)
  expect(computeResizedPanelWidth({ ...drag, delta: 5, startWidth: 0 })).toBe(350)
  expect(chatWidthBounds({ sidebarWidth: 260, viewportWidth: 1100 })).toEqual({ min: 350, max: 366 })
})
