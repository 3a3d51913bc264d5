/*
 * Builds a throw-away folder under the system's temporary directory, points the application's
 * paths into it and runs a project store there. The store asks the fixture for the time, so a test
 * can let days pass while the same store stays open. A restart replaces the store but keeps the
 * files and the clock, which shows what survives on disk.
 */
import { mkdir, mkdtemp, readdir, realpath, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { WorkspaceRecord, WorkspaceTab } from '../../shared/workspace-record.ts'
import { setAppPaths } from '../base/app-paths.ts'
import { globalRoot } from '../project/global-root.ts'
import { ProjectStore } from '../project/project-store.ts'

/** A store with a user-data folder, a home and a clock of its own, for tests and benchmarks. */
export class StoreFixture {
  time = new Date('2026-03-01T09:00:00.000Z')
  store!: ProjectStore
  private constructor(readonly folder: string) {}

  static async create(): Promise<StoreFixture> {
    // The temporary directory may lie behind a symbolic link, as on macOS; the resolved path is
    // the one that other code reports after resolving.
    const folder = await realpath(await mkdtemp(path.join(tmpdir(), 'corvana-store-')))
    const fixture = new StoreFixture(folder)
    for (const name of ['user-data', 'home', 'documents']) await mkdir(path.join(folder, name))
    setAppPaths({
      documents: path.join(folder, 'documents'),
      home: path.join(folder, 'home'),
      temp: folder,
      userData: path.join(folder, 'user-data'),
    })
    // Comes last, once the folders exist and the paths point to them.
    fixture.restart()
    return fixture
  }

  /** A new run of the application on the same files. */
  restart(): void {
    // The clock reads `time` at each call, so a later `passDays` reaches this store too.
    this.store = new ProjectStore(globalRoot(), { now: () => this.time })
  }

  /**
   * A day is exactly 24 hours: one day after 09:00 UTC on 1 March is 09:00 UTC on 2 March.
   */
  passDays(days: number): void {
    this.time = new Date(this.time.getTime() + days * 24 * 60 * 60 * 1000)
  }

  path(...segments: string[]): string {
    return path.join(this.folder, ...segments)
  }

  async open(name = 'work'): Promise<{ projectId: string; root: string }> {
    const root = this.path(name)
    const { manifest } = await this.store.openProject(root)
    return { projectId: manifest.projectId, root }
  }

  async remove(): Promise<void> {
    await rm(this.folder, { force: true, recursive: true })
  }
}

/**
 * `more` is spread last, so it wins over these defaults.
 */
export function workspaceOf(tabs: WorkspaceTab[], more: Partial<WorkspaceRecord> = {}): WorkspaceRecord {
  return { activeTabId: null, layout: {}, schemaVersion: 1, tabs, ...more }
}

/**
 * Looks through all subfolders too, and returns paths relative to `folder`.
 */
export async function temporaryFilesIn(folder: string): Promise<string[]> {
  const names = await readdir(folder, { recursive: true })
  return names.filter(name => name.endsWith('.tmp'))
}
