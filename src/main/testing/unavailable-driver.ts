import { AGENT_DRIVER_CAPABILITIES, type AgentDriverId } from '../../shared/agent-drivers.ts'
import type { AgentDriver } from '../agent/drivers/driver.ts'

/** An agent that can do nothing, for tests that give it the one thing that they are about. */
export function unavailableDriver(id: AgentDriverId, errorText: string): AgentDriver {
  return {
    id,
    capabilities: AGENT_DRIVER_CAPABILITIES[id],
    async *stream() {
      yield { type: 'error', errorText, failure: { message: errorText, details: errorText } }
    },
    steer: async () => ({ accepted: false, reason: errorText }),
    respondToToolCall: () => false,
    listCommands: async () => [],
    releaseSessions: async () => 0,
    releaseSessionMappings: () => {},
  }
}
