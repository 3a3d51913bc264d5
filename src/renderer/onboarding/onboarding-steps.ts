import {
  AGENT_DRIVER_IDS,
  AGENT_DRIVERS,
  type AgentDriverId,
  needsProgram,
  PROGRAM_AGENT_IDS,
} from '../../shared/agent-drivers.ts'

const ONBOARDING_ENTRIES = ['auto', 'settings', 'create-workspace', 'sign-in'] as const
/** Why the screens are shown; whatever else an address names is a first run. */
export type OnboardingEntry = (typeof ONBOARDING_ENTRIES)[number]

export function parseOnboardingEntry(value: unknown): OnboardingEntry {
  return ONBOARDING_ENTRIES.find(entry => entry === value) ?? 'auto'
}

export type OnboardingStep = 'cover' | 'agent' | 'project'

export const ONBOARDING_NEXT_STEP: Partial<Record<OnboardingStep, OnboardingStep>> = {
  cover: 'agent',
  agent: 'project',
}
export const ONBOARDING_PREVIOUS_STEP: Partial<Record<OnboardingStep, OnboardingStep>> = { project: 'agent' }

const PROGRESS: Partial<Record<OnboardingStep, number>> = { agent: 1, project: 2 }
export const ONBOARDING_PROGRESS_STEPS = 2

export interface OnboardingNavigation {
  back?: () => void
  continue?: () => void
  progressStep?: number
}

/** What stands around a step. Someone who only needs a new folder sees that one step, and no way away from it. */
export function onboardingNavigation(
  step: OnboardingStep,
  entry: OnboardingEntry,
  actions: { back: () => void; forward: () => void; submit: () => void },
): OnboardingNavigation {
  if (entry === 'create-workspace') return { continue: actions.submit }
  return {
    back: ONBOARDING_PREVIOUS_STEP[step] && actions.back,
    continue: { agent: actions.forward, project: actions.submit, cover: undefined }[step],
    progressStep: PROGRESS[step],
  }
}

export interface AgentChoice {
  id: AgentDriverId
  name: string
  description: string
  installUrl?: string
}

/** Whoever needs no program comes first: nothing has to be installed for it. */
export const ONBOARDING_AGENT_CHOICES: readonly AgentChoice[] = [
  ...AGENT_DRIVER_IDS.filter(id => !needsProgram(id)),
  ...PROGRAM_AGENT_IDS,
].map(id => {
  const { product, program } = AGENT_DRIVERS[id]
  return { id, name: product.name, description: product.welcome, installUrl: program?.installationPage }
})
