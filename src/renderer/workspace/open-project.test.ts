import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { WorkspaceRecord } from '../../shared/workspace-record.ts'

const main = vi.hoisted(() => ({ answer: (_session: object) => {}, hasHung: false }))
const shown = vi.hoisted(() => vi.fn(async () => {}))
const saved = vi.hoisted(() => vi.fn(async () => {}))

vi.mock('../base/ipc.ts', () => ({
  ipc: {
    client: {
      app: { takeHang: async () => main.hasHung },
      canvasStorage: { readWorkspace: async () => null, saveWorkspace: saved },
      workspace: {
        restoreStartupWorkspaceSession: () =>
          new Promise(resolve => {
            main.answer = resolve
          }),
        setCurrentWorkspace: async () => ({}),
      },
    },
  },
}))
vi.mock('./workspace-route.ts', () => ({
  currentCanvasSearch: () => ({}),
  returnToWorkspace: async () => {},
  showCanvas: shown,
}))

const { openAndShowWorkspace, restoreStartupWorkspace } = await import('./open-project.ts')
const { getWorkspace } = await import('./workspace-store.ts')

const workspace: WorkspaceRecord = { activeTabId: null, layout: {}, schemaVersion: 1 }
const slow = { project: { projectId: 'slow', workspacePath: '/slow' }, status: 'ready', workspace }

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it("shows Home while the folder of the last project doesn't answer, and the project as soon as it does", async () => {
  const told: (string | undefined)[] = []
  const restored = restoreStartupWorkspace(message => told.push(message))
  await vi.advanceTimersByTimeAsync(9_999)
  expect(getWorkspace()).toBeUndefined()
  await vi.advanceTimersByTimeAsync(1)
  expect(getWorkspace()).toBeNull()
  expect(told).toEqual([expect.stringContaining("doesn't answer yet")])
  main.answer(slow)
  await restored
  expect(getWorkspace()?.projectId).toBe('slow')
  expect(told.at(-1)).toBeUndefined()
})

it('leaves the user in the project that he has opened instead', async () => {
  const restored = restoreStartupWorkspace(() => {})
  await vi.advanceTimersByTimeAsync(10_000)
  await openAndShowWorkspace({ projectId: 'other', rootPath: '/other' }).catch(() => {})
  const shown = getWorkspace()
  main.answer(slow)
  await restored
  expect(getWorkspace()).toBe(shown)
})

it('begins with a new Task after the last one has made the window hang', async () => {
  main.hasHung = true
  const restored = restoreStartupWorkspace(() => {})
  const tabs = [{ id: 'heavy', kind: 'canvas', title: 'Heavy' }]
  main.answer({ ...slow, workspace: { ...workspace, activeTabId: 'heavy', tabs } })
  await restored
  const search = { projectId: 'slow', sidebarPage: 'new-task' }
  expect(shown).toHaveBeenLastCalledWith(search)
  // So does the next start, however soon this one ends.
  await vi.advanceTimersByTimeAsync(0)
  const record = expect.objectContaining({ activeTabId: null })
  expect(saved).toHaveBeenCalledWith(expect.objectContaining({ projectId: 'slow', workspace: record }))
})
