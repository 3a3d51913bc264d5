import { constants } from 'node:fs'
import { copyFile, lstat, mkdir, rm, rmdir } from 'node:fs/promises'
import path from 'node:path'
import { z } from 'zod'
import { appPaths, userDataPath } from '../base/app-paths.ts'
import { fileErrorCode, isNotFound } from '../base/file-errors.ts'
import { readStoredJson } from '../base/stored-json.ts'
import { removeLeftoverTemporaryFiles } from './project-directory.ts'
import { ProjectRegistryFileSchema } from './project-records.ts'

export const GlobalSettingsFileSchema = z.object({
  schemaVersion: z.literal(1),
  settings: z.record(z.string(), z.unknown()),
})
export type GlobalSettingsFile = z.infer<typeof GlobalSettingsFileSchema>

type MigrateLegacyRoot = (legacyPath: string, rootPath: string) => Promise<void>

/** The folder of the settings and the project list. Early versions kept both in the home folder: they move here once. */
export class GlobalRoot {
  readonly path: string
  readonly #legacyPath: string | undefined
  readonly #migrate: MigrateLegacyRoot
  #migration: Promise<void> | undefined

  constructor(rootPath: string, legacyPath?: string, migrate: MigrateLegacyRoot = migrateLegacyGlobalRoot) {
    this.path = path.resolve(rootPath)
    const legacy = legacyPath === undefined ? undefined : path.resolve(legacyPath)
    this.#legacyPath = legacy === this.path ? undefined : legacy
    this.#migrate = migrate
  }

  get settingsFile(): string {
    return path.join(this.path, 'global.json')
  }

  get registryFile(): string {
    return path.join(this.path, 'projects.json')
  }

  /** Awaited before every read or write of the two files. */
  ready(): Promise<void> {
    this.#migration ??= this.#migrateOnce()
    return this.#migration
  }

  async #migrateOnce(): Promise<void> {
    // Those of killed runs, here and beside it. What else lies there is the browser's.
    for (const folder of [this.path, path.dirname(this.path)])
      await removeLeftoverTemporaryFiles(folder, { isDeep: false }).catch(() => {
        // There is none yet, or it can't be tidied now.
      })
    if (this.#legacyPath === undefined) return
    try {
      await this.#migrate(this.#legacyPath, this.path)
    } catch (error) {
      // The old files stay where they are, so nothing is lost; the next run tries again.
      console.warn('Failed to migrate legacy global data.', error)
    }
  }
}

let current: GlobalRoot | undefined

/** The one global root of the running application. */
export function globalRoot(): GlobalRoot {
  const rootPath = userDataPath('project-store')
  if (current?.path !== path.resolve(rootPath)) {
    current = new GlobalRoot(rootPath, path.join(appPaths().home, 'corvana'))
  }
  return current
}

export async function migrateLegacyGlobalRoot(legacyPath: string, rootPath: string): Promise<void> {
  const legacy = await lstat(legacyPath).catch(error => {
    if (isNotFound(error)) return undefined
    throw error
  })
  if (!legacy?.isDirectory()) return
  await mkdir(rootPath, { recursive: true })
  await moveValidFile('global.json', GlobalSettingsFileSchema, legacyPath, rootPath)
  await moveValidFile('projects.json', ProjectRegistryFileSchema, legacyPath, rootPath)
  await rmdir(legacyPath).catch(error => {
    // "corvana" in the home folder may also be a folder of the user's own.
    if (!['ENOTEMPTY', 'EEXIST'].includes(fileErrorCode(error) ?? '')) throw error
  })
}

async function moveValidFile(
  name: string,
  schema: z.ZodType,
  legacyPath: string,
  rootPath: string,
): Promise<void> {
  const source = path.join(legacyPath, name)
  const target = path.join(rootPath, name)
  const isValid = (file: string) =>
    readStoredJson(file, schema).then(
      record => record !== undefined,
      () => false,
    )
  if (!(await isValid(source)) || (await isValid(target))) return
  await rm(target, { force: true })
  await copyFile(source, target, constants.COPYFILE_EXCL)
  if (!(await isValid(target))) throw new Error(`Migrated ${name} could not be verified.`)
  await rm(source)
}
