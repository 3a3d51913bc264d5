/*
 * Finds out whether an agent's command line program is there, new enough and signed in. A probe
 * looks the program up, asks it for its version and its login status, and turns both answers into
 * one state. When that state is neither signed in nor signed out, the lookup is refreshed, and a
 * second probe follows only if it found something different. The table of agents supplies the
 * words for each question and the oldest version accepted.
 */
import path from 'node:path'
import type { ProgramAgentId } from '../../../shared/agent-drivers.ts'
import type { AgentProgram } from '../../base/login-shell.ts'
import { runAgentProgram } from './agent-process.ts'
import { findAgent, type InstalledAgent } from './agent-program.ts'
import { localClaudeEnvironment } from './claude-environment.ts'

type Environment = Record<string, string>

interface CliAgent {
  program: AgentProgram
  name: string
  minimumVersion: string
  loginStatus: readonly string[]
  login: readonly string[]
  signInFile: (environment: Environment, home: string) => string
}

/** How the agents that run as a program of the user's own are asked and signed in. */
export const CLI_AGENTS: Record<ProgramAgentId, CliAgent> = {
  codex: {
    program: 'codex',
    name: 'Codex CLI',
    minimumVersion: '0.125.0',
    loginStatus: ['login', 'status'],
    login: ['login'],
    // A CODEX_HOME of nothing but spaces counts as unset, so the path falls back to .codex in the
    // home folder.
    signInFile: (environment, home) =>
      path.join(environment.CODEX_HOME?.trim() || path.join(home, '.codex'), 'auth.json'),
  },
  'claude-code': {
    program: 'claude',
    name: 'Claude Code',
    // Earlier ones fail at every message, or take none while they work.
    minimumVersion: '2.1.300',
    loginStatus: ['auth', 'status'],
    login: ['auth', 'login'],
    signInFile: (environment, home) =>
      path.join(environment.CLAUDE_CONFIG_DIR || path.join(home, '.claude'), '.credentials.json'),
  },
}

const PROBE_LIMIT_MS = 12_000

/** What the agent's program says about itself. */
export type AgentProbe =
  | { state: 'missing' }
  | { state: 'broken'; version?: string; detail: string }
  | { state: 'outdated'; version: string }
  | { state: 'signed-in' | 'signed-out'; version: string }

export async function probeAgent(id: ProgramAgentId): Promise<AgentProbe> {
  const { program } = CLI_AGENTS[id]
  const known = await findAgent(program)
  const probe = await probeProgram(id, known)
  if (probe.state === 'signed-in' || probe.state === 'signed-out') return probe
  // The user may have installed another one since; what his shell said at the start doesn't know it.
  const found = await findAgent(program, { refresh: true })
  const isSame = found.executable === known.executable && found.environment.PATH === known.environment.PATH
  // The same program under the same PATH keeps the first result, which saves starting it twice
  // more.
  return isSame && found.found === known.found ? probe : probeProgram(id, found)
}

async function probeProgram(id: ProgramAgentId, agent: InstalledAgent): Promise<AgentProbe> {
  if (!agent.found) return { state: 'missing' }
  const { minimumVersion, loginStatus, name } = CLI_AGENTS[id]
  // Signed in is who is so for the runs too.
  const environment = id === 'claude-code' ? localClaudeEnvironment(agent.environment) : agent.environment
  // Asked side by side, the two take no longer than the slower one. One that fails doesn't discard
  // the other's answer, so an outdated program is still recognized when its login question fails.
  const [versionAnswer, loginAnswer] = await Promise.allSettled([
    ask({ ...agent, environment }, ['--version']),
    ask({ ...agent, environment }, loginStatus),
  ])
  if (versionAnswer.status === 'rejected') {
    return { state: 'broken', detail: `${name} could not be started. Install it again, then check again.` }
  }
  const version = /\d+\.\d+\.\d+/.exec(versionAnswer.value.stdout)?.[0]
  if (versionAnswer.value.exitCode !== 0 || !version) {
    return {
      state: 'broken',
      detail: `${name} did not tell its version. Install it again, then check again.`,
    }
  }
  // This comes before the login answer, so an outdated program is reported as such whether or not
  // somebody is signed in.
  if (isOlder(version, minimumVersion)) return { state: 'outdated', version }
  // Both programs end with 1 when nobody is signed in.
  const exitCode = loginAnswer.status === 'fulfilled' ? loginAnswer.value.exitCode : null
  if (exitCode === 0) return { state: 'signed-in', version }
  if (exitCode === 1) return { state: 'signed-out', version }
  return {
    state: 'broken',
    version,
    detail: `${name} did not tell whether you are signed in. Please try again.`,
  }
}

function ask({ executable, environment }: InstalledAgent, args: readonly string[]) {
  return runAgentProgram({
    executable,
    args,
    environment,
    timeoutMs: PROBE_LIMIT_MS,
    timeoutMessage: `${args.join(' ')} took too long.`,
  })
}

/**
 * Compares as numbers at the first part that differs: 2.1.99 is older than 2.1.300 because 99 is
 * less than 300, though as text it would sort after it. Equal versions have no such part and give
 * false. A part that the version lacks counts as 0.
 */
export function isOlder(version: string, minimum: string): boolean {
  const [have, need] = [version, minimum].map(text => text.split('.').map(Number)) as [number[], number[]]
  const difference = need.findIndex((part, index) => part !== have[index])
  return difference !== -1 && (have[difference] ?? 0) < (need[difference] ?? 0)
}
