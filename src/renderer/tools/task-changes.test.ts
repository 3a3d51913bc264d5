import { expect, test, vi } from 'vitest'
import { type RendererAnalyticsEvent, RendererAnalyticsEventSchema } from '../../shared/analytics-events.ts'

vi.mock('../base/ipc.ts', () => ({
  ipc: { client: { canvasStorage: { saveTabData: async () => ({}), saveWorkspace: async () => true } } },
}))

const { provideAnalyticsCollector } = await import('../base/analytics.ts')
const { createTaskMutationExecutor } = await import('./task-changes.ts')
const { closeTask } = await import('../tasks/close-task.ts')
const { reopenNewestDraft } = await import('../tasks/reopen-task.ts')
const { getWorkspace, showWorkspace, workspaceFromRecord } = await import('../workspace/workspace-store.ts')

function start(...notes: string[]) {
  const files = notes.map(id => ({ filePath: `/atlas/${id}.md`, id, kind: 'document' as const, title: id }))
  const tabs = [{ id: 'chat', kind: 'agent' as const, title: 'Chat' }, ...files]
  const record = { activeTabId: 'chat', groups: [], layout: {}, schemaVersion: 1 as const, tabs }
  showWorkspace(workspaceFromRecord('atlas', '/atlas', record))
  const origin = { projectId: 'atlas', sourceTabId: 'chat', workspacePath: '/atlas' }
  const execute = createTaskMutationExecutor(origin)
  const context = { conversationArtifacts: [], runId: 'run-1', signal: new AbortController().signal }
  return (toolName: string, args: object) => execute(toolName, args, context)
}

test('Tasks that an agent makes are counted as its own', async () => {
  const execute = start()
  const events: RendererAnalyticsEvent[] = []
  provideAnalyticsCollector(event => events.push(RendererAnalyticsEventSchema.parse(event)))
  await execute('task_create', { kind: 'canvas', title: 'Sketch' })
  expect(events).toContainEqual({
    event: 'Resource Created By Agent',
    properties: { kind: 'canvas', run_id: 'run-1' },
  })
})

test('what the user has closed last is reopened before what an agent has closed since', async () => {
  const execute = start('his', 'theirs')
  await closeTask('his')
  expect(await execute('task_delete', { taskId: 'theirs' })).toMatchObject({ success: true })
  for (const reopened of ['his', 'theirs']) {
    await reopenNewestDraft()
    expect(getWorkspace()!.activeTabId).toBe(reopened)
  }
})
