import { expect, test } from 'vitest'
import type { ModelCatalogEntry, ReasoningEffort } from '../../shared/agent-drivers.ts'
import {
  AGENT_DRIVER_OPTIONS,
  driverAvailabilityBadge,
  effortAfterModelChange,
  fallbackInstalledDriver,
  findCatalogModel,
  mergeDriverStatus,
  readModelSelectionByDriver,
  resolveReasoningEffort,
} from './agent-choice.ts'

const model = (...efforts: ReasoningEffort[]): ModelCatalogEntry => ({
  id: 'm',
  displayName: 'M',
  defaultReasoningEffort: 'medium',
  reasoningEfforts: efforts.map(id => ({ id })),
})

test.each([
  ['codex', undefined, 'ultra', model(), 'ultra'],
  ['codex', undefined, 'ultra', model('low', 'medium'), 'medium'],
  ['codex', null, 'low', model('low'), 'high'],
  ['codex', 'max', 'low', model('low'), 'max'],
  ['claude-code', undefined, 'ultra', model('medium', 'high'), 'high'],
  ['claude-code', undefined, 'ultra', model(), undefined],
  ['claude-code', undefined, 'max', model('low', 'medium'), 'medium'],
  ['claude-code', null, 'low', model('low'), undefined],
  ['claude-code', 'ultra', 'low', model(), 'high'],
  ['pi', 'low', 'low', model('low'), undefined],
] as const)(
  '%s asked for %s, with %s stored, is sent with the right effort',
  (driver, asked, stored, entry, effort) => {
    expect(resolveReasoningEffort(driver, asked, stored, entry)).toBe(effort)
  },
)

test('another model keeps the effort if it has it', () => {
  expect(effortAfterModelChange(model('low', 'high'), 'codex', 'low')).toBeUndefined()
  expect(effortAfterModelChange(model('low', 'medium'), 'codex', 'max')).toBe('medium')
  expect(effortAfterModelChange(model('low'), 'codex', 'max')).toBe('low')
  expect(effortAfterModelChange(model(), 'claude-code', 'max')).toBe('high')
})

test('an alias is found while it stands for one model only', () => {
  const alias = (id: string) => ({ ...model(), id, resolvedModel: 'opus-5' })
  expect(findCatalogModel([alias('opus')], 'opus-5')?.id).toBe('opus')
  expect(findCatalogModel([alias('opus'), alias('best')], 'opus-5')).toBeUndefined()
})

test('stored models that can’t be one are left out', () => {
  const stored = { codex: ' gpt-6 ', 'claude-code': '', pi: 3, other: 'a b' }
  localStorage.setItem('corvana:agent-model-selection', JSON.stringify(stored))
  expect(readModelSelectionByDriver()).toEqual({ codex: 'gpt-6' })
  localStorage.setItem('corvana:agent-model-selection', '[1')
  expect(readModelSelectionByDriver()).toEqual({})
})

test('the managed agent takes over only if it has a model service', () => {
  const options = (piIsConfigured: boolean) =>
    AGENT_DRIVER_OPTIONS.map(option =>
      mergeDriverStatus(option, {
        id: option.id,
        installed: option.id === 'pi',
        isConfigured: option.id === 'pi' && piIsConfigured,
      }),
    )
  expect(fallbackInstalledDriver('codex', options(true))).toBe('pi')
  expect(fallbackInstalledDriver('codex', options(false))).toBe('codex')
  expect(options(false).some(option => option.installed)).toBe(false)
  const badges = options(false).map(option => driverAvailabilityBadge(undefined, option))
  const blocked = (label: string) => ({ kind: 'blocked', label })
  expect(badges).toEqual(['Not installed', 'Not installed', 'Setup required'].map(blocked))
})
