/*
 * Builds the driver through which the application runs Claude Code with the agent library. A
 * conversation's turn becomes a `ClaudeRun`, kept by its run id while it plays so that `steer` can
 * find it. Titles, learning from messages and the lists of commands and models go through
 * `consult` instead, which opens a query, reads one answer and closes it. Both ways share
 * `services`; its sessions, background commands and waiting start also let `prewarm` prepare a
 * conversation's next start and the release methods undo it.
 */
import { randomUUID } from 'node:crypto'
import { mkdir } from 'node:fs/promises'
import type { ModelInfo, Options, Query, SDKUserMessage } from '@anthropic-ai/claude-agent-sdk'
import { AGENT_DRIVER_CAPABILITIES, type ModelCatalogEntry } from '../../../../shared/agent-drivers.ts'
import type { SlashCommand } from '../../../../shared/agent-tools/agent-run.ts'
import { userDataPath } from '../../../base/app-paths.ts'
import { machineCredentials, resolveClaudeCredential } from '../../programs/claude-credential.ts'
import { buildClaudeEnvironment } from '../../programs/claude-environment.ts'
import type { AgentDriver } from '../driver.ts'
import { EventQueue } from '../event-queue.ts'
import { folderWithoutProject } from '../folder-without-project.ts'
import { learnFromMessages } from '../memory-learning.ts'
import { buildRunAccessPolicy } from '../run-access-policy.ts'
import { TITLE_INSTRUCTIONS, titlePrompt } from '../title-prompt.ts'
import { answerToolCall } from '../tool-bridge.ts'
import { BackgroundCommands } from './background-commands.ts'
import { userMessage } from './prompt.ts'
import { claudeBaseOptions } from './query-options.ts'
import { ClaudeRun, type ClaudeRunServices, sessionFingerprint } from './run.ts'
import { ClaudeSessionRegistry } from './session-registry.ts'
import { configDirectoryOf, findUserSkills, skillSettingSources } from './skills.ts'
import { prepareClaude, startClaude, startKey } from './start.ts'
import { WaitingStart } from './waiting-start.ts'

const MAX_TEXT_LENGTH = 512
/**
 * Holds only for a caller of `askBriefly` that brings no signal of its own, as learning from
 * messages does.
 */
const BRIEF_ANSWER_LIMIT_MS = 60_000
/** Claude Code's own commands are made for its terminal; these say or do something in a chat too. */
const CHAT_COMMANDS = ['context', 'init', 'security-review', 'simplify', 'usage']

/** Everything that tests replace; without it the driver uses the library and what is on this machine. */
export type ClaudeDriverDependencies = Partial<
  Omit<ClaudeRunServices, 'background' | 'sessions' | 'waiting' | 'commandsChanged' | 'completed'> & {
    sessionLimit: number
    /** Looks for lasting facts in what the user wrote, for the workspace's memory. */
    learnsFromRuns: boolean
  }
>

/**
 * `options` is spread last in `consult` and so wins over what is set there. Without `input`
 * nothing is sent, which is enough to ask for commands or models.
 */
interface Consultation {
  input?: SDKUserMessage
  workspacePath?: string
  withSkills?: boolean
  options?: Options
}

export function createClaudeDriver(dependencies: ClaudeDriverDependencies = {}): AgentDriver {
  const { sessionLimit, learnsFromRuns, ...replaced } = dependencies
  const activeRuns = new Map<string, ClaudeRun>()
  const commands = new Map<string, SlashCommand[]>()
  // The order counts: `replaced` follows the defaults so that it wins over them, and precedes the
  // parts that belong to this driver alone.
  const services: ClaudeRunServices = {
    ...machineCredentials,
    // The library is heavy, and most starts of the application don't need it.
    query: async params => (await import('@anthropic-ai/claude-agent-sdk')).query(params),
    resolveSettings: async options =>
      (await import('@anthropic-ai/claude-agent-sdk')).resolveSettings(options),
    renameSession: async (...session) =>
      (await import('@anthropic-ai/claude-agent-sdk')).renameSession(...session),
    ...replaced,
    background: new BackgroundCommands(),
    sessions: new ClaudeSessionRegistry(sessionLimit),
    waiting: new WaitingStart(),
    // Forgets the lists of all workspaces, as it isn't told which one changed.
    commandsChanged: () => commands.clear(),
    completed({ workspacePath }, written) {
      // Not awaited, so the run's end doesn't wait for another question to the model. Without a
      // workspace there is no memory to add to.
      if (learnsFromRuns && workspacePath) void learnFromMessages(workspacePath, written, askBriefly)
    },
  }

  /** Starts Claude Code for a question of the application's own, which leaves no session behind. */
  async function consult<Answer>(
    read: (query: Query) => Promise<Answer>,
    { input, workspacePath, withSkills, options }: Consultation = {},
  ): Promise<Answer> {
    const credential = await resolveClaudeCredential(services)
    const cwd = workspacePath ?? (await folderWithoutProject())
    const environment = await buildClaudeEnvironment(credential, userDataPath('claude-agent'))
    // Needs the finished environment, which determines the configuration directory where the
    // skills are looked for.
    const skills = withSkills ? await findUserSkills(configDirectoryOf(environment)) : []
    // Left open: Claude Code ends with its input.
    const prompt = new EventQueue<SDKUserMessage>()
    if (input) prompt.push(input)
    const base = claudeBaseOptions(credential, environment, cwd)
    const query = await services.query({
      prompt,
      options: {
        ...base,
        persistSession: false,
        settings: { disableAllHooks: true },
        settingsDelivery: 'argv',
        settingSources: skillSettingSources(skills),
        skills,
        ...options,
      },
    })
    try {
      // The `await` is needed: a bare `return` would run `finally` at once and close the query
      // while `read` still uses it.
      return await read(query)
    } finally {
      prompt.end()
      query.close()
    }
  }

  /** A small question to the smallest model, which gets no tools. */
  async function askBriefly(
    systemPrompt: string,
    text: string,
    signal = AbortSignal.timeout(BRIEF_ANSWER_LIMIT_MS),
  ): Promise<string | null> {
    // The library takes a controller, while callers hold a signal, so an abort is passed from one
    // to the other.
    const abortController = new AbortController()
    signal.addEventListener('abort', () => abortController.abort(), { once: true })
    const input = await userMessage(text, {}, randomUUID())
    return consult(
      async query => {
        // The first result decides, and whatever comes before it is skipped. A result of subtype
        // `success` with `is_error` set still gives null, as does a stream that ends without a
        // result; an error that is thrown reaches the caller.
        for await (const message of query) {
          if (message.type !== 'result') continue
          return message.subtype === 'success' && !message.is_error ? message.result : null
        }
        return null
      },
      { input, options: { abortController, model: 'haiku', systemPrompt, tools: [] } },
    )
  }

  return {
    id: 'claude-code',
    capabilities: AGENT_DRIVER_CAPABILITIES['claude-code'],

    stream(request) {
      const run = new ClaudeRun(request, services)
      // Registered before it plays and removed however it ends. The events are returned at once,
      // while the run goes on by itself.
      activeRuns.set(request.runId, run)
      void run.play().finally(() => activeRuns.delete(request.runId))
      return run.events
    },
    // A run that is over is no longer in the map, so the caller is told to begin a new one with
    // the message.
    steer: async request =>
      (await activeRuns.get(request.runId)?.steer(request)) ?? { accepted: false, fallback: 'new-run' },
    respondToToolCall: answerToolCall,

    generateTitle: request => askBriefly(TITLE_INSTRUCTIONS, titlePrompt(request), request.signal),

    async listCommands({ refresh, workspacePath = '' }) {
      const known = commands.get(workspacePath)
      // An empty list counts as known too, so a workspace without commands isn't asked about again
      // until a refresh.
      if (known && !refresh) return known
      // The empty string is only the key for "no workspace". It has to become undefined here,
      // because `??` in `consult` would keep it as the working directory.
      const listed = await consult(query => query.supportedCommands(), {
        workspacePath: workspacePath || undefined,
        withSkills: true,
      })
      // The user's own commands all stay, built-in ones only if they are in `CHAT_COMMANDS`:
      // `usage` is kept, a built-in `foo` is dropped.
      const found = listed
        .filter(({ name, builtin }) => !builtin || CHAT_COMMANDS.includes(name))
        .map(({ name, description, argumentHint, builtin }) => ({
          name,
          ...(description && { description }),
          ...(argumentHint && { argumentHint }),
          source: builtin ? ('builtin' as const) : ('user' as const),
        }))
      commands.set(workspacePath, found)
      return found
    },

    async listModels({ signal }) {
      const abortController = new AbortController()
      signal.addEventListener('abort', () => abortController.abort(), { once: true })
      const models = await consult(query => query.supportedModels(), { options: { abortController } })
      return models.map(catalogEntry)
    },

    /** For a conversation Claude Code begins already. Without one only the library is loaded. */
    async prewarm({ permissionMode, ...request }) {
      const { session, workspacePath } = request
      if (!session || !workspacePath) {
        await import('@anthropic-ai/claude-agent-sdk')
        return { prewarmed: true }
      }
      const conversation = { sessionId: session.id, workspacePath }
      const runtimeDirectory = userDataPath('claude-agent')
      // Readable by its owner alone if it is created here; a directory that exists already is no
      // error and keeps its mode.
      await mkdir(runtimeDirectory, { recursive: true, mode: 0o700 })
      const turn = { ...request, policy: buildRunAccessPolicy(permissionMode, request) }
      const setup = await prepareClaude(services, turn, workspacePath, runtimeDirectory)
      const record = await services.sessions.read(conversation)
      // Resumes only if the session was recorded with the same fingerprint as this setup.
      // Otherwise `resume` is undefined and a new session is started.
      const resume = record?.fingerprint === sessionFingerprint(setup) ? record.providerSessionId : undefined
      // Forks only what is resumed, and only while `background` has something for the
      // conversation. With a matching record and such a command this gives `fork: true`, which
      // becomes `forkSession` in the query's options.
      const claudeSession = { fork: resume !== undefined && services.background.has(conversation), resume }
      // A session that is being written in would be read half.
      if (services.sessions.isActive(conversation)) return { prewarmed: false }
      // The start is handed over as a function, together with a key made from the same setup and
      // session, so nothing is started before `begin` calls it.
      const prewarmed = await services.waiting.begin(conversation, startKey(setup, claudeSession), () =>
        startClaude(services, setup, claudeSession),
      )
      return { prewarmed }
    },

    // Returns how many sessions were retired, 1 or 0. Without a session id only the waiting start
    // is ended, and the count is 0.
    async releaseSessions({ sessionId, workspacePath }) {
      services.waiting.end({ sessionId, workspacePath })
      if (sessionId) services.background.end({ sessionId, workspacePath })
      return sessionId && (await services.sessions.retire({ sessionId, workspacePath })) ? 1 : 0
    },
    // Unlike `releaseSessions`, leaves background commands alone and forgets the session instead
    // of retiring it.
    async releaseSessionMappings({ sessionId, workspacePath }) {
      services.waiting.end({ sessionId, workspacePath })
      await services.sessions.forget({ sessionId, workspacePath })
    },
  }
}

/**
 * Leaves out what is empty instead of passing it on. Efforts `['low', 'high']` become `[{ id:
 * 'low' }, { id: 'high' }]`, and a description of 600 characters is cut to 512.
 */
function catalogEntry(model: ModelInfo): ModelCatalogEntry {
  const { description, displayName, resolvedModel, supportedEffortLevels = [], value } = model
  return {
    id: value,
    displayName: displayName.slice(0, MAX_TEXT_LENGTH),
    ...(description && { description: description.slice(0, MAX_TEXT_LENGTH) }),
    ...(resolvedModel && { resolvedModel }),
    ...(value === 'default' && { isDefault: true }),
    ...(supportedEffortLevels.length > 0 && { reasoningEfforts: supportedEffortLevels.map(id => ({ id })) }),
  }
}

export const claudeDriver = createClaudeDriver({ learnsFromRuns: true })
