import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { readAtRest } from './read-at-rest.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const LINES = '# Plan\n\nfirst item done\n\nlast item done\n'
const TABLE = JSON.stringify({ rows: [{ id: 'a' }, { id: 'b' }] }, null, 2)

test.each([
  ['a text whose end is still missing', LINES, '# Plan\n\nfirst item done\n', false],
  ['one that breaks off in its last line', LINES, LINES.slice(0, -2), false],
  ['one whose end has come', LINES, LINES.replace('first', 'one'), true],
  ['one that goes on below it', LINES, `${LINES}\nmore\n`, true],
  ['a table whose last records are missing', TABLE, TABLE.slice(0, TABLE.indexOf('}') + 1), false],
  ['a table with other last records', TABLE, '{"rows":[{"id":"c"}]}', true],
])('%s is taken at once only if it is whole', async (_, text, begun, isWhole) => {
  let file = begun
  const store = { read: async () => ({ text: file }), write: async () => undefined }
  const tab = { filePath: '/p/a', id: 'a', kind: 'document' } as WorkspaceTab
  const taken = readAtRest(store, tab, { text }, { earlierTo: () => [], expected: undefined })
  await vi.advanceTimersByTimeAsync(1000)
  file = 'all of it'
  await vi.advanceTimersByTimeAsync(2000)
  expect((await taken)?.text).toBe(isWhole ? begun : file)
})
