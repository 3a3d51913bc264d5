import { expect, test, vi } from 'vitest'
import type { SlashCommand } from '../../shared/agent-tools/agent-run.ts'
import { setAppPaths } from '../base/app-paths.ts'
import { readGlobalSettings } from '../project/global-settings.ts'
import { testFolder } from '../testing/test-folder.ts'
import { unavailableDriver } from '../testing/unavailable-driver.ts'
import { CommandListings } from './command-listings.ts'
import { ModelCatalogs } from './model-catalogs.ts'

const folder = testFolder()

test('commands are asked for once by all who want them, and anew for a refresh', async () => {
  const command: SlashCommand = { name: 'review', source: 'user' }
  const listCommands = vi.fn(async () => [command, { ...command, name: 'two words' }])
  const driver = { ...unavailableDriver('codex', ''), listCommands }
  const listings = new CommandListings()
  const asked = [false, false, true, true, false].map(refresh => listings.list(driver, '/p', refresh))
  expect(await Promise.all(asked)).toEqual(Array(5).fill({ commands: [command] }))
  expect(listCommands.mock.calls).toEqual([
    [{ refresh: false, workspacePath: '/p' }],
    [{ refresh: true, workspacePath: '/p' }],
  ])

  vi.spyOn(console, 'warn').mockImplementation(() => {})
  listCommands.mockRejectedValueOnce(new Error('offline'))
  expect((await listings.list(driver, '/p', false)).errorText).toBe(
    'Skills could not be loaded. Please try again.',
  )
  expect((await listings.list(driver, '/p', false)).commands).toEqual([command])
})

test("an agent's models are remembered for the next start", async () => {
  setAppPaths({ userData: folder(), home: folder(), documents: folder(), temp: folder() })
  const model = { id: 'm-1', displayName: 'M 1', isDefault: true }
  const listModels = vi.fn(async () => [model])
  const catalogs = () =>
    new ModelCatalogs(id => ({ ...unavailableDriver(id, ''), ...(id === 'codex' && { listModels }) }))

  const first = catalogs()
  const query = { driverId: 'codex', refresh: false } as const
  expect(await first.list(query)).toMatchObject([{ source: 'builtin', models: [{ id: 'gpt-6-astra' }] }])
  await first.warmUp()
  expect(await first.list(query)).toEqual([{ driverId: 'codex', source: 'remote', models: [model] }])
  expect((await readGlobalSettings()).agentModelCatalogs).toMatchObject({ models: { codex: [model] } })

  listModels.mockRejectedValue(new Error('signed out'))
  expect(await catalogs().list({ refresh: true })).toMatchObject([
    { driverId: 'codex', source: 'cache', models: [model] },
    { driverId: 'claude-code', source: 'builtin' },
    { driverId: 'pi', source: 'builtin', models: [] },
  ])
})
