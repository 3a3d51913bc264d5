/** `pi` is the managed cloud agent, shown as "Corvana Agent". */
export const AGENT_DRIVER_IDS = ['codex', 'claude-code', 'pi'] as const
export type AgentDriverId = (typeof AGENT_DRIVER_IDS)[number]

export const REASONING_EFFORTS = ['low', 'medium', 'high', 'xhigh', 'max', 'ultra'] as const
export type ReasoningEffort = (typeof REASONING_EFFORTS)[number]
export const DEFAULT_REASONING_EFFORT: ReasoningEffort = 'high'
