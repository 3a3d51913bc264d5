import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { showWorkspace, workspaceFromRecord } from '../../workspace/workspace-store.ts'
import { readScheduledTasks, saveScheduledTasks } from './schedule-store.ts'
import { createScheduleExecutor } from './schedule-tools.ts'

const origin = { projectId: 'atlas', sourceTabId: 'chat', workspacePath: '/atlas' }
const execute = createScheduleExecutor(origin)
const options = { conversationArtifacts: [], signal: new AbortController().signal }
const create = (schedule: object, rest: object = {}) =>
  execute('task_schedule_create', { instructions: 'Summarise', schedule, timezone: 'UTC', ...rest }, options)

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2025-03-03T10:00:00Z'), toFake: ['Date'] })
  localStorage.clear()
  const tabs = [
    { id: 'chat', kind: 'agent' as const, title: 'Chat' },
    { id: 'own', kind: 'agent' as const, scheduledTaskId: 'unknown', title: 'Own' },
  ]
  const record = { schemaVersion: 1 as const, activeTabId: null, groups: [], layout: {}, tabs }
  showWorkspace(workspaceFromRecord('atlas', '/atlas', record))
})
afterEach(() => {
  vi.useRealTimers()
  showWorkspace(null)
})

test('the same work at the same times is scheduled once', async () => {
  const first = await create({ time: '08:00', type: 'weekdays' })
  expect(first).toMatchObject({
    data: { nextRunAt: '2025-03-04T08:00:00.000Z', recurrence: 'Weekdays at 08:00', reused: false },
    message: 'Scheduled task saved. Runs while Corvana is open in this workspace.',
  })
  const again = await create({ time: '08:00', type: 'weekdays' }, { title: 'Another name' })
  expect(again).toMatchObject({ data: { reused: true }, message: expect.stringMatching(/^Existing/) })
  expect(readScheduledTasks('atlas')).toHaveLength(1)
})

test('secrets aren’t stored', async () => {
  const result = await create(
    { minutes: 5, type: 'interval' },
    { instructions: 'Use api_key=abcdef1234567890' },
  )
  expect(result).toMatchObject({ data: { redacted: true } })
  expect(JSON.stringify(localStorage)).not.toContain('abcdef1234567890')
})

test.each([
  [{ type: 'daily' }, /^INVALID_ARGUMENT: Invalid schedule/],
  [{ date: '2025-03-01', time: '08:00', type: 'once' }, /could not be calculated/],
])('%j is refused', async (schedule, message) => {
  expect(await create(schedule)).toMatchObject({ message: expect.stringMatching(message), success: false })
  expect(readScheduledTasks('atlas')).toEqual([])
})

test('only the agent of a task’s own chat confirms its timing, as it was told it', async () => {
  await create({ time: '08:00', type: 'daily' })
  const [task] = readScheduledTasks('atlas')
  saveScheduledTasks('atlas', [{ ...task!, timingReviewPending: true }])
  const args = {
    expectedInstructions: 'Summarise',
    expectedRecurrence: 'Daily at 08:00',
    expectedTimezone: 'UTC',
    id: task!.id,
    schedule: { time: '22:00', type: 'daily' },
  }
  const confirm = (from: string, changed: object = {}) =>
    createScheduleExecutor({ ...origin, sourceTabId: from })(
      'task_schedule_update',
      { ...args, ...changed },
      options,
    )
  expect(await confirm('chat')).toMatchObject({ message: expect.stringContaining('Only the scheduled task') })

  const tabs = [{ id: 'own', kind: 'agent' as const, scheduledTaskId: task!.id, title: 'Own' }]
  const record = { schemaVersion: 1 as const, activeTabId: null, groups: [], layout: {}, tabs }
  showWorkspace(workspaceFromRecord('atlas', '/atlas', record))
  expect(await confirm('own', { expectedRecurrence: 'Daily at 09:00' })).toMatchObject({ success: false })
  expect(await confirm('own')).toMatchObject({ success: true })
  expect(readScheduledTasks('atlas')).toMatchObject([
    { nextRunAt: '2025-03-03T22:00:00.000Z', time: '22:00' },
  ])
  expect(readScheduledTasks('atlas')[0]!.timingReviewPending).toBeUndefined()
})
