/*
 * Checks how tool calls are classified, summed up, titled and linked, by calling the functions
 * behind the activity rows without drawing anything. The calls come from one builder that makes
 * finished ones unless told otherwise, and most paths are resolved against the workspace /atlas.
 */
import { expect, test } from 'vitest'
import { NOT_CHANGED_YET } from '../../../surface/agent-reads.ts'
import type { ToolPart } from '../../messages/types.ts'
import { describeActivity } from './activity-group.ts'
import { toolActivityKind } from './activity-kind.ts'
import { createdTaskReceipt } from './created-task.ts'
import { resolveToolPath, toolActivityTitle } from './tool-input.ts'

/**
 * Shared by all tests of the file, so no two calls get the same toolCallId.
 */
let lastId = 0
/**
 * The extra fields are spread last and so override the defaults: passing running turns a finished
 * call into one that still waits for its output.
 */
const call = (toolName: string, input: unknown, more: Partial<ToolPart> = {}): ToolPart => {
  lastId += 1
  return {
    type: 'dynamic-tool',
    toolCallId: String(lastId),
    toolName,
    input,
    state: 'output-available',
    ...more,
  }
}
const running = { state: 'input-available' } as const

test('a tool is what the first fitting part of its name says', () => {
  // The order of the rules shows in task_search, which is a search and not a task. LS counts as a
  // read although there is a kind 'list', and workspace_delete_file fits no special kind and ends
  // as 'tool'.
  const kinds = {
    task_search: 'search',
    WebSearch: 'search',
    workspace_write_file: 'write',
    workspace_read_resource: 'read',
    canvas_create_shape: 'canvas',
    task_schedule_create: 'task',
    Bash: 'command',
    fileChange: 'edit',
    WebFetch: 'web',
    LS: 'read',
    workspace_delete_file: 'tool',
  }
  const found = Object.keys(kinds).map(toolName => [toolName, toolActivityKind({ toolName })])
  expect(Object.fromEntries(found)).toEqual(kinds)
})

test('a call that has only read, or was told what stands there, has changed nothing', () => {
  // With this output a write counts as a read, and a canvas update as a general tool call.
  const told = { output: NOT_CHANGED_YET }
  const summaryOf = (...parts: ToolPart[]) => describeActivity(parts, '/atlas').summary
  expect(summaryOf(call('workspace_write_file', { path: 'a.md' }, told))).toBe('Read 1 file')
  expect(summaryOf(call('canvas_update_shape', {}, told))).toBe('Called 1 tool')
  expect(summaryOf(call('canvas_list_shapes', {}))).toBe('Called 1 tool')
  // The same tool twice, once told and once really changing something: the two calls fall into
  // different kinds, and the summary names both.
  expect(summaryOf(call('canvas_update_shape', {}, told), call('canvas_update_shape', {}))).toBe(
    'Called tools · Updated canvas actions',
  )
})

test('a file that is read under several names is one file, told by its latest call', () => {
  // The same file as a relative path, as a path nested in a JSON string, and as an absolute path.
  // All three resolve to /atlas/notes.md, so one row remains and it carries the third call.
  const parts = [
    call('Read', { file_path: './notes.md' }),
    call('read_file', JSON.stringify({ arguments: { path: 'notes.md' } })),
    call('Read', { file_path: '/atlas/notes.md' }),
  ]
  const group = describeActivity(parts, '/atlas')
  expect(group).toMatchObject({ kind: 'read', summary: 'Read 1 file', runningSummary: 'File reads · 1 file' })
  expect(group.rows.map(({ files, part }) => [part, files])).toEqual([[parts[2], ['/atlas/notes.md']]])
})

test('calls of several kinds are counted while they run, and named when they are done', () => {
  // The argument reaches only the third call. One unfinished call is enough for the summary to
  // count all three; with an empty object all are done and the kinds are named.
  const parts = (last: Partial<ToolPart>) => [
    call('Bash', { command: 'ls' }),
    call('Read', { path: 'a' }),
    call('Read', { path: 'b' }, last),
  ]
  expect(describeActivity(parts(running), '/atlas').summary).toBe('Calling 3 tools')
  expect(describeActivity(parts({}), '/atlas').summary).toBe('Ran commands · Read files')
  // A group of a single kind names that kind even while it runs.
  expect(describeActivity([call('Bash', {}, running)], '/atlas').summary).toBe('Running 1 command')
})

test('a call is titled by what it is about', () => {
  expect(toolActivityTitle(call('Bash', { cmd: ' npm test ' }), 'command')).toBe('npm test')
  // Plain strings and the q of an object are joined, and the number is left out.
  expect(toolActivityTitle(call('web_search', { queries: ['a', { q: 'b' }, 3] }), 'search')).toBe('a · b')
  // With no query in the input, the one in the output is used.
  expect(toolActivityTitle(call('web_search', {}, { output: { query: 'c' } }), 'search')).toBe('c')
  expect(toolActivityTitle(call('Bash', 'make all'), 'command')).toBe('make all')
  // A bare string serves as the command, but an array gives no title.
  expect(toolActivityTitle(call('Bash', ['x']), 'command')).toBeUndefined()
})

test('only a path that stays where it says is a link', () => {
  expect(resolveToolPath('./a/b.md', '/atlas/')).toBe('/atlas/a/b.md')
  // The separator follows the root, so a Windows workspace gets a backslash.
  expect(resolveToolPath('b.md', 'C:\\atlas')).toBe('C:\\atlas\\b.md')
  // From /atlas this would lead to /b.md, outside the workspace, so there is no path to link.
  expect(resolveToolPath('a/../../b.md', '/atlas')).toBeUndefined()
  expect(resolveToolPath('b.md', undefined)).toBeUndefined()
})

test('a Task that exists already gets a card', () => {
  // The receipt is read from a JSON string here, and the blanks around the title are trimmed.
  const output = { id: 'document-1', kind: 'document', title: ' Notes ' }
  expect(createdTaskReceipt(call('task_create', {}, { output: JSON.stringify(output) }))).toEqual({
    ...output,
    title: 'Notes',
  })
  // The kind and title are those of the receipt above, but an id that marks a pending task gives
  // no card.
  const pending = { ...output, id: 'pending-workspace-task:1' }
  expect(createdTaskReceipt(call('task_create', {}, { output: pending }))).toBeUndefined()
  // The name of the tool counts as well: a rename with the same output makes no receipt.
  expect(createdTaskReceipt(call('task_rename', {}, { output }))).toBeUndefined()
})
