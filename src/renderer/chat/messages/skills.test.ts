import { beforeEach, expect, test, vi } from 'vitest'
import { composeSkillInvocation, SkillLists } from './skills.ts'

const skills = [{ name: 'review' }]

test.each([
  ['a picked skill', '$', ['review'], '  the plan', '$review the plan'],
  ['a picked skill alone', '$', ['review'], ' ', '$review'],
  ['a typed command', '$', [], '/review the plan', '$review the plan'],
  ['a typed command for Claude', '/', [], '/review', '/review'],
  ['an unknown command', '$', [], '/reviews', '/reviews'],
  ['a path', '$', [], '/review/plan.md', '/review/plan.md'],
])('%s reaches the agent as it understands it', (_name, prefix, selected, text, composed) => {
  expect(composeSkillInvocation(text, { prefix, selected, skills })).toBe(composed)
})

beforeEach(() => {
  vi.useFakeTimers()
  return () => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  }
})

test('an agent is asked for its skills once in five seconds, also when it fails', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const listCommands = vi.fn(() => Promise.reject(new Error('Gone.')))
  const lists = new SkillLists({ listCommands })
  const load = () => lists.load('codex', '/atlas')
  expect(await Promise.all([load(), load()])).toEqual(
    Array(2).fill({ commands: [], errorText: 'Skills are unavailable right now.' }),
  )
  vi.advanceTimersByTime(4999)
  await load()
  expect(listCommands).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(1)
  await load()
  expect(listCommands).toHaveBeenCalledTimes(2)
})
