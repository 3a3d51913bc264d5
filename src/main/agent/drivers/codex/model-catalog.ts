import { readFile } from 'node:fs/promises'
import { userDataPath } from '../../../base/app-paths.ts'
import { writeFileAtomically } from '../../../base/atomic-write.ts'
import { runAgentProgram } from '../../programs/agent-process.ts'
import { findAgent } from '../../programs/agent-program.ts'

const LISTING_LIMIT_MS = 10_000

export interface CatalogOverride {
  args: string[]
  /** The file's content is new, so a running process has an old one. */
  rewritten: boolean
}

/**
 * Codex would split its work among agents of its own, whose steps no chat shows. A copy of its model list without that
 * ability makes it work alone. Without a list, Codex keeps its own.
 */
export async function writeSingleAgentCatalog(): Promise<CatalogOverride> {
  try {
    const { executable, environment } = await findAgent('codex')
    const { exitCode, stdout } = await runAgentProgram({
      executable,
      args: ['debug', 'models'],
      environment,
      timeoutMs: LISTING_LIMIT_MS,
      timeoutMessage: 'codex debug models timed out',
    })
    if (exitCode !== 0) throw new Error(`codex debug models exited with ${exitCode}`)
    const catalog = singleAgentCatalog(stdout)
    if (!catalog) return { args: [], rewritten: false }
    const file = userDataPath('codex-single-agent-model-catalog.json')
    const stored = await readFile(file, 'utf8').catch(() => undefined)
    const rewritten = stored !== catalog
    if (rewritten) await writeFileAtomically(file, catalog)
    return { args: ['-c', `model_catalog_json=${JSON.stringify(file)}`], rewritten }
  } catch {
    // Not installed, too old, or offline.
    return { args: [], rewritten: false }
  }
}

/** The listing with every model working alone; nothing when it names no model. */
export function singleAgentCatalog(listing: string): string | undefined {
  if (!listing.trim()) return undefined
  const catalog = JSON.parse(listing) as { models?: Record<string, unknown>[] }
  if (!catalog.models?.length) return undefined
  const models = catalog.models.map(model => ({ ...model, multi_agent_version: null }))
  return `${JSON.stringify({ ...catalog, models })}\n`
}
