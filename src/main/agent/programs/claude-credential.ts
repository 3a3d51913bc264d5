import { createHash } from 'node:crypto'
import { UserError } from '../../base/user-error.ts'
import { findAgent } from './agent-program.ts'
import { claudeApiKey } from './credentials.ts'

/** What a run works on. The user's own installation wins over a key: it knows his plan and his settings. */
export type ClaudeCredential = { kind: 'local-cli'; executable: string } | { kind: 'api-key'; apiKey: string }

export interface CredentialSources {
  getUserClaudeExecutable(): Promise<string | undefined>
  getApiKey(): Promise<string | undefined>
}

export const machineCredentials: CredentialSources = {
  async getUserClaudeExecutable() {
    const { executable, found } = await findAgent('claude')
    return found ? executable : undefined
  },
  getApiKey: async () => (await claudeApiKey())?.apiKey,
}

export async function resolveClaudeCredential(sources: CredentialSources): Promise<ClaudeCredential> {
  const executable = (await sources.getUserClaudeExecutable())?.trim()
  if (executable) return { kind: 'local-cli', executable }
  const apiKey = (await sources.getApiKey())?.trim()
  if (apiKey) return { kind: 'api-key', apiKey }
  throw new UserError(
    'Claude Agent is not configured. Install and sign in to Claude Code, set ANTHROPIC_API_KEY before starting Corvana, or configure an API key through the host integration.',
  )
}

/** Stands for the credential where the key itself must not. */
export function credentialIdentity(credential: ClaudeCredential): string {
  return credential.kind === 'local-cli'
    ? `local-cli:${credential.executable}`
    : createHash('sha256').update(credential.apiKey).digest('base64url')
}
