import { settlesWithin } from '../../run-admission.ts'
import { CodexAppServerClient } from './app-server-client.ts'
import { type CatalogOverride, writeSingleAgentCatalog } from './model-catalog.ts'

const CATALOG_WAIT_MS = 3000

let current: CodexAppServerClient | undefined
let catalogArgs: string[] = []
let catalogRefresh: Promise<void> | undefined
/** The catalogue of a new account is asked for once, not by every run that finds the old one expired. */
let refreshedGeneration: number | undefined

/** The one Codex process that all runs and listings share, started. */
export async function codexClient(): Promise<CodexAppServerClient> {
  if (!current || current.routingRetired) {
    const firstCatalog = catalogRefresh ?? (catalogArgs.length === 0 ? refreshCatalog() : undefined)
    if (firstCatalog) await settlesWithin(firstCatalog, CATALOG_WAIT_MS)
    if (!current || current.routingRetired) {
      current = new CodexAppServerClient(['app-server', ...catalogArgs])
    }
  }
  const client = current
  await client.start()
  if (client.catalogOverrideExpired && refreshedGeneration !== client.generation) {
    refreshedGeneration = client.generation
    catalogArgs = []
    void refreshCatalog()
  }
  return client
}

function refreshCatalog(): Promise<void> {
  catalogRefresh ??= writeSingleAgentCatalog()
    .then(applyCatalog)
    .finally(() => {
      catalogRefresh = undefined
    })
  return catalogRefresh
}

function applyCatalog({ args, rewritten }: CatalogOverride): void {
  const changed = rewritten || args.join('\n') !== catalogArgs.join('\n')
  catalogArgs = args
  if (changed) current?.applyCatalogOverrideArgs(args)
}

/** On quit; the process would otherwise be taken for a crashed one. */
export function closeCodexClient(): void {
  current?.close()
}
