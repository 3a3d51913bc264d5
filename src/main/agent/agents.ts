import { AGENT_DRIVER_IDS, type AgentDriverId, needsProgram } from '../../shared/agent-drivers.ts'
import { claudeDriver } from './drivers/claude/claude.ts'
import { codexDriver } from './drivers/codex/codex.ts'
import { corvanaDriver } from './drivers/corvana/corvana.ts'
import type { AgentDriver } from './drivers/driver.ts'
import { scriptedDriver, scriptedReadiness, scriptFile } from './drivers/scripted.ts'
import { type AgentReadiness, machineReadiness } from './programs/readiness.ts'

/** Every agent that a run can name. A driver takes its place here. */
const DRIVERS: Record<AgentDriverId, AgentDriver> = {
  codex: codexDriver,
  'claude-code': claudeDriver,
  pi: corvanaDriver,
}

export function agentDriver(id: AgentDriverId): AgentDriver {
  return scriptFile() && needsProgram(id) ? scriptedDriver(id) : DRIVERS[id]
}

export function otherAgentDrivers(id: AgentDriverId): AgentDriver[] {
  return AGENT_DRIVER_IDS.filter(other => other !== id).map(agentDriver)
}

export function agentReadiness(): AgentReadiness {
  return scriptFile() ? scriptedReadiness : machineReadiness
}
