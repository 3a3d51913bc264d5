import { z } from 'zod'

/** `pi` is the managed cloud agent, shown as "Corvana Agent". */
export const AGENT_DRIVER_IDS = ['codex', 'claude-code', 'pi'] as const
export type AgentDriverId = (typeof AGENT_DRIVER_IDS)[number]

export const REASONING_EFFORTS = ['low', 'medium', 'high', 'xhigh', 'max', 'ultra'] as const
export type ReasoningEffort = (typeof REASONING_EFFORTS)[number]
export const DEFAULT_REASONING_EFFORT: ReasoningEffort = 'high'

/** What the Claude agent accepts; it has no `ultra`. */
export const CLAUDE_REASONING_EFFORTS = ['low', 'medium', 'high', 'xhigh', 'max'] as const
export type ClaudeReasoningEffort = (typeof CLAUDE_REASONING_EFFORTS)[number]

export function isClaudeReasoningEffort(effort: string): effort is ClaudeReasoningEffort {
  return (CLAUDE_REASONING_EFFORTS as readonly string[]).includes(effort)
}

export interface AgentDriverCapabilities {
  supportsSteer: boolean
  /** Where a steered message takes effect: when the driver accepts it, or at the run's `steer-applied` event. */
  steerOutputBoundary: 'acceptance' | 'driver-event'
  /** What the user types before a skill's name; absent where the agent has no skills. */
  skillInvocationPrefix?: '/' | '$'
}

export const AGENT_DRIVER_CAPABILITIES: Record<AgentDriverId, AgentDriverCapabilities> = {
  pi: { supportsSteer: false, steerOutputBoundary: 'acceptance' },
  'claude-code': { supportsSteer: true, steerOutputBoundary: 'driver-event', skillInvocationPrefix: '/' },
  codex: { supportsSteer: true, steerOutputBoundary: 'acceptance', skillInvocationPrefix: '$' },
}

export const MODEL_ID_PATTERN = /^[A-Za-z0-9][\w.:@[\]/-]{0,127}$/
const modelId = z.string().regex(MODEL_ID_PATTERN)

/** One model that an agent offers, as the model menu shows it. */
export const ModelCatalogEntrySchema = z.object({
  id: modelId,
  displayName: z.string().min(1).max(512),
  description: z.string().max(512).optional(),
  isDefault: z.boolean().optional(),
  defaultReasoningEffort: z.enum(REASONING_EFFORTS).optional(),
  reasoningEfforts: z
    .array(z.object({ id: z.enum(REASONING_EFFORTS), description: z.string().max(512).optional() }))
    .max(16)
    .optional(),
  /** The model that an alias such as `opus` stands for at the moment. */
  resolvedModel: z.string().min(1).max(128).optional(),
})
export type ModelCatalogEntry = z.infer<typeof ModelCatalogEntrySchema>

export const MAX_CATALOG_MODELS = 100

/** Shown until the agents themselves were asked for their models. */
export const BUILTIN_AGENT_MODELS: Record<AgentDriverId, readonly ModelCatalogEntry[]> = {
  pi: [],
  'claude-code': [
    { id: 'opus', displayName: 'Opus' },
    { id: 'sonnet', displayName: 'Sonnet' },
    { id: 'haiku', displayName: 'Haiku' },
  ],
  codex: [{ id: 'gpt-6-astra', displayName: 'GPT-6-Astra', isDefault: true }],
}

export function defaultCatalogModel(models: readonly ModelCatalogEntry[]): ModelCatalogEntry | undefined {
  return models.find(model => model.isDefault)
}

export interface AgentModelCatalog {
  driverId: AgentDriverId
  models: ModelCatalogEntry[]
  /** `remote` comes fresh from the agent, `cache` from an earlier start, `builtin` from the list above. */
  source: 'remote' | 'cache' | 'builtin'
}

/** One row of `agent.getDriverStatuses`. */
export interface DriverStatus {
  id: AgentDriverId
  /** The agent's program was found, or the agent runs without one. */
  installed: boolean
  isConfigured: boolean
  /** Absent or null when the probe gave no answer on it. */
  loggedIn?: boolean | null
  updateRequired?: boolean
  credentialSource?: 'local-cli' | 'environment' | 'secure-storage'
  hasStoredCredential?: boolean
  /** For the user: why the saved credential or its storage can't be used. */
  configurationError?: string
}

export type RuntimeReadinessState =
  'ready' | 'notInstalled' | 'loginRequired' | 'loggingIn' | 'upgradeRequired' | 'checkFailed' | 'checking'

/** Whether one agent can run on this machine, and what is missing if not. */
export interface RuntimeReadiness {
  driverId: AgentDriverId
  state: RuntimeReadinessState
  version?: string
  requirement?: string
  detail?: string
  /** Where the sign-in that is under way goes on, for when no browser opens. */
  link?: string
}
