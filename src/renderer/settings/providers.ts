/*
 * Turns the shared table of agent drivers into what Settings shows: a name, description and icon
 * for each agent, a phrase naming the agents that have an effort setting, and one short label for
 * an agent's state.
 */
import {
  AGENT_DRIVER_IDS,
  AGENT_DRIVERS,
  type AgentDriverId,
  type DriverStatus,
  productNames,
  type ReasoningEffort,
} from '../../shared/agent-drivers.ts'
import { isMac } from '../controls/is-mac.ts'

const COMPUTER = isMac ? 'Mac' : 'computer'

/** How this page presents the agents. */
export const PROVIDER_OPTIONS = Object.fromEntries(
  AGENT_DRIVER_IDS.map(id => {
    const { icon, name, settings } = AGENT_DRIVERS[id].product
    return [id, { description: settings(COMPUTER), name, productIcon: icon }]
  }),
) as Record<AgentDriverId, { description: string; name: string; productIcon: string }>

export const PRODUCTS_WITH_EFFORT = productNames(
  AGENT_DRIVER_IDS.filter(id => AGENT_DRIVERS[id].effort),
  ' and ',
)

export const REASONING_EFFORT_LABELS: Record<ReasoningEffort, string> = {
  low: 'Low',
  medium: 'Medium',
  high: 'High',
  xhigh: 'Extra high',
  max: 'Max',
  ultra: 'Ultra',
}

/** What stands in the way of an agent first. */
export function providerStateLabel(status: DriverStatus | undefined): string {
  // The first check that holds decides, so an agent that is neither installed nor signed in reads
  // "Not installed".
  if (!status) return 'Checking…'
  if (status.configurationError) return 'Setup issue'
  if (!status.installed) return 'Not installed'
  if (status.updateRequired) return 'Update required'
  // Only an explicit `false` asks for a sign-in. Other values leave the decision to
  // `isConfigured`.
  if (status.loggedIn === false) return 'Sign in required'
  return status.isConfigured ? 'Ready' : 'Setup required'
}
