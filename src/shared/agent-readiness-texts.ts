/*
 * Maps each set-up state of an agent to fixed wording and puts a product name before it. The state
 * type is taken from the dialog request, so the request decides which keys both tables need.
 * Nothing here checks a CLI: callers pass in a driver ID and a state that is already known.
 */
import { AGENT_DRIVERS, type ProgramAgentId } from './agent-drivers.ts'
import type { AgentReadinessDialogRequest } from './window-records.ts'

/** What the user reads about an agent's set-up: in the chat, in Settings and in the set-up window. */

type ReadinessState = AgentReadinessDialogRequest['state']

/**
 * Reads `product.name`, not the driver's own `name`, which the refusals of run requests use.
 */
export function agentCliLabel(driverId: ProgramAgentId): string {
  return AGENT_DRIVERS[driverId].product.name
}

/**
 * `Record` over the state type makes a state without a title a type error. Titles stay short
 * because agentReadinessLine puts them after the product name.
 */
export const AGENT_READINESS_STATE_TITLES: Record<ReadinessState, string> = {
  checking: 'Checking setup…',
  notInstalled: 'CLI not installed',
  upgradeRequired: 'CLI update required',
  loginRequired: 'Sign in to continue',
  loggingIn: 'Waiting for login…',
  checkFailed: 'Could not check setup',
  ready: 'Ready',
}

export const AGENT_READINESS_STATE_DESCRIPTIONS: Record<ReadinessState, string> = {
  checking: 'Checking your CLI…',
  notInstalled: 'Install the CLI, then check again.',
  upgradeRequired: 'Update your CLI, then check again.',
  loginRequired: 'Sign in to your CLI account, or type /login in chat.',
  loggingIn:
    'Finish signing in in your browser. If you closed or declined it there, choose Cancel to try again.',
  checkFailed: 'Couldn’t verify your CLI. Please try again.',
  ready: 'Your agent is ready to use.',
}

/** For example "Codex · Sign in to continue". */
export function agentReadinessLine(driverId: ProgramAgentId, state: ReadinessState): string {
  return `${agentCliLabel(driverId)} · ${AGENT_READINESS_STATE_TITLES[state]}`
}
