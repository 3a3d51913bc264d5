import type { DriverStatus, ReasoningEffort } from '../../shared/agent-drivers.ts'
import type { AgentDriverOption } from '../agents/agent-choice.ts'
import { isMac } from '../controls/is-mac.ts'

const COMPUTER = isMac ? 'Mac' : 'computer'

interface Provider {
  name: string
  description: string
  productIcon: string
}

/** How this page presents the agents. */
export const PROVIDER_OPTIONS: Record<AgentDriverOption['id'], Provider> = {
  codex: {
    name: 'Codex',
    description: `Runs on your ${COMPUTER} with the Codex CLI you installed.`,
    productIcon: 'codex',
  },
  'claude-code': {
    name: 'Claude Code',
    description: `Runs on your ${COMPUTER} with your own Claude Code sign-in.`,
    productIcon: 'claude',
  },
  pi: {
    name: 'Corvana Agent',
    description: 'Use Corvana models and tools with your credit balance.',
    productIcon: 'corvana',
  },
}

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
  if (!status) return 'Checking…'
  if (status.configurationError) return 'Setup issue'
  if (!status.installed) return 'Not installed'
  if (status.updateRequired) return 'Update required'
  if (status.loggedIn === false) return 'Sign in required'
  return status.isConfigured ? 'Ready' : 'Setup required'
}
