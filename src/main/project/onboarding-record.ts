import { readFile } from 'node:fs/promises'
import { z } from 'zod'
import { userDataPath } from '../base/app-paths.ts'
import { NewerRecordError } from '../base/stored-json.ts'
import { readCurrentWorkspaceRoot } from './current-workspace.ts'
import { readGlobalSettings, updateGlobalSettings } from './global-settings.ts'
import { projectStore } from './project-store.ts'

/** Whoever has done the welcome once is not asked again, even without a single project. */
const OnboardingRecordSchema = z.object({ completedAt: z.string(), completedVersion: z.literal(1) })
export type OnboardingRecord = z.infer<typeof OnboardingRecordSchema>

async function readOnboardingRecord(): Promise<OnboardingRecord | undefined> {
  return OnboardingRecordSchema.safeParse((await readGlobalSettings()).onboarding).data
}

async function writeOnboardingRecord(): Promise<OnboardingRecord> {
  const onboarding: OnboardingRecord = { completedAt: new Date().toISOString(), completedVersion: 1 }
  await updateGlobalSettings({ onboarding })
  return onboarding
}

async function hasKnownProject(): Promise<boolean> {
  try {
    return (await projectStore().listProjects()).length > 0
  } catch (error) {
    // Whoever has used a newer version is no newcomer.
    if (error instanceof NewerRecordError) return true
    throw error
  }
}

export interface OnboardingState {
  completedVersion: 1 | null
  hasKnownWorkspace: boolean
  shouldShow: boolean
}

export async function getOnboardingState(): Promise<OnboardingState> {
  const [record, hasKnownWorkspace] = await Promise.all([readOnboardingRecord(), hasKnownProject()])
  return {
    completedVersion: record?.completedVersion ?? null,
    hasKnownWorkspace,
    shouldShow: !record && !hasKnownWorkspace,
  }
}

/** The time of the first completion stays. */
export async function completeOnboarding(): Promise<OnboardingRecord> {
  return (await readOnboardingRecord()) ?? (await writeOnboardingRecord())
}

/** Every start leaves this file; one without a version comes from a Corvana that had no welcome. */
async function isFromBeforeWelcome(): Promise<boolean> {
  try {
    return !/"schemaVersion"/.test(await readFile(userDataPath('telemetry-id.json'), 'utf8'))
  } catch {
    return false
  }
}

/** Whoever used the application before there was a welcome doesn't need one. Answers whether that is so. */
export async function migrateOnboardingState(): Promise<boolean> {
  if (await readOnboardingRecord()) return false
  const signs = await Promise.all([
    hasKnownProject(),
    readCurrentWorkspaceRoot().then(root => root !== undefined),
    isFromBeforeWelcome(),
  ])
  if (!signs.includes(true)) return false
  await writeOnboardingRecord()
  return true
}
