import { z } from 'zod'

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

/** Said of what is sent in a Task's chat, beside a page or into a running turn, and of what was sent beside a page before. */
export type AttachmentRefusal = 'beside' | 'besideEarlier' | 'task' | 'turn'

/** Each is drawn in `renderer/controls/agent-symbol.tsx`. */
export type AgentIcon = 'claude' | 'codex' | 'corvana'

/** What an agent is and can do, for pages and main process alike. Its driver is named in `main/agent/agents.ts`. */
export interface AgentEntry {
  /** What a chat calls it, and how its menu describes it. */
  name: string
  description: string
  /** What the user has or buys: Settings, the welcome and the set-up speak of that. */
  product: {
    name: string
    icon: AgentIcon
    /** How the welcome describes it. */
    welcome: string
    /** How Settings do; `computer` is what the user calls his. */
    settings: (computer: string) => string
  }
  /** It runs as a program of the user's own, which may be missing, too old or signed out. */
  program?: { installationPage: string; setupGuide: string }
  /** It runs on an API key, too, where its program is missing. So far only Claude's can be asked for, stored and found. */
  takesKey?: true
  costsCredits?: true
  /** Without a model in the request it takes its own; the others are told the first choice of their list. */
  picksOwnModel?: true
  /** The attachments that it reads; all when left out. */
  attachments?: { mediaTypes: readonly string[]; refusals: Record<AttachmentRefusal, string> }
  /** Which files named in the context it may read: not the one that is open in an editor which lends its tools, or none. */
  contextFiles: 'all' | 'not-open' | 'none'
  /** The efforts that it knows, and those offered with a model that lists none; it has no efforts when left out. */
  effort?: { known: readonly ReasoningEffort[]; unlisted?: readonly ReasoningEffort[] }
  capabilities: AgentDriverCapabilities
  /** How many of its runs a machine carries at once. */
  maxRuns: number
  /** Shown until the agent itself was asked for its models. */
  models: readonly ModelCatalogEntry[]
}

const CLAUDE_ATTACHMENT_REFUSAL =
  'Claude Agent can use PNG, JPEG, GIF, or WebP images and PDFs, but not other files yet. Remove those attachments or choose Codex.'

/** In the order in which menus offer them. */
const AGENTS = {
  codex: {
    name: 'Codex',
    description: 'OpenAI coding agent',
    product: {
      name: 'Codex',
      icon: 'codex',
      welcome: 'OpenAI coding agent.',
      settings: computer => `Runs on your ${computer} with the Codex CLI you installed.`,
    },
    program: {
      installationPage: 'https://developers.openai.com/codex/cli',
      setupGuide: 'https://developers.openai.com/codex/cli',
    },
    contextFiles: 'all',
    effort: { known: REASONING_EFFORTS, unlisted: ['low', 'medium', 'high', 'xhigh'] },
    capabilities: { supportsSteer: true, steerOutputBoundary: 'acceptance', skillInvocationPrefix: '$' },
    maxRuns: 12,
    models: [{ id: 'gpt-6-astra', displayName: 'GPT-6-Astra', isDefault: true }],
  },
  'claude-code': {
    name: 'Claude Agent',
    description: 'Anthropic agent, powered by Claude',
    product: {
      name: 'Claude Code',
      icon: 'claude',
      welcome: "Anthropic's coding agent for the terminal.",
      settings: computer => `Runs on your ${computer} with your own Claude Code sign-in.`,
    },
    program: {
      installationPage: 'https://code.claude.com/docs/en/quickstart',
      setupGuide: 'https://code.claude.com/docs/en/setup',
    },
    takesKey: true,
    picksOwnModel: true,
    attachments: {
      mediaTypes: ['image/gif', 'image/jpeg', 'image/png', 'image/webp', 'application/pdf'],
      refusals: {
        beside: CLAUDE_ATTACHMENT_REFUSAL,
        besideEarlier: CLAUDE_ATTACHMENT_REFUSAL,
        task: CLAUDE_ATTACHMENT_REFUSAL,
        turn: CLAUDE_ATTACHMENT_REFUSAL,
      },
    },
    contextFiles: 'not-open',
    effort: { known: CLAUDE_REASONING_EFFORTS },
    capabilities: { supportsSteer: true, steerOutputBoundary: 'driver-event', skillInvocationPrefix: '/' },
    maxRuns: 4,
    models: [
      { id: 'opus', displayName: 'Opus' },
      { id: 'sonnet', displayName: 'Sonnet' },
      { id: 'haiku', displayName: 'Haiku' },
    ],
  },
  /** The managed agent, which works through the user's account. */
  pi: {
    name: 'Corvana Agent',
    description: 'Corvana models and workspace tools. Uses your credits.',
    product: {
      name: 'Corvana Agent',
      icon: 'corvana',
      welcome: 'Corvana models and tools, using your credits. No CLI account needed.',
      settings: () => 'Use Corvana models and tools with your credit balance.',
    },
    costsCredits: true,
    attachments: {
      mediaTypes: [],
      refusals: {
        beside:
          'Corvana Agent currently accepts text and Corvana workspace tools. Remove the attachments to continue.',
        besideEarlier:
          'Corvana Agent cannot use attachments from earlier messages. Start a new conversation to continue.',
        task: 'Corvana Agent accepts text and workspace tools. Remove attachments or start a new conversation to continue.',
        turn: 'Corvana Agent accepts text and workspace tools. Remove the attachments to continue.',
      },
    },
    contextFiles: 'none',
    capabilities: { supportsSteer: false, steerOutputBoundary: 'acceptance' },
    maxRuns: 4,
    models: [],
  },
} as const satisfies Record<string, AgentEntry>

type Agents = typeof AGENTS
export type AgentDriverId = keyof Agents
type AgentWith<Ability extends keyof AgentEntry> = {
  [Id in AgentDriverId]: Agents[Id] extends Record<Ability, unknown> ? Id : never
}[AgentDriverId]
/** The agents that run as a program of the user's own. */
export type ProgramAgentId = AgentWith<'program'>
export type KeyAgentId = AgentWith<'takesKey'>

export const AGENT_DRIVERS: Record<AgentDriverId, AgentEntry> = AGENTS
export const AGENT_DRIVER_IDS = Object.keys(AGENTS) as AgentDriverId[]

export const AGENT_DRIVER_CAPABILITIES = Object.fromEntries(
  AGENT_DRIVER_IDS.map(id => [id, AGENT_DRIVERS[id].capabilities]),
) as Record<AgentDriverId, AgentDriverCapabilities>

export function needsProgram(id: AgentDriverId): id is ProgramAgentId {
  return AGENT_DRIVERS[id].program !== undefined
}

export function takesKey(id: AgentDriverId): id is KeyAgentId {
  return AGENT_DRIVERS[id].takesKey === true
}

/** For a sentence that speaks of several: "Codex or Claude Code". */
export function productNames(ids: readonly AgentDriverId[], between: string): string {
  return ids.map(id => AGENT_DRIVERS[id].product.name).join(between)
}

export const PROGRAM_AGENT_IDS = AGENT_DRIVER_IDS.filter(needsProgram)
export const KEY_AGENT_IDS = AGENT_DRIVER_IDS.filter(takesKey)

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
