/*
 * Measures what the store adds to saving a Task when it knows 300 other projects. The setup
 * registers them one by one, each with a folder of its own; the test then saves the same kind of
 * data through the store and by plain file calls.
 */
import { mkdir, rename, writeFile } from 'node:fs/promises'
import { afterAll, beforeAll, it } from 'vitest'
import { StoreFixture } from '../src/main/testing/store-fixture.ts'
import { compare, timeInTurns } from './figures.ts'

let fixture: StoreFixture
let projectId: string
beforeAll(async () => {
  fixture = await StoreFixture.create()
  projectId = (await fixture.open()).projectId
  const projects = Array.from({ length: 300 }, (_, index) => ({
    lastOpenedAt: fixture.time.toISOString(),
    projectId: `proj_${index}`,
    title: `Project ${index}`,
    updatedAt: fixture.time.toISOString(),
    workspacePath: fixture.path('projects', String(index)),
  }))
  for (const project of projects) {
    await mkdir(project.workspacePath, { recursive: true })
    await fixture.store.upsertProject(project)
  }
})
afterAll(() => fixture.remove())

const taskData = (count: number) => ({
  count,
  shapes: Array.from({ length: 1000 }, (_, index) => ({ id: index, text: 'x'.repeat(60) })),
})

it('saves a Task', async () => {
  const file = fixture.path('baseline.json')
  // Shared by both sides and raised with each save, so no save repeats the data of an earlier one.
  let count = 0
  const figures = await timeInTurns(10, {
    baseline: async () => {
      for (let save = 0; save < 10; save++) {
        // The least that a careful save needs: write beside the file, then rename over it, so a
        // reader never finds it half written.
        await writeFile(`${file}.tmp`, `${JSON.stringify({ data: taskData(count++) }, null, 2)}\n`)
        await rename(`${file}.tmp`, file)
      }
    },
    ours: async () => {
      for (let save = 0; save < 10; save++)
        await fixture.store.saveTabData(projectId, 'canvas-1', taskData(count++))
    },
  })
  compare('100 saves of a 100 KB Task with 300 projects', { ...figures, limit: 10 })
})
