import type { DriverStatus } from '../../shared/agent-drivers.ts'

/** The line under Claude in the agent menu: what it runs on, or what it needs. */
export function claudeCredentialSummary(status: DriverStatus | undefined, fallback: string): string {
  if (!status) return fallback
  if (status.configurationError) return 'Credential needs attention'
  if (status.credentialSource === 'local-cli') {
    return status.hasStoredCredential
      ? 'Using local Claude Code · saved fallback key'
      : 'Using local Claude Code'
  }
  if (status.credentialSource === 'environment') return 'Configured by environment'
  return status.isConfigured ? 'API key stored securely' : 'Anthropic API key required'
}
