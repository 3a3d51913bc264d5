/*
 * Creates one run tool executor and calls it repeatedly while the open workspace changes beneath
 * it. The executor has to look up the chat's place in the workspace store at each call, not when
 * it is created. The answers carry a name and a number from the fake factories, which tell both
 * the place and whether an executor was reused.
 */
import { afterEach, expect, test } from 'vitest'
import type { TaskGroup, WorkspaceTab } from '../../../shared/workspace-record.ts'
import type { ToolCallOrigin } from '../../tools/call-origin.ts'
import type { GroupToolCallOrigin } from '../../tools/group-executor.ts'
import { toolSuccess } from '../../tools/tool-executor.ts'
import { showWorkspace, workspaceFromRecord } from '../../workspace/workspace-store.ts'
import { createRunToolExecutor } from './run-tools.ts'

const tabs: WorkspaceTab[] = [
  { id: 'chat', kind: 'agent', title: 'Chat' },
  { id: 'canvas', kind: 'canvas', title: 'Canvas' },
]
const group = (id: string): TaskGroup => ({ id, title: id, tabIds: ['chat', 'canvas'] })

function open(rootPath: string, groups: TaskGroup[] = []): void {
  const record = { schemaVersion: 1 as const, activeTabId: null, groups, layout: {}, tabs }
  showWorkspace(workspaceFromRecord('atlas', rootPath, record))
}
// The store is shared by the module, so it is emptied after a test.
afterEach(() => showWorkspace(null))

test('each call goes where the chat stands by then, and a group keeps its one executor', async () => {
  let made = 0
  // The number rises when a factory is called, not when a tool runs, so "launch 2" twice means
  // that the group's executor was kept.
  const name = (origin: ToolCallOrigin & Partial<GroupToolCallOrigin>) => {
    made += 1
    const executor = `${origin.groupId ?? 'loose'} ${made}`
    return () => toolSuccess(executor, 'Done.')
  }
  const source = { projectId: 'atlas', tabId: 'chat', workspacePath: '/atlas' }
  const execute = createRunToolExecutor(source, {
    createGroupToolExecutor: name,
    createWorkspaceToolExecutor: name,
  })
  const options = { conversationArtifacts: [], signal: new AbortController().signal }
  const call = async () => execute('task_list', {}, options)

  open('/atlas')
  expect(await call()).toMatchObject({ data: 'loose 1' })
  open('/atlas', [group('launch')])
  expect(await call()).toMatchObject({ data: 'launch 2' })
  expect(await call()).toMatchObject({ data: 'launch 2' })
  // Project and group are the same, but the root differs from the source's /atlas, so the call is
  // refused with a result instead of an exception.
  open('/elsewhere', [group('launch')])
  expect(await call()).toEqual({ success: false, message: 'The source workspace container is unavailable.' })
})
