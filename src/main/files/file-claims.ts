import { fileSourceId } from '../project/asset-references.ts'
import type { ProjectLock } from '../project/project-lock.ts'
import type { ProjectStore } from '../project/project-store.ts'

/*
 * A file claims the pictures that it cites under its path, so the claims go where the file goes. Otherwise the pictures
 * would count as unused, and be deleted some weeks later.
 */

export interface CarriedFiles {
  workspacePath: string
  from: string
  to: string
}

/** Moves a file or folder while no save of the project runs. At every moment one of its paths claims the pictures. */
export function moveWithClaims(
  store: ProjectStore,
  files: CarriedFiles,
  move: () => Promise<void>,
): Promise<void> {
  return betweenSaves(store, files.workspacePath, async lock => {
    if (!lock) return move()
    const claims = await claimForTarget(store, lock, files)
    try {
      await move()
      await release(store, lock, files.workspacePath, claims.keys())
    } catch (error) {
      await release(store, lock, files.workspacePath, claims.values())
      throw error
    }
  })
}

/** For changes that read a file first: a save in between would be lost. Without a project there is no lock to hold. */
export async function betweenSaves(
  store: ProjectStore,
  workspacePath: string,
  work: (lock?: ProjectLock) => Promise<void>,
): Promise<void> {
  const isProject = await store.runWorkspaceAssetTransaction(workspacePath, async (_setSource, lock) => {
    await work(lock)
    return true
  })
  if (!isProject) await work()
}

/** Copies a file or folder. The project's saves go on meanwhile, because a copy may take long. */
export async function copyWithClaims(
  store: ProjectStore,
  files: CarriedFiles,
  copy: () => Promise<void>,
): Promise<void> {
  const { workspacePath } = files
  const claims = await store.runWorkspaceAssetTransaction(workspacePath, (_setSource, lock) =>
    claimForTarget(store, lock, files),
  )
  try {
    await copy()
  } catch (error) {
    if (claims?.size)
      await store.runWorkspaceAssetTransaction(workspacePath, (_setSource, lock) =>
        release(store, lock, workspacePath, claims.values()),
      )
    throw error
  }
}

/** Answers the sources at the target by those that they were taken from. */
async function claimForTarget(
  store: ProjectStore,
  lock: ProjectLock,
  { workspacePath, from, to }: CarriedFiles,
): Promise<Map<string, string>> {
  const sources = await store.fileAssetSources(lock, workspacePath, from)
  const [before, after] = [from, to].map(file => fileSourceId(workspacePath, file)) as [string, string]
  const targets = new Map([...sources.keys()].map(id => [id, after + id.slice(before.length)]))
  const claims = new Map([...sources].map(([id, assetIds]) => [targets.get(id)!, assetIds]))
  // Most files cite no picture.
  if (claims.size > 0) await store.updateAssetSources(lock, workspacePath, claims)
  return targets
}

async function release(
  store: ProjectStore,
  lock: ProjectLock,
  workspacePath: string,
  sourceIds: Iterable<string>,
): Promise<void> {
  const sources = new Map(Array.from(sourceIds, id => [id, []]))
  if (sources.size > 0) await store.updateAssetSources(lock, workspacePath, sources)
}
