import { createRequire } from 'node:module'
import type { McpSdkServerConfigWithInstance, Options } from '@anthropic-ai/claude-agent-sdk'
import { isClaudeReasoningEffort } from '../../../../shared/agent-drivers.ts'
import type { ClaudeCredential } from '../../programs/claude-credential.ts'
import { agentServices } from '../services.ts'
import { CLAUDE_NATIVE_TOOL_NAMES } from './native-tools.ts'
import { claudeSpawner } from './process.ts'
import type { ClaudeSession, ClaudeSetup } from './start.ts'
import { TOOL_SERVER, toolServerNames } from './tool-server.ts'

/** Works without the user's machine, so every run may use it. */
export const ALWAYS_ALLOWED_TOOLS: readonly string[] = ['WebSearch']
/** Of more tools than these, Claude looks for the ones that it needs. */
const MAX_LISTED_TOOLS = 20

export interface StartListeners {
  abortController: AbortController
  /** Hears what Claude Code writes when it can't go on. */
  complain(text: string): void
  /** The process is over. */
  ended(): void
  /** What a new session is called. */
  title: string | undefined
}

/** What every use of the library has in common: the credential's program, its environment, and nothing of the user's. */
export function claudeBaseOptions(
  credential: ClaudeCredential,
  environment: Record<string, string>,
  cwd: string,
  complain: (text: string) => void = () => {},
  ended?: () => void,
): Options {
  return {
    cwd,
    env: environment,
    pathToClaudeCodeExecutable:
      credential.kind === 'local-cli' ? credential.executable : packagedClaudeExecutable(),
    plugins: [],
    promptSuggestions: false,
    settingSources: [],
    spawnClaudeCodeProcess: claudeSpawner(complain, ended),
    strictMcpConfig: true,
  }
}

export function buildClaudeQueryOptions(
  { credential, environment, folder, settingSources, skills, systemPrompt, turn }: ClaudeSetup,
  toolServer: McpSdkServerConfigWithInstance,
  { fork, resume }: ClaudeSession,
  { abortController, complain, ended, title }: StartListeners,
): Options {
  const { model, policy, reasoningEffort, session, toolSurface } = turn
  const hasFullAccess = policy.nativeRuntime === 'full-access'
  const toolNames = toolServerNames(turn)
  const searchesTools = toolSurface === 'group' && toolNames.length > MAX_LISTED_TOOLS
  const enabledTools = [
    ...new Set([
      ...ALWAYS_ALLOWED_TOOLS,
      ...(searchesTools ? ['ToolSearch'] : []),
      ...(skills.length > 0 ? ['Skill'] : []),
      ...(hasFullAccess ? CLAUDE_NATIVE_TOOL_NAMES : []),
    ]),
  ]
  return {
    ...claudeBaseOptions(
      credential,
      { ...environment, ...(searchesTools && { ENABLE_TOOL_SEARCH: 'true' }) },
      folder,
      complain,
      ended,
    ),
    abortController,
    allowedTools: [...enabledTools, ...toolNames],
    includePartialMessages: true,
    mcpServers: { [TOOL_SERVER]: toolServer },
    model,
    ...(reasoningEffort && isClaudeReasoningEffort(reasoningEffort) && { effort: reasoningEffort }),
    persistSession: session !== undefined,
    settingSources,
    settings: { disableAllHooks: true, disableSkillShellExecution: true },
    settingsDelivery: 'argv',
    skills,
    systemPrompt,
    tools: enabledTools,
    ...(resume ? { resume, ...(fork && { forkSession: true }) } : title !== undefined && { title }),
    ...(hasFullAccess
      ? { permissionMode: 'bypassPermissions', allowDangerouslySkipPermissions: true }
      : { permissionMode: 'dontAsk' }),
  }
}

/**
 * The program that comes with the application, for those who have a key and no Claude Code. The library finds it, but
 * not in the packaged application: there it lies beside the archive, out of which no program can be started. Tests name
 * a stand-in.
 */
function packagedClaudeExecutable(): string | undefined {
  const standIn = process.env.CORVANA_BUNDLED_CLAUDE?.trim()
  if (standIn) return standIn
  if (!agentServices.application.isPackaged) return undefined
  const program = process.platform === 'win32' ? 'claude.exe' : 'claude'
  const name = `@anthropic-ai/claude-agent-sdk-${process.platform}-${process.arch}/${program}`
  return createRequire(import.meta.url)
    .resolve(name)
    .replace(/\bapp\.asar\b/, 'app.asar.unpacked')
}
