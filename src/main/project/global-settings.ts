import { KeyedQueue } from '../../shared/queue.ts'
import { writeJsonAtomically } from '../base/atomic-write.ts'
import { NewerRecordError, readOrSetAside, readStoredJson } from '../base/stored-json.ts'
import { type GlobalRoot, GlobalSettingsFileSchema, globalRoot } from './global-root.ts'

/** Settings by their top-level key. Each reader checks the value that it takes. */
export type GlobalSettings = Record<string, unknown>

const writes = new KeyedQueue()

/** The settings as stored; none when the file is missing or damaged, so that the application still starts. */
export function readGlobalSettings(root: GlobalRoot = globalRoot()): Promise<GlobalSettings> {
  return readStoredSettings(root).catch(() => ({}))
}

/** The same for a choice that must not be taken for the usual one: settings that can't be read are a failure. */
export async function readStoredSettings(root: GlobalRoot = globalRoot()): Promise<GlobalSettings> {
  await root.ready()
  try {
    return (await readStoredJson(root.settingsFile, GlobalSettingsFileSchema))?.settings ?? {}
  } catch (error) {
    // Somebody who has taken an update back must not be welcomed as a newcomer.
    const newer = error instanceof NewerRecordError ? NewerSettingsSchema.safeParse(error.record) : undefined
    if (newer?.data) return newer.data.settings
    throw error
  }
}

/** What a newer version has stored is read as far as it still has this form. It is never written. */
const NewerSettingsSchema = GlobalSettingsFileSchema.pick({ settings: true })

/** Replaces the given top-level keys. */
export function updateGlobalSettings(
  settings: GlobalSettings,
  root: GlobalRoot = globalRoot(),
): Promise<void> {
  return writes.run(root.path, async () => {
    await root.ready()
    const stored = await readOrSetAside(root.settingsFile, GlobalSettingsFileSchema, 'Your settings file')
    await writeJsonAtomically(
      root.settingsFile,
      { schemaVersion: 1, settings: { ...stored?.settings, ...settings } },
      { createFolder: true },
    )
  })
}

/** Opening a project leaves a settings file behind, which marks the install as used. */
export function createMissingGlobalSettings(root: GlobalRoot = globalRoot()): Promise<void> {
  return writes.run(root.path, async () => {
    await root.ready()
    const stored = await readStoredJson(root.settingsFile, GlobalSettingsFileSchema).catch(() => 'damaged')
    if (stored !== undefined) return
    await writeJsonAtomically(root.settingsFile, { schemaVersion: 1, settings: {} }, { createFolder: true })
  })
}
