import { AGENT_DRIVER_IDS, type AgentDriverId } from '../../shared/agent-drivers.ts'
import type { AgentDriver } from './driver.ts'
import { scriptedDriver, scriptedReadiness, scriptFile } from './drivers/scripted.ts'
import { unavailableDriver } from './drivers/unavailable.ts'
import { type AgentReadiness, unprobedReadiness } from './readiness.ts'

/** Every agent that a run can name. A driver takes its place here. */
const DRIVERS: Record<AgentDriverId, AgentDriver> = {
  codex: unavailableDriver('codex', 'Codex is not available yet.'),
  'claude-code': unavailableDriver('claude-code', 'Claude Agent is not available yet.'),
  pi: unavailableDriver(
    'pi',
    'Corvana Agent has no model service yet. Choose Codex or Claude Code in the Agent menu instead.',
  ),
}

/** The readiness probes of the agents' programs take their place here. */
const readiness: AgentReadiness = unprobedReadiness

export function agentDriver(id: AgentDriverId): AgentDriver {
  return scriptFile() && id !== 'pi' ? scriptedDriver(id) : DRIVERS[id]
}

export function otherAgentDrivers(id: AgentDriverId): AgentDriver[] {
  return AGENT_DRIVER_IDS.filter(other => other !== id).map(agentDriver)
}

export function agentReadiness(): AgentReadiness {
  return scriptFile() ? scriptedReadiness : readiness
}
