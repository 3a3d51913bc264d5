/*
 * Runs the record of the current workspace, the repair of the project list and the filling of new
 * folders against real files. Each test gets a fixture of its own, removed afterwards, so no
 * record or project carries over to the next.
 */
import { mkdir, readFile, symlink, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { StoreFixture } from '../testing/store-fixture.ts'
import { createWorkspace } from './create-workspace.ts'
import {
  ensureCurrentWorkspaceProject,
  readCurrentWorkspaceRoot,
  writeCurrentWorkspaceRoot,
} from './current-workspace.ts'
import { projectStore } from './project-store.ts'
import { projectSummary } from './project-summary.ts'

let fixture: StoreFixture
beforeEach(async () => {
  fixture = await StoreFixture.create()
})
afterEach(() => fixture.remove())

it('remembers the current workspace until it is cleared, and takes a damaged record for none', async () => {
  expect(await readCurrentWorkspaceRoot()).toBeUndefined()
  await writeCurrentWorkspaceRoot('/work')
  expect(await readCurrentWorkspaceRoot()).toBe('/work')
  // The schema takes version 1 alone, so this record is valid JSON and still counts as none.
  await writeFile(fixture.path('user-data', 'workspace.json'), '{"rootPath": "/work", "version": 2}')
  expect(await readCurrentWorkspaceRoot()).toBeUndefined()
  await writeCurrentWorkspaceRoot(undefined)
  // The file itself is read here, because readCurrentWorkspaceRoot gives undefined for a damaged
  // record as well as for a deleted one.
  await expect(readFile(fixture.path('user-data', 'workspace.json'))).rejects.toThrow('ENOENT')
})

it('puts the current project back on a list that has lost it', async () => {
  const { projectId, root } = await fixture.open()
  await projectStore().removeProject(projectId)
  // With the entry gone from the list, this call has to restore the registration, and the project
  // must come back under its old id.
  expect((await ensureCurrentWorkspaceProject(root)).projectId).toBe(projectId)
  expect((await projectStore().listProjects()).map(project => project.projectId)).toEqual([projectId])
})

it('fills a new workspace from its template and replaces nothing', async () => {
  const parentPath = fixture.path('plans')
  await mkdir(parentPath)
  await writeFile(path.join(parentPath, 'README.md'), 'mine')
  // The name comes back trimmed, with its "$&" intact. README.md exists already, so that part of
  // the template is passed over while the others are still written.
  expect(await createWorkspace({ name: ' $& ', parentPath, template: 'product' })).toEqual({
    name: '$&',
    rootPath: parentPath,
  })
  expect(await readFile(path.join(parentPath, 'README.md'), 'utf8')).toBe('mine')
  expect(await readFile(path.join(parentPath, 'Tasks', 'Backlog.md'), 'utf8')).toBe(
    '# Backlog\n\n- [ ] First task\n',
  )

  const linked = fixture.path('linked')
  await mkdir(linked)
  // "Notes" now leads out of the chosen folder, so the template's "Notes/README.md" must be
  // refused.
  await symlink(fixture.path('home'), path.join(linked, 'Notes'))
  await expect(createWorkspace({ parentPath: linked, template: 'notes' })).rejects.toThrow(
    'A workspace template path points outside the selected folder.',
  )
})

it('names projects that the user never named by their place', async () => {
  // A blank name is left out of the result, so displayName is undefined below and the title has to
  // come from elsewhere.
  const { name, rootPath } = await createWorkspace({ name: ' ' })
  expect(rootPath.startsWith(fixture.path('documents', 'Corvana', 'workspace-'))).toBe(true)
  await fixture.store.openProject(rootPath, { displayName: name })
  await fixture.open('Garden')
  await fixture.store.openProject(fixture.path('x'), { displayName: 'Named' })
  const projects = (await fixture.store.listProjects()).map(projectSummary)
  // Sorting compares each pair as text, such as "Garden,false", which makes the order independent
  // of how the store lists projects.
  expect(projects.map(({ managed, title }) => [title, managed]).sort()).toEqual([
    ['Garden', false],
    ['Named', false],
    ['Untitled project', true],
  ])
})
