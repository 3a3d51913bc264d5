import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { showWorkspace, workspaceFromRecord } from '../workspace/workspace-store.ts'
import { createGroupToolExecutor } from './group-executor.ts'
import { registerSurfaceToolExecutor } from './surface-executors.ts'
import { type ToolExecutor, toolSuccess } from './tool-executor.ts'

const tabs: WorkspaceTab[] = [
  { id: 'chat', kind: 'agent', title: 'Chat' },
  { id: 'note', kind: 'document', title: 'Note' },
  { id: 'shell', kind: 'terminal', title: 'Shell' },
  { id: 'other', kind: 'document', title: 'Other' },
]
/**
 * Always passes all four tabs, so a shorter `tabIds` takes members out of the group while their
 * tabs stay in the workspace.
 */
function open(tabIds = ['chat', 'note', 'shell']): void {
  const groups = [{ id: 'group', tabIds, title: 'Launch' }]
  const record = { activeTabId: null, groups, layout: {}, schemaVersion: 1 as const, tabs }
  showWorkspace(workspaceFromRecord('atlas', '/atlas', record))
}
const origin = { groupId: 'group', projectId: 'atlas', sourceTabId: 'chat', workspacePath: '/atlas' }
/**
 * The default signal belongs to a controller that nobody holds, so such a call can't be aborted.
 */
const read = (execute: ToolExecutor, workspaceTabId?: string, signal = new AbortController().signal) =>
  execute('blocknote_get_document', { workspaceTabId }, { conversationArtifacts: [], signal })
const mount = (createRunToolExecutor: () => ToolExecutor) =>
  registerSurfaceToolExecutor('atlas', 'note', {
    createRunToolExecutor,
    host: 'resource-tab',
    surface: 'blocknote',
  })

beforeEach(() => {
  vi.useFakeTimers()
  open()
})
afterEach(() => {
  vi.useRealTimers()
  showWorkspace(null)
})

test('a call waits for its editor, and calls run one after another', async () => {
  const execute = createGroupToolExecutor(origin)
  const log: string[] = []
  const editor: ToolExecutor = async (toolName, args) => {
    log.push('start')
    await new Promise(resolve => setTimeout(resolve, 100))
    log.push('end')
    return toolSuccess({ args, toolName }, 'Read.')
  }
  const calls = [read(execute, 'note'), read(execute, 'note')]
  // One second is well under the executor's wait of 10,000 ms, so the first call still waits for
  // an editor and the second for its turn.
  await vi.advanceTimersByTimeAsync(1000)
  expect(log).toEqual([])
  const unmount = mount(() => editor)
  // Two runs of 100 ms fit in this second. If the calls overlapped, the log would read start,
  // start, end, end.
  await vi.advanceTimersByTimeAsync(1000)
  expect(await Promise.all(calls)).toMatchObject([{ data: { args: {} } }, { success: true }])
  expect(log).toEqual(['start', 'end', 'start', 'end'])
  unmount()
})

test('an editor that never comes changes nothing', async () => {
  const answer = read(createGroupToolExecutor(origin), 'note')
  // Exactly the executor's `EDITOR_WAIT_MS`, so the wait runs out here.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await answer).toMatchObject({
    message: 'The group resource editor did not become ready. Its saved content was not changed.',
  })
})

test('a call that is stopped waits no longer for its editor', async () => {
  const run = new AbortController()
  const answer = read(createGroupToolExecutor(origin), 'note', run.signal)
  await vi.advanceTimersByTimeAsync(100)
  run.abort(new Error('Stopped.'))
  expect(await answer).toMatchObject({ message: 'Stopped.' })
  // The abort has to clear the wait's timeout as well, or a timer would still be counted.
  expect(vi.getTimerCount()).toBe(0)
})

test('a Task that leaves the group is out of reach at once', async () => {
  const answer = read(createGroupToolExecutor(origin), 'note')
  await vi.advanceTimersByTimeAsync(100)
  // `note` keeps its tab but leaves the group. The store change alone has to end the wait, as only
  // 200 ms pass in all.
  open(['chat'])
  await vi.advanceTimersByTimeAsync(100)
  expect(await answer).toMatchObject({ message: 'Group resource access was revoked.' })
})

test.each([
  [undefined, 'Select a group resource with workspaceTabId.'],
  ['other', "The resource is no longer in this Run's task group or workspace."],
  ['shell', 'This tool is not supported by the target resource.'],
])('a call for %s is refused', async (tabId, message) => {
  // These calls are refused before the wait for an editor, so the answer comes without moving the
  // clock.
  expect(await read(createGroupToolExecutor(origin), tabId)).toEqual({ message, success: false })
})

test('an editor that is mounted again replaces the one before, whose end changes nothing', async () => {
  const first = mount(() => () => toolSuccess({}, 'First.'))
  const second = mount(() => () => toolSuccess({}, 'Second.'))
  // If this late end removed the second registration, the read below would wait on a clock that
  // nobody moves.
  first()
  expect(await read(createGroupToolExecutor(origin), 'note')).toMatchObject({ message: 'Second.' })
  second()
})
