/*
 * Checks who gets to see the welcome, with a fresh store for each test. The first test follows a
 * newcomer through completion; the second leaves one sign of earlier use at a time and expects the
 * migration to record the welcome as done.
 */
import { writeFile } from 'node:fs/promises'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { userDataPath } from '../base/app-paths.ts'
import { StoreFixture } from '../testing/store-fixture.ts'
import { updateGlobalSettings } from './global-settings.ts'
import { completeOnboarding, getOnboardingState, migrateOnboardingState } from './onboarding-record.ts'

let fixture: StoreFixture
beforeEach(async () => {
  fixture = await StoreFixture.create()
})
afterEach(() => fixture.remove())

test('a newcomer is welcomed until the welcome is done', async () => {
  expect(await migrateOnboardingState()).toBe(false)
  // A later version's record says nothing about this one.
  await updateGlobalSettings({ onboarding: { completedAt: 'once', completedVersion: 2 } })
  expect(await getOnboardingState()).toEqual({
    completedVersion: null,
    hasKnownWorkspace: false,
    shouldShow: true,
  })
  const record = await completeOnboarding()
  // The second call returns the stored record, so its time is still that of the first.
  expect(await completeOnboarding()).toEqual(record)
  expect(await getOnboardingState()).toMatchObject({ completedVersion: 1, shouldShow: false })
})

// The telemetry file counts because `{}` has no `schemaVersion`.
test.each([
  ['a project', () => fixture.open()],
  [
    'an open folder',
    () => writeFile(userDataPath('workspace.json'), JSON.stringify({ rootPath: '/a', version: 1 })),
  ],
  ['a telemetry identity', () => writeFile(userDataPath('telemetry-id.json'), '{}')],
])('an install with %s is not new', async (_sign, leave) => {
  await leave()
  expect(await migrateOnboardingState()).toBe(true)
  // The first run has written a record, so the second finds nothing to migrate.
  expect(await migrateOnboardingState()).toBe(false)
  expect(await getOnboardingState()).toMatchObject({ completedVersion: 1, shouldShow: false })
})
