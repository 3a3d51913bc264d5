/** What the other surfaces use of Settings. */
export { AgentReadinessDialog } from './AgentReadinessDialog.tsx'
export { type AgentRuntimeReadiness, useAgentRuntimeReadiness } from './agent-readiness.ts'
export { ClaudeCredentialDialog } from './ClaudeCredentialDialog.tsx'
export { claudeCredentialSummary } from './claude-credential-summary.ts'
export { SettingsPage } from './SettingsPage.tsx'
