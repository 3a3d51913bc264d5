import { UserError } from '../../main/project/user-error.ts'
import {
  AGENT_DRIVER_IDS,
  type AgentDriverId,
  type DriverStatus,
  type RuntimeReadiness,
} from '../../shared/agent-drivers.ts'

/** What is known of the agents on this machine, and their sign-in. One implementation covers all drivers. */
export interface AgentReadiness {
  /** A row for every driver, also when one of the probes fails. */
  driverStatuses(options: { refresh: boolean }): Promise<DriverStatus[]>
  check(driverId: AgentDriverId): Promise<RuntimeReadiness>
  /** Starts the agent's own sign-in in the background and answers at once. */
  login(driverId: AgentDriverId): Promise<RuntimeReadiness>
  cancelLogin(driverId: AgentDriverId): void
  /** Both answer the driver's new status through `driverStatuses`. */
  setCredential(driverId: AgentDriverId, credential: string): Promise<void>
  clearCredential(driverId: AgentDriverId): Promise<void>
}

/** Counts every agent as missing: without a probe, nothing says that it could run. */
export const unprobedReadiness: AgentReadiness = {
  driverStatuses: async () =>
    AGENT_DRIVER_IDS.map(id => ({ id, installed: false, isConfigured: false, loggedIn: null })),
  check: async driverId => ({ driverId, state: 'notInstalled' }),
  login: async driverId => ({ driverId, state: 'notInstalled' }),
  cancelLogin: () => {},
  setCredential: async () => {
    throw new UserError('This Agent does not take a credential yet.')
  },
  clearCredential: async () => {},
}
