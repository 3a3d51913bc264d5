import { expect, test, vi } from 'vitest'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'

const stored = vi.hoisted(() => ({ note: '' }))
vi.mock('../base/ipc.ts', () => ({
  ipc: {
    client: {
      canvasStorage: { readTabData: async () => ({ data: stored.note }), saveWorkspace: async () => true },
    },
  },
}))

const { requestClose } = await import('./close-task.ts')
const { setTerminalRunning } = await import('./running-terminals.ts')
const { getWorkspace, showWorkspace, workspaceFromRecord } = await import('../workspace/workspace-store.ts')

const cases: [string, Omit<WorkspaceTab, 'id' | 'title'>, string | undefined][] = [
  ['a terminal with a living shell', { kind: 'terminal' }, 'terminal'],
  ['a terminal that ran before a restart', { kind: 'terminal', status: 'running' }, undefined],
  ['a web page', { kind: 'browser' }, undefined],
  ['a canvas', { kind: 'canvas' }, 'session-draft'],
  ['a written note', { kind: 'document' }, 'session-draft'],
  ['a file', { kind: 'document', filePath: '/p/a.md' }, 'file-tab'],
]

test.each(cases)('%s closes only once its question is answered', async (_, fields, question) => {
  stored.note = '# t\n\nText\n'
  setTerminalRunning('t', question === 'terminal')
  const openWorkspaceCloseDialog = vi.fn(async (_request: { kind: string }) => 'cancel')
  vi.stubGlobal('browser', { openWorkspaceCloseDialog })
  const tabs = [{ id: 't', title: 't', ...fields }]
  showWorkspace(workspaceFromRecord('p', '/p', { activeTabId: null, layout: {}, schemaVersion: 1, tabs }))

  expect(await requestClose('t')).toBe(question === undefined)
  expect(openWorkspaceCloseDialog.mock.calls.map(([{ kind }]) => kind)).toEqual(question ? [question] : [])
  expect(getWorkspace()!.tabs).toHaveLength(question ? 1 : 0)
  if (!question) return
  openWorkspaceCloseDialog.mockResolvedValue('delete')
  expect(await requestClose('t')).toBe(true)
  expect(getWorkspace()!.tabs).toEqual([])
})
