import { KeyedQueue } from '../../shared/queue.ts'
import type { SavedAsset } from '../project/asset-store.ts'
import { projectStore } from '../project/project-store.ts'

interface Claim {
  /** The imports that need the asset and aren't settled yet. */
  tokens: Set<string>
  /** Set when one of them brought it into the project. */
  created?: SavedAsset
}

/** Assets that imports have stored while it isn't known yet whether their Tasks will stay. */
export class ImportClaims {
  readonly #claims = new Map<string, Claim>()
  readonly #queue = new KeyedQueue()

  /** Stores and claims one asset after the other: a release in between must not take it away again. */
  store(projectId: string, token: string, save: () => Promise<SavedAsset>): Promise<void> {
    return this.#queue.run(projectId, async () => {
      const saved = await save()
      const key = keyOf(projectId, saved.asset.sha256)
      const claim = this.#claims.get(key) ?? { tokens: new Set() }
      claim.tokens.add(token)
      if (saved.created) claim.created = saved
      this.#claims.set(key, claim)
    })
  }

  /** Settles one import. What it alone brought in goes again, unless something cites it by now. */
  release(projectId: string, token: string, outcome: 'commit' | 'rollback'): Promise<void> {
    return this.#queue.run(projectId, async () => {
      const unwanted: SavedAsset[] = []
      for (const [key, claim] of this.#claims) {
        if (!key.startsWith(keyOf(projectId, '')) || !claim.tokens.delete(token) || claim.tokens.size > 0)
          continue
        this.#claims.delete(key)
        if (outcome === 'rollback' && claim.created) unwanted.push(claim.created)
      }
      const results = await Promise.allSettled(
        unwanted.map(saved => projectStore().discardNewlyCreatedUnreferencedAsset(projectId, saved)),
      )
      for (const result of results) if (result.status === 'rejected') throw result.reason
    })
  }
}

function keyOf(projectId: string, assetId: string): string {
  return `${projectId}\n${assetId}`
}
