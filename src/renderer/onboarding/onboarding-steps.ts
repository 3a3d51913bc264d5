import type { AgentDriverId } from '../../shared/agent-drivers.ts'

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

export const ONBOARDING_AGENT_CHOICES: readonly AgentChoice[] = [
  {
    id: 'pi',
    name: 'Corvana Agent',
    description: 'Corvana models and tools, using your credits. No CLI account needed.',
  },
  {
    id: 'codex',
    name: 'Codex',
    description: 'OpenAI coding agent.',
    installUrl: 'https://developers.openai.com/codex/cli',
  },
  {
    id: 'claude-code',
    name: 'Claude Code',
    description: "Anthropic's coding agent for the terminal.",
    installUrl: 'https://code.claude.com/docs/en/quickstart',
  },
]
