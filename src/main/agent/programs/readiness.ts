import {
  type AgentDriverId,
  type DriverStatus,
  needsProgram,
  PROGRAM_AGENT_IDS,
  type ProgramAgentId,
  type RuntimeReadiness,
  takesKey,
} from '../../../shared/agent-drivers.ts'
import { hasCloud } from '../../account/cloud-addresses.ts'
import { fileVersion } from '../../base/file-version.ts'
import { homeOf } from '../../base/login-shell.ts'
import { UserError } from '../../base/user-error.ts'
import { type AgentProbe, CLI_AGENTS, probeAgent } from './agent-probes.ts'
import { findAgent } from './agent-program.ts'
import {
  claudeApiKey,
  deleteCredential,
  readCredential,
  secureStorageIssue,
  storeCredential,
} from './credentials.ts'
import { RuntimeLogin } from './runtime-login.ts'

/** What is known of the agents on this machine, and their sign-in. One implementation covers all drivers. */
export interface AgentReadiness {
  /** Answers also when the agent's program does not. `refresh` asks the program anew. */
  driverStatus(driverId: AgentDriverId, options?: { refresh: boolean }): Promise<DriverStatus>
  check(driverId: AgentDriverId): Promise<RuntimeReadiness>
  /** Starts the agent's own sign-in in the background and answers at once. */
  login(driverId: AgentDriverId): Promise<RuntimeReadiness>
  cancelLogin(driverId: AgentDriverId): void
  setCredential(driverId: AgentDriverId, credential: string): Promise<void>
  clearCredential(driverId: AgentDriverId): Promise<void>
}

const logins = Object.fromEntries(PROGRAM_AGENT_IDS.map(id => [id, new RuntimeLogin(id)])) as Record<
  ProgramAgentId,
  RuntimeLogin
>
const knownProbes = new Map<ProgramAgentId, Promise<AgentProbe>>()
const runningProbes = new Map<ProgramAgentId, Promise<AgentProbe>>()

/** Several views ask at once, when the window gains the focus; the program is asked once. */
function probe(id: ProgramAgentId): Promise<AgentProbe> {
  let running = runningProbes.get(id)
  if (!running) {
    running = probeAgent(id).finally(() => runningProbes.delete(id))
    runningProbes.set(id, running)
    knownProbes.set(id, running)
  }
  return running
}

/**
 * Who was ready stays so until something speaks for a change: another program, another sign-in, a run that failed, or a
 * long time. Asking takes up to a second, and the user has just pressed Enter.
 */
const READY_FOR_MS = 30 * 60 * 1000
const readyAgents = new Map<ProgramAgentId, { at: number; probe: AgentProbe; traces: string }>()

async function askUnlessReady(id: ProgramAgentId): Promise<AgentProbe> {
  const known = readyAgents.get(id)
  const traces = await tracesOf(id)
  if (known && known.traces === traces && Date.now() - known.at < READY_FOR_MS) return known.probe
  readyAgents.delete(id)
  const found = await probe(id)
  if (found.state === 'signed-in') readyAgents.set(id, { at: Date.now(), probe: found, traces })
  return found
}

/** Changes with the agent's program and its sign-in, as far as that is a file. */
async function tracesOf(id: ProgramAgentId): Promise<string> {
  const { program, signInFile } = CLI_AGENTS[id]
  const { environment, executable } = await findAgent(program)
  const files = [executable, signInFile(environment, homeOf(environment))]
  const versions = await Promise.all(files.map(file => fileVersion(file).catch(() => 'unknown')))
  return JSON.stringify([files, versions])
}

/** A run has failed, perhaps because its agent isn't ready any more: the next check asks. */
export function doubtReadiness(driverId: AgentDriverId): void {
  if (needsProgram(driverId)) readyAgents.delete(driverId)
}

export const machineReadiness: AgentReadiness = {
  async driverStatus(id, { refresh } = { refresh: false }) {
    if (!needsProgram(id)) return serviceStatus(id)
    try {
      const found = await ((!refresh && knownProbes.get(id)) || probe(id))
      const status = statusOf(id, found)
      return takesKey(id) ? await withCredential(status) : status
    } catch (error) {
      console.warn(`The state of ${id} could not be read:`, error)
      return { id, installed: false, isConfigured: false, loggedIn: null }
    }
  },

  async check(driverId) {
    if (!needsProgram(driverId)) return { driverId, state: 'ready' }
    const login = logins[driverId]
    if (login.isRunning) return { driverId, link: login.link, state: 'loggingIn' }
    if (login.takeFailure()) {
      return { driverId, state: 'checkFailed', detail: 'Login did not complete. Please try again.' }
    }
    const found = await askUnlessReady(driverId)
    if (found.state === 'missing' && takesKey(driverId) && (await claudeApiKey())) {
      return { driverId, state: 'ready' }
    }
    return readinessOf(driverId, found)
  },

  async login(driverId) {
    if (!needsProgram(driverId)) return { driverId, state: 'ready' }
    const login = logins[driverId]
    if (login.isRunning) return { driverId, state: 'loggingIn' }
    const { cancels } = login
    login.takeFailure()
    const found = await probe(driverId)
    const readiness = readinessOf(driverId, found)
    if (login.cancels !== cancels) return { ...readiness, state: 'loginRequired' }
    if (readiness.state !== 'loginRequired' && readiness.state !== 'ready') return readiness
    if (!(await login.start())) return { driverId, state: 'notInstalled' }
    return { ...readiness, state: login.cancels === cancels ? 'loggingIn' : 'loginRequired' }
  },

  cancelLogin(driverId) {
    if (needsProgram(driverId)) logins[driverId].cancel()
  },

  async setCredential(driverId, credential) {
    if (!takesKey(driverId)) throw new UserError('This Agent does not take a credential.')
    await storeCredential(driverId, credential)
  },

  async clearCredential(driverId) {
    if (takesKey(driverId)) await deleteCredential(driverId)
  },
}

/** An agent without a program works where there is a cloud, for whoever is signed in there. */
async function serviceStatus(id: AgentDriverId): Promise<DriverStatus> {
  if (!hasCloud()) return { id, installed: true, isConfigured: false, loggedIn: null }
  const { cloudAuthClient } = await import('../../account/cloud-account.ts')
  const { status } = await cloudAuthClient().getCachedState()
  return { id, installed: true, isConfigured: true, loggedIn: status === 'authenticated' }
}

function readinessOf(driverId: ProgramAgentId, found: AgentProbe): RuntimeReadiness {
  const { name, minimumVersion } = CLI_AGENTS[driverId]
  const known = {
    driverId,
    ...('version' in found && found.version && { version: found.version }),
    requirement: `${name} ${minimumVersion} or newer`,
  }
  switch (found.state) {
    case 'missing':
      return { ...known, state: 'notInstalled' }
    case 'broken':
      return { ...known, state: 'checkFailed', detail: found.detail }
    case 'outdated':
      return { ...known, state: 'upgradeRequired' }
    case 'signed-in':
      return { ...known, state: 'ready' }
    case 'signed-out':
      return { ...known, state: 'loginRequired' }
  }
}

function statusOf(id: ProgramAgentId, found: AgentProbe): DriverStatus {
  const installed = found.state !== 'missing'
  const answer: Partial<Record<AgentProbe['state'], boolean>> = { 'signed-in': true, 'signed-out': false }
  return {
    id,
    installed,
    isConfigured: installed,
    loggedIn: answer[found.state] ?? null,
    ...(found.state === 'outdated' && { updateRequired: true }),
  }
}

async function withCredential(status: DriverStatus): Promise<DriverStatus> {
  const { isStored, error } = await readCredential('claude-code')
  const stored = {
    ...(isStored && { hasStoredCredential: true }),
    ...(error && { configurationError: error }),
  }
  if (status.installed) return { ...status, ...stored, credentialSource: 'local-cli' }
  const key = await claudeApiKey()
  if (key) {
    // The run then uses the program that comes with the application.
    return { ...status, ...stored, installed: true, isConfigured: true, credentialSource: key.source }
  }
  const configurationError = error ?? secureStorageIssue()
  return { ...status, ...stored, ...(configurationError && { configurationError }) }
}
