import { afterEach, beforeEach, expect, it, vi } from 'vitest'

vi.mock('../base/ipc.ts', () => ({ ipc: { client: {} } }))

import { defaultDesignSystemDocument } from '../../shared/design-system/design-system-document.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { onWindowEvent } from '../base/window-events.ts'
import type { TextStore } from '../surface/stored-text.ts'
import { DesignSystemSession } from './design-system-session.ts'
import { REGISTRY_THEME_TOKENS } from './registry-data.ts'

const tab: WorkspaceTab = { id: 'colours', kind: 'design-system', projectId: 'p', title: 'Colours' }

let stored: string | undefined
let writes: number
let told: string[]
let close: () => void
let stopListening: () => void

const store: TextStore = {
  read: async () => ({ revision: writes, text: stored }),
  write: async (_tab, text) => {
    stored = text
    return ++writes
  },
}

beforeEach(() => {
  vi.useFakeTimers()
  stored = undefined
  writes = 0
  told = []
  stopListening = onWindowEvent(
    'corvana:design-system-tokens-change',
    ({ projectId, tabId, tokenValues }) => {
      told.push(`${projectId} ${tabId} ${tokenValues.primary}`)
    },
  )
})
afterEach(() => {
  close()
  stopListening()
  vi.useRealTimers()
})

async function open(): Promise<DesignSystemSession> {
  const session = new DesignSystemSession(tab, { store })
  close = session.resource.connect()
  await vi.advanceTimersByTimeAsync(1000)
  expect(session.resource.state.get().status).toBe('ready')
  return session
}

it('is saved when a colour rests, with every other as it was written', async () => {
  const { globalStyle } = defaultDesignSystemDocument()
  const registryTokens = { card: 'rebeccapurple', primary: 'red' }
  stored = JSON.stringify({ globalStyle: { ...globalStyle, mood: 'calm' }, registryTokens, schemaVersion: 2 })
  const session = await open()
  expect([writes, told]).toEqual([0, []])
  for (const colour of ['green', 'blue']) session.setToken('primary', colour)
  await vi.advanceTimersByTimeAsync(199)
  expect([writes, told]).toEqual([0, []])
  await vi.advanceTimersByTimeAsync(1)
  expect([writes, told]).toEqual([1, ['p colours blue']])
  expect(JSON.parse(stored)).toEqual({
    globalStyle: { ...globalStyle, mood: 'calm' },
    registryTokens: { card: 'rebeccapurple', primary: 'blue' },
    schemaVersion: 2,
  })
})

it('keeps and tells a colour that was changed just before it closed', async () => {
  const session = await open()
  session.setToken('primary', 'blue')
  close()
  await vi.advanceTimersByTimeAsync(0)
  expect(JSON.parse(stored!).registryTokens).toEqual({ ...REGISTRY_THEME_TOKENS, primary: 'blue' })
  expect(told).toEqual(['p colours blue'])
})

it('takes over what others have changed, beside its own colours', async () => {
  const session = await open()
  session.setToken('primary', 'blue')
  await vi.advanceTimersByTimeAsync(300)
  const theirs = JSON.parse(stored!)
  stored = JSON.stringify({
    ...theirs,
    registryTokens: { ...theirs.registryTokens, accent: 'pink', primary: 'red' },
  })
  writes++
  session.setToken('primary', 'black')
  await session.resource.refresh()
  expect(session.tokens.get()).toMatchObject({ accent: 'pink', primary: 'black' })
})
