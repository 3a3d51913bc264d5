import { readdirSync, rmdirSync } from 'node:fs'
import path from 'node:path'
import { PROGRAM_AGENT_IDS } from '../../shared/agent-drivers.ts'
import { fileErrorCode } from '../base/file-errors.ts'
import { captureLoginShellEnvironment } from '../base/login-shell.ts'
import { scratchDirectories } from '../project/scratch-directory.ts'
import { agentReadiness } from './agents.ts'
import { closeCodexClients } from './drivers/codex/shared-client.ts'
import { type AgentServices, agentServices } from './drivers/services.ts'
import { stopAgentProcesses } from './programs/agent-process.ts'
import { type SecureStorage, setSecureStorage } from './programs/credentials.ts'
import { modelCatalogs } from './runtime.ts'

/** What start-up does for the agents. Nothing waits for it: the first run does, if it comes that early. */
export function startAgentRuntime(
  application: AgentServices['application'],
  secureStorage: SecureStorage,
): void {
  agentServices.application = application
  setSecureStorage(secureStorage)
  captureLoginShellEnvironment()
    .then(() => modelCatalogs.warmUp())
    .catch(error => console.warn('Agents could not be prepared:', error))
  try {
    const removed = sweepAgentScratchDirectories()
    if (removed > 0) console.log(`Removed ${removed} empty Agent scratch directories`)
  } catch (error) {
    console.error('Agent scratch sweep failed', error)
  }
}

/** On quit: a sign-in that nobody can finish any more must not stay behind. */
export function cancelRuntimeLogins(): void {
  for (const driverId of PROGRAM_AGENT_IDS) agentReadiness().cancelLogin(driverId)
}

/** Once nothing holds the quit any more. The quit waits a moment for the agents to end by themselves. */
export function stopAgents(): void {
  closeCodexClients()
  stopAgentProcesses()
}

/** Removes the scratch directories in which no agent has left anything, and answers their number. */
export function sweepAgentScratchDirectories(): number {
  let removed = 0
  for (const name of entriesOf(scratchDirectories())) {
    try {
      rmdirSync(path.join(scratchDirectories(), name))
      removed += 1
    } catch {
      // Not empty, or in use.
    }
  }
  return removed
}

function entriesOf(directory: string): string[] {
  try {
    return readdirSync(directory)
  } catch (error) {
    if (fileErrorCode(error) === 'ENOENT') return []
    throw error
  }
}
