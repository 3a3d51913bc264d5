/*
 * Runs searches and reads of resources against a real store and a project folder on disk. Before
 * each test the folder is filled with files at and above the size limit, a hidden one and symbolic
 * links, and the workspace gets Tasks with and without a file. The tests share the origin that
 * this leaves behind, in which the Task "chat" is the one that asks.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { writeCurrentWorkspaceRoot } from '../project/current-workspace.ts'
import { StoreFixture, workspaceOf } from '../testing/store-fixture.ts'
import { MAX_RESOURCE_BYTES, type ResourceOrigin, readResourceContent, searchResources } from './resources.ts'

let fixture: StoreFixture
let origin: ResourceOrigin
let root: string

beforeEach(async () => {
  fixture = await StoreFixture.create()
  const project = await fixture.open()
  root = project.root
  for (const [name, content] of Object.entries({
    '.secret/key.txt': 'hidden',
    'big.txt': 'x'.repeat(MAX_RESOURCE_BYTES + 1),
    'full.txt': 'x'.repeat(MAX_RESOURCE_BYTES),
    'notes/Plan.md': '\uFEFF# Plan\n',
    'photo.png': 'not text',
  })) {
    mkdirSync(path.dirname(path.join(root, name)), { recursive: true })
    writeFileSync(path.join(root, name), content)
  }
  writeFileSync(fixture.path('outside.txt'), 'outside')
  // One link stays inside the project and the other leads out of it, because the two are refused
  // with different messages.
  symlinkSync(path.join(root, 'notes'), path.join(root, 'linked'))
  symlinkSync(fixture.path('outside.txt'), path.join(root, 'out.txt'))
  // "plan" has its text in a file, "draft" only in the store, and "chat" has none that can be
  // read.
  const tabs: WorkspaceTab[] = [
    { id: 'chat', kind: 'agent', title: 'Chat' },
    { filePath: path.join(root, 'notes/Plan.md'), id: 'plan', kind: 'document', title: 'The plan' },
    { id: 'draft', kind: 'document', title: 'Draft' },
  ]
  const groups = [{ id: 'group', tabIds: ['plan'], title: 'Launch' }]
  await fixture.store.saveWorkspace(project.projectId, workspaceOf(tabs, { groups }))
  await fixture.store.saveTabData(project.projectId, 'draft', 'A draft.\n', { tabKind: 'document' })
  // Requests are compared with the current root, so they would all fail without this.
  await writeCurrentWorkspaceRoot(root)
  origin = { projectId: project.projectId, sourceTabId: 'chat', workspacePath: root }
})
afterEach(() => fixture.remove())

it('finds Tasks and files by name and path, a page at a time', async () => {
  // Neither the blanks around the query nor its case count. The file is found twice, by itself and
  // as the Task that has it open.
  const found = await searchResources(origin, { query: ' PLAN ' })
  expect(found.resources).toEqual([
    {
      groupIds: ['group'],
      id: 'file:notes/Plan.md',
      kind: 'document',
      name: 'Plan.md',
      path: 'notes/Plan.md',
      readable: true,
      taskIds: ['plan'],
    },
    expect.objectContaining({ id: 'task:plan', name: 'The plan', path: 'notes/Plan.md' }),
  ])
  const all = await searchResources(origin, {})
  expect(all.resources.map(({ id }) => id).join()).not.toMatch(/secret|linked|out\.txt/)
  const second = await searchResources(origin, { limit: 2, offset: 2 })
  expect(second).toMatchObject({ hasMore: true, nextOffset: 4, resources: all.resources.slice(2, 4) })
  // The file belongs to the group too, as its groupIds above show, but a search within a group
  // lists Tasks only.
  const members = await searchResources(origin, { groupId: 'group' })
  expect(members.resources.map(({ id }) => id)).toEqual(['task:plan'])
})

// The byte order mark of Plan.md is gone from the answer, an id without a prefix names a Task, and
// a file of exactly the limit still passes.
it.each([
  ['task:plan', { content: '# Plan\n', format: 'markdown', source: 'file' }],
  ['draft', { content: 'A draft.\n', format: 'markdown', source: 'saved-task' }],
  ['file:full.txt', { format: 'text', source: 'file' }],
])('reads %s', async (id, answer) => {
  expect(await readResourceContent(origin, id)).toMatchObject(answer)
})

it.each([
  ['file:../outside.txt', 'Invalid resource ID.'],
  ['file:notes//Plan.md', 'Invalid resource ID.'],
  ['file:.secret/key.txt', 'Invalid resource ID.'],
  ['file:linked/Plan.md', 'Symbolic-link resources are not supported.'],
  ['file:out.txt', 'Resource is outside the current workspace.'],
  ['file:big.txt', 'Resource must be a regular text file of at most 1 MiB.'],
  ['file:photo.png', 'This resource does not support text reads.'],
  ['task:chat', 'This resource does not support text reads.'],
  ['task:gone', 'The resource is no longer available. Search again.'],
])('refuses %s', async (id, message) => {
  await expect(readResourceContent(origin, id)).rejects.toThrow(message)
})

it('answers nobody whose Task or project is gone', async () => {
  await expect(searchResources({ ...origin, sourceTabId: 'closed' }, {})).rejects.toThrow(
    'The originating Task is no longer available.',
  )
  // The Task still exists here, but another folder has become the current one.
  await writeCurrentWorkspaceRoot(fixture.path('elsewhere'))
  await expect(searchResources(origin, {})).rejects.toThrow(
    'The workspace changed. Reopen the originating Chat.',
  )
})
