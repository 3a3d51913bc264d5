/*
 * Puts Codex behind the driver interface that the app has for its agents. Runs, steering, tool
 * answers and titles go straight to functions of other modules, while the listings of skills and
 * models and the removal of stored sessions are written out here. Both listings ask the shared
 * client through one helper, and their replies are then mapped to the app's own shapes, without
 * disabled skills, hidden models or unknown reasoning efforts.
 */
import {
  AGENT_DRIVER_CAPABILITIES,
  type ModelCatalogEntry,
  REASONING_EFFORTS,
  type ReasoningEffort,
} from '../../../../shared/agent-drivers.ts'
import type { SlashCommand } from '../../../../shared/agent-tools/agent-run.ts'
import type { AgentDriver } from '../driver.ts'
import { deleteSessionRecord } from '../session-index.ts'
import { answerToolCall } from '../tool-bridge.ts'
import { generateCodexTitle } from './brief-question.ts'
import type { CodexModel, CodexSkill } from './protocol.ts'
import { steerCodexRun, streamCodexRun } from './run.ts'
import { codexClient } from './shared-client.ts'

export const codexDriver: AgentDriver = {
  id: 'codex',
  capabilities: AGENT_DRIVER_CAPABILITIES.codex,
  stream: streamCodexRun,
  steer: steerCodexRun,
  respondToToolCall: answerToolCall,
  generateTitle: generateCodexTitle,

  async prewarm() {
    await codexClient()
    return { prewarmed: true }
  },

  async listCommands({ refresh, workspacePath }) {
    const { data } = await listing<{ data: { skills: CodexSkill[] }[] }>('skills/list', {
      ...(workspacePath && { cwds: [workspacePath] }),
      forceReload: refresh,
    })
    // A skill without the flag counts as enabled; an explicit false is what hides it.
    return data.flatMap(({ skills }) => skills.filter(skill => skill.enabled !== false).map(slashCommand))
  },

  async listModels({ signal }) {
    const models: CodexModel[] = []
    let cursor: string | null = null
    // The first page is requested even if the signal is already aborted, as the check comes after
    // each page. An abort between pages raises no error: the models read so far are returned as a
    // shorter list.
    do {
      const page: { data: CodexModel[]; nextCursor?: string | null } = await listing('model/list', { cursor })
      models.push(...page.data)
      cursor = page.nextCursor ?? null
    } while (cursor && !signal.aborted)
    return models.filter(model => !model.hidden).map(catalogEntry)
  },

  async releaseSessions({ sessionId, workspacePath }) {
    // The result is a count of removed records, so a missing session or workspace gives 0.
    if (!sessionId || !workspacePath) return 0
    const key = { workspacePath, driverId: 'codex', conversationId: sessionId } as const
    return (await deleteSessionRecord(key)) ? 1 : 0
  },

  async releaseSessionMappings({ sessionId, workspacePath }) {
    if (!workspacePath) return
    await deleteSessionRecord({ workspacePath, driverId: 'codex', conversationId: sessionId })
  },
}

/** A question that nobody's run depends on: it begins with the current sign-in and never holds the process. */
async function listing<Result>(method: string, params: unknown): Promise<Result> {
  const client = await codexClient()
  const release = await client.acquireRun()
  // Given back before the question is sent, so a slow reply doesn't keep a run occupied.
  release()
  return client.request<Result>(method, params, { fatalOnTimeout: false })
}

const SKILL_SOURCES: Record<string, SlashCommand['source']> = {
  user: 'user',
  repo: 'project',
  system: 'builtin',
  admin: 'admin',
}

function slashCommand({ name, description, shortDescription, scope }: CodexSkill): SlashCommand {
  // An empty short description also falls back to the long one.
  return { name, description: shortDescription || description, source: SKILL_SOURCES[scope] ?? 'unknown' }
}

function catalogEntry(model: CodexModel): ModelCatalogEntry {
  const {
    defaultReasoningEffort,
    description,
    displayName,
    isDefault,
    supportedReasoningEfforts = [],
  } = model
  // An effort that the app doesn't know yields an empty array, which flatMap drops.
  const efforts = supportedReasoningEfforts.flatMap(({ reasoningEffort: id, description: text }) =>
    isKnownEffort(id) ? [{ id, ...(text && { description: text.slice(0, 512) }) }] : [],
  )
  // Fields without a value are left out altogether: a model with no known effort gets no
  // reasoningEfforts, not an empty list.
  return {
    id: model.model,
    displayName: displayName || model.model,
    ...(description && { description: description.slice(0, 512) }),
    ...(isDefault && { isDefault }),
    ...(efforts.length > 0 && { reasoningEfforts: efforts }),
    ...(defaultReasoningEffort && isKnownEffort(defaultReasoningEffort) && { defaultReasoningEffort }),
  }
}

function isKnownEffort(effort: string): effort is ReasoningEffort {
  return (REASONING_EFFORTS as readonly string[]).includes(effort)
}
