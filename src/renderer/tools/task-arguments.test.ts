import { expect, test } from 'vitest'
import { parseTaskToolArguments, type TaskToolName } from './task-arguments.ts'

const many = (count: number) => Array.from({ length: count }, (_, index) => `task-${index}`)

test.each<[TaskToolName, unknown, boolean]>([
  ['task_create', {}, true],
  ['task_create', { kind: 'document', markdown: ' text ', title: ' Plan ' }, true],
  ['task_create', { kind: 'canvas', separateGroup: false }, false],
  ['task_create', { groupId: 'g' }, false],
  ['task_create', { markdown: 'x' }, false],
  ['task_create', { kind: 'canvas', markdown: 'x' }, false],
  ['task_create', { title: ' ' }, false],
  ['task_list', { all: true }, false],
  ['task_move', { taskIds: many(20), zone: 'pinned' }, true],
  ['task_move', { taskIds: many(21) }, false],
  ['task_move', { taskIds: ['a', ' '] }, false],
  ['task_open_url', {}, true],
  ['task_update', { taskId: 'a' }, false],
])('%s with %j', (toolName, args, isTaken) => {
  expect(parseTaskToolArguments(toolName, args) !== undefined).toBe(isTaken)
})
