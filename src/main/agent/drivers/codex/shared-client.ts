import { settlesWithin } from '../../../../shared/settles-within.ts'
import { CodexAppServerClient } from './app-server-client.ts'
import { type CatalogOverride, writeSingleAgentCatalog } from './model-catalog.ts'

const CATALOG_WAIT_MS = 3000

let current: CodexAppServerClient | undefined
/** Earlier ones, until what still needs them has ended. */
const retiredClients = new Set<CodexAppServerClient>()
let catalogArgs: string[] = []
let catalogRefresh: Promise<void> | undefined
/** The catalogue of a new account is asked for once, not by every run that finds the old one expired. */
let refreshedGeneration: number | undefined

/** The one Codex process that all runs and listings share, started. */
export async function codexClient(): Promise<CodexAppServerClient> {
  const held = current
  if (held && (await held.makesWay()) && current === held) {
    retiredClients.add(held)
    current = undefined
  }
  if (!current || current.routingRetired) {
    const firstCatalog = catalogRefresh ?? (catalogArgs.length === 0 ? refreshCatalog() : undefined)
    if (firstCatalog) await settlesWithin(firstCatalog, CATALOG_WAIT_MS)
    if (current?.routingRetired) retiredClients.add(current)
    if (!current || current.routingRetired) current = createClient()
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

function createClient(): CodexAppServerClient {
  const client = new CodexAppServerClient(['app-server', ...catalogArgs], undefined, undefined, () =>
    retiredClients.delete(client),
  )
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

/** On quit; the processes would otherwise be taken for crashed ones. */
export function closeCodexClients(): void {
  for (const client of retiredClients) client.close()
  current?.close()
}
