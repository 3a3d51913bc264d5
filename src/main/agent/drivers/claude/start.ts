import { createHash } from 'node:crypto'
import type { Options, Query, SDKUserMessage } from '@anthropic-ai/claude-agent-sdk'
import type { ClaudeCredential, CredentialSources } from '../../programs/claude-credential.ts'
import { resolveClaudeCredential } from '../../programs/claude-credential.ts'
import { buildClaudeEnvironment } from '../../programs/claude-environment.ts'
import type { DriverRunRequest } from '../driver.ts'
import { EventQueue } from '../event-queue.ts'
import { buildClaudeSystemPrompt } from '../system-prompt.ts'
import type { ToolBridge } from '../tool-bridge.ts'
import { buildClaudeQueryOptions } from './query-options.ts'
import { ForbiddenSettings, type ResolveSettings, verifyClaudeSettings } from './settings-check.ts'
import { configDirectoryOf, findUserSkills, skillSettingSources } from './skills.ts'
import { createToolServer } from './tool-server.ts'

const MAX_COMPLAINTS = 4000

/** What is known of a turn before its message is written. */
export type ClaudeTurn = Pick<
  DriverRunRequest,
  'model' | 'policy' | 'promptProfile' | 'reasoningEffort' | 'toolHost' | 'toolSurface' | 'workspacePath'
> & { session?: { id: string } }

export interface StartServices extends CredentialSources {
  query(params: { prompt: AsyncIterable<SDKUserMessage>; options: Options }): Promise<Query> | Query
  resolveSettings: ResolveSettings
}

export interface ClaudeSetup {
  credential: ClaudeCredential
  environment: Record<string, string>
  /** Where it works. */
  folder: string
  settingSources: 'user'[]
  skills: string[]
  systemPrompt: string
  turn: ClaudeTurn
}

export interface PreparationListener {
  /** From here on a failure may hold what the user must not read. */
  foundEnvironment?(credential: ClaudeCredential, environment: Record<string, string>): void
  leftOutSkills?(configDirectory: string): void
}

export async function prepareClaude(
  services: StartServices,
  turn: ClaudeTurn,
  folder: string,
  runtimeDirectory: string,
  listener: PreparationListener = {},
): Promise<ClaudeSetup> {
  const credential = await resolveClaudeCredential(services)
  const environment = await buildClaudeEnvironment(credential, runtimeDirectory)
  listener.foundEnvironment?.(credential, environment)
  const configDirectory = configDirectoryOf(environment)
  const [skills, systemPrompt] = await Promise.all([
    allowedSkills(services, turn, folder, configDirectory, listener),
    buildClaudeSystemPrompt(turn),
  ])
  const settingSources = skillSettingSources(skills)
  return { credential, environment, folder, settingSources, skills, systemPrompt, turn }
}

/** Skills come with the user's settings. Where those would bring Hooks along, the run does without both. */
async function allowedSkills(
  { resolveSettings }: StartServices,
  { policy }: ClaudeTurn,
  cwd: string,
  configDirectory: string,
  listener: PreparationListener,
): Promise<string[]> {
  const found = policy.nativeRuntime === 'full-access' ? await findUserSkills(configDirectory) : []
  const verify = (skills: readonly string[]) =>
    verifyClaudeSettings(
      { configDirectory, cwd, settingSources: skillSettingSources(skills) },
      resolveSettings,
    )
  try {
    await verify(found)
    return found
  } catch (error) {
    if (found.length === 0 || !(error instanceof ForbiddenSettings)) throw error
  }
  await verify([])
  listener.leftOutSkills?.(configDirectory)
  return []
}

/** Which session of Claude's the turn goes on in. */
export interface ClaudeSession {
  resume?: string
  /** Somebody else may still write in it. */
  fork: boolean
}

/** Claude Code, started for one turn. Until the message comes it only waits. */
export interface ClaudeStart {
  /** Another one for every other turn than the one that it was started for. */
  key: string
  query: Query
  input: EventQueue<SDKUserMessage>
  /** Ends the process, whatever it does. */
  abort: AbortController
  /** Carries out the calls of its tools. */
  bridge: ToolBridge | undefined
  /** What it wrote when it couldn't go on. */
  complaints: string
  /** The process has ended by itself. */
  hasEnded: boolean
  isTitled: boolean
  close(): void
}

export function startKey({ turn, ...setup }: ClaudeSetup, session: ClaudeSession): string {
  const { model, policy, reasoningEffort, toolHost, toolSurface } = turn
  const fixed = [setup, session, model, policy.nativeRuntime, reasoningEffort, toolHost, toolSurface]
  return createHash('sha256').update(JSON.stringify(fixed)).digest('base64url')
}

/** A new session is called `title`, or gets its name later. */
export async function startClaude(
  services: Pick<StartServices, 'query'>,
  setup: ClaudeSetup,
  session: ClaudeSession,
  title?: string,
): Promise<ClaudeStart> {
  const input = new EventQueue<SDKUserMessage>()
  const abort = new AbortController()
  const toolServer = await createToolServer(setup.turn, async (name, args, signal) =>
    start.bridge
      ? start.bridge.call(name, args, signal)
      : { success: false, message: 'No message has been sent yet.' },
  )
  const options = buildClaudeQueryOptions(setup, toolServer, session, {
    abortController: abort,
    complain: text => {
      start.complaints = (start.complaints + text).slice(-MAX_COMPLAINTS)
    },
    ended: () => {
      start.hasEnded = true
    },
    title,
  })
  const start: Omit<ClaudeStart, 'query'> = {
    abort,
    bridge: undefined,
    close() {
      input.cancel()
      query.close()
      void toolServer.instance.close()
    },
    complaints: '',
    hasEnded: false,
    input,
    isTitled: title !== undefined,
    key: startKey(setup, session),
  }
  const query = await services.query({ options, prompt: input })
  return Object.assign(start, { query })
}
