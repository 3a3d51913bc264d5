import { beforeEach, expect, it, vi } from 'vitest'

const load = () => import('./begun-tasks.ts')

beforeEach(() => {
  localStorage.clear()
  vi.resetModules()
})

it('knows after a restart which Tasks were begun here, and no others', async () => {
  const before = await load()
  before.markBegunOnThisComputer('terminal-1')
  expect(before.isBegunOnThisComputer('terminal-1')).toBe(true)
  vi.resetModules()
  const after = await load()
  expect(after.isBegunOnThisComputer('terminal-1')).toBe(true)
  expect(after.isBegunOnThisComputer('terminal-2')).toBe(false)
})

it('forgets the Tasks that were not started for longest, and survives a damaged list', async () => {
  localStorage.setItem('corvana:begun-tasks', '{"no": "list"')
  const { isBegunOnThisComputer, markBegunOnThisComputer } = await load()
  for (let index = 0; index < 2000; index++) markBegunOnThisComputer(`browser-${index}`)
  markBegunOnThisComputer('browser-0')
  markBegunOnThisComputer('browser-new')
  expect(['browser-0', 'browser-1', 'browser-2'].map(isBegunOnThisComputer)).toEqual([true, false, true])
})
