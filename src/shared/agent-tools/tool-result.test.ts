/*
 * Checks `toolResultDataIssue` against a table of values, comparing the exact message, or
 * undefined for data that may pass. The rows sit on both sides of the depth, node and byte limits.
 * Each row also has a budget of half a second of processor time, so a huge value has to be refused
 * early.
 */
import { expect, test } from 'vitest'
import { toolResultDataIssue } from './tool-result.ts'

const nested = (depth: number) => {
  let value: unknown = 1
  for (let level = 0; level < depth; level += 1) value = [value]
  return value
}
const cycle: Record<string, unknown> = {}
// The way back leads through a second object, so comparing a value with its direct parent alone
// would miss the cycle.
cycle.self = { cycle }
const shared = { a: 1 }
const unreadable = {
  get a() {
    throw new Error('no')
  },
}

const TOO_LARGE = 'Tool result data exceeds the 4 MiB IPC limit.'
const TOO_MANY = 'Tool result data exceeds the 20,000-node IPC limit.'
const NOT_JSON = 'Tool result data must be finite, acyclic JSON data.'

// The root counts as a node: 19,998 items make 19,999 and pass, one more reaches 20,000 and is
// refused.
test.each<[string, unknown, string | undefined]>([
  ['a value in two places', [shared, shared], undefined],
  ['a value inside itself', cycle, NOT_JSON],
  ['no number', { a: Number.NaN }, NOT_JSON],
  ['nothing', undefined, NOT_JSON],
  ['a date', new Date(), 'Tool result data must contain only JSON objects and arrays.'],
  ['an object without prototype', Object.create(null), undefined],
  ['a getter that throws', unreadable, 'Tool result data must be readable JSON data.'],
  ['depth 100', nested(100), undefined],
  ['depth 101', nested(101), 'Tool result data exceeds the 100-level IPC depth limit.'],
  ['depth 100,000', nested(100_000), 'Tool result data exceeds the 100-level IPC depth limit.'],
  ['19,999 nodes', Array(19_998).fill(0), undefined],
  ['20,000 nodes', Array(19_999).fill(0), TOO_MANY],
  ['a sparse list of a billion', Array(1_000_000_000), TOO_MANY],
  ['5 MiB of text', 'a'.repeat(5 * 1024 * 1024), TOO_LARGE],
  ['3 Mi characters of 2 bytes', 'é'.repeat(3 * 1024 * 1024), TOO_LARGE],
  ['4 MiB with its quotation marks', 'a'.repeat(4 * 1024 * 1024 - 2), undefined],
])('%s', (_, data, issue) => {
  const start = process.cpuUsage()
  expect(toolResultDataIssue(data)).toBe(issue)
  // Microseconds of this process, whatever else the machine does.
  expect(process.cpuUsage(start).user).toBeLessThan(500_000)
})
