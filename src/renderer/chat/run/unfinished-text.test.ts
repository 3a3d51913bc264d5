import { expect, test } from 'vitest'
import { isUnfinished, restLength } from './unfinished-text.ts'

const FENCE = '```'

test.each([
  ['First', ' things first. Now the rest.', ' things first.'],
  ['Use v1', '.2 of it\nThen go on.', '.2 of it\n'],
  ['先看', '一下。然后', '一下。'],
  ['So', ' it goes on', ' it goes on'],
  [`Run:\n${FENCE}sh\nnpm`, ` test. Yes.\n${FENCE}\nDone.`, ` test. Yes.\n${FENCE}`],
  [`Run:\n${FENCE}sh\nnpm test\n`, FENCE, FENCE],
])('%j goes on with %j up to its end', (said, next, rest) => {
  expect(isUnfinished(said)).toBe(true)
  expect(next.slice(0, restLength(said, next))).toBe(rest)
})

test.each(['', 'Done.', 'See "this." ', 'A list:\n', `${FENCE}\ncode\n${FENCE}\n`])('%j is whole', said => {
  expect(isUnfinished(said)).toBe(false)
})
