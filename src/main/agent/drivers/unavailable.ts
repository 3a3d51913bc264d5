import { AGENT_DRIVER_CAPABILITIES, type AgentDriverId } from '../../../shared/agent-drivers.ts'
import type { AgentDriver } from './driver.ts'

/** Stands where an agent can't run yet, and tells the user what to do instead. */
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
