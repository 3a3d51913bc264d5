/*
 * Runs followGroupNames on the real workspace store, with a fake clock and a mocked naming
 * request. Each test starts with project p open and one pending group, then changes the workspace
 * or the answer and moves the clock on. It checks when a request goes out and whether its answer
 * reaches the title.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

const generate = vi.fn(
  async (_input: unknown, _options?: { signal: AbortSignal }) =>
    ({ title: 'Launch' }) as { title: string } | null,
)
vi.mock('../base/ipc.ts', () => ({
  ipc: {
    client: { agent: {}, canvasStorage: { saveWorkspace: async () => undefined }, groupNaming: { generate } },
  },
}))
/**
 * Loaded only here: the mock's factory reads generate, which has to be initialised by then.
 */
const { followGroupNames } = await import('./group-naming.ts')
const { queueGroupNamingPrompt } = await import('./group-naming-context.ts')
const { getWorkspace, showWorkspace, updateWorkspace, workspaceFromRecord } = await import(
  '../workspace/workspace-store.ts'
)

const open = (projectId: string) =>
  showWorkspace(
    workspaceFromRecord(projectId, `/${projectId}`, {
      activeTabId: null,
      groups: [{ id: 'g', labelState: 'pending', tabIds: ['a'], title: 'New Task group' }],
      layout: {},
      schemaVersion: 1,
      tabs: [
        { id: 'a', kind: 'document', title: 'Budget' },
        { id: 'b', kind: 'document', title: 'Team' },
      ],
    }),
  )
const title = () => getWorkspace()!.groups[0]!.title

let stop: () => void
beforeEach(() => {
  vi.useFakeTimers()
  generate.mockClear()
  open('p')
  stop = followGroupNames()
})
afterEach(() => {
  stop()
  vi.useRealTimers()
})

test('a group is named once it has settled, and again when it has changed, but not soon', async () => {
  queueGroupNamingPrompt(JSON.stringify(['group', 'p', 'g']), 'Plan the launch')
  await vi.advanceTimersByTimeAsync(4_000)
  // The new member restarts the 5 s wait at 4 s. At 8 s nothing has been asked yet; at 9 s it is.
  updateWorkspace('p', ({ groups }) => ({ groups: [{ ...groups[0]!, tabIds: ['a', 'b'] }] }))
  await vi.advanceTimersByTimeAsync(4_000)
  expect(generate).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(2_000)
  expect(generate.mock.calls[0]![0]).toMatchObject({
    input: { context: ['Budget', 'Team'], prompt: 'Plan the launch' },
  })
  expect(title()).toBe('Launch')

  generate.mockResolvedValue({ title: 'Team' })
  updateWorkspace('p', ({ groups }) => ({ groups: [{ ...groups[0]!, tabIds: ['b'] }] }))
  // The first name came at 9 s, so the 120 s of spacing end at 129 s: after the check at 110 s and
  // before the one at 131 s.
  await vi.advanceTimersByTimeAsync(100_000)
  expect(title()).toBe('Launch')
  await vi.advanceTimersByTimeAsync(21_000)
  expect(title()).toBe('Team')
})

test('a name that comes too late goes nowhere', async () => {
  let answer = (_: { title: string }) => {}
  generate.mockImplementation(() => new Promise(resolve => (answer = resolve)))
  await vi.advanceTimersByTimeAsync(5_000)
  // The request is out already. The open name field makes store drop its answer.
  updateWorkspace('p', () => ({ renameRequest: { id: 'g', kind: 'group' } }))
  answer({ title: 'Late' })
  await vi.advanceTimersByTimeAsync(10)
  expect(title()).toBe('New Task group')

  open('q')
  await vi.advanceTimersByTimeAsync(5_000)
  const signal = generate.mock.calls.at(-1)![1]!.signal
  // The group is called g here too, but the project is part of the key, so the watch of q ends and
  // aborts its request.
  open('r')
  expect(signal.aborted).toBe(true)
  answer({ title: 'Late' })
  await vi.advanceTimersByTimeAsync(10)
  expect(title()).toBe('New Task group')
})

test('what an agent has no name for is not asked again', async () => {
  generate.mockResolvedValue(null)
  await vi.advanceTimersByTimeAsync(600_000)
  // One attempt with its single repetition. Nothing changes afterwards, so ten minutes bring no
  // third call.
  expect(generate).toHaveBeenCalledTimes(2)
})
