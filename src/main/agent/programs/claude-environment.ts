import { findAgent } from './agent-program.ts'
import type { ClaudeCredential } from './claude-credential.ts'

/**
 * What Claude gets of the user's environment: enough to find programs, servers and certificates. The library would
 * hand on everything, keys of other services among it.
 */
const KEPT = new Set([
  'HOME',
  'LANG',
  'NODE_EXTRA_CA_CERTS',
  'PATH',
  'SSL_CERT_FILE',
  'TEMP',
  'TMP',
  'TMPDIR',
  'USERPROFILE',
  'HTTP_PROXY',
  'HTTPS_PROXY',
  'ALL_PROXY',
  'NO_PROXY',
  'http_proxy',
  'https_proxy',
  'all_proxy',
  'no_proxy',
  // Windows, whose programs find their settings and each other by these folders
  'APPDATA',
  'CLAUDE_CODE_GIT_BASH_PATH',
  'LOCALAPPDATA',
  'Path',
  'ComSpec',
  'NUMBER_OF_PROCESSORS',
  'OS',
  'PATHEXT',
  'PROCESSOR_ARCHITECTURE',
  'PROCESSOR_IDENTIFIER',
  'PROCESSOR_LEVEL',
  'PROCESSOR_REVISION',
  'ProgramData',
  'ProgramFiles',
  'ProgramFiles(x86)',
  'SystemDrive',
  'SystemRoot',
  'USERDOMAIN',
  'USERNAME',
  'windir',
])
const KEPT_FOR_LOCAL = new Set([
  ...KEPT,
  // Where the user's own installation keeps its sign-in.
  'CLAUDE_CONFIG_DIR',
  'CLAUDE_SECURESTORAGE_CONFIG_DIR',
  'USER',
])

/** What the user's own Claude Code runs with. A key that his shell sets is not part of it. */
export function localClaudeEnvironment(host: Record<string, string>): Record<string, string> {
  return only(KEPT_FOR_LOCAL, host)
}

export async function buildClaudeEnvironment(
  credential: ClaudeCredential,
  runtimeDirectory: string,
): Promise<Record<string, string>> {
  const { environment: host } = await findAgent('claude')
  return {
    ...(credential.kind === 'local-cli' ? localClaudeEnvironment(host) : only(KEPT, host)),
    CLAUDE_AGENT_SDK_CLIENT_APP: 'corvana-canvas',
    CLAUDE_CODE_DISABLE_AUTO_MEMORY: '1',
    CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
    ...(credential.kind === 'api-key' && {
      ANTHROPIC_API_KEY: credential.apiKey,
      CLAUDE_CONFIG_DIR: runtimeDirectory,
    }),
  }
}

function only(names: ReadonlySet<string>, host: Record<string, string>): Record<string, string> {
  // To Windows "Path" and "PATH" are one, and shells that come from elsewhere hand on all of them in capitals.
  const spelled = (name: string) => (process.platform === 'win32' ? name.toUpperCase() : name)
  const kept = new Set(Array.from(names, spelled))
  return Object.fromEntries(
    Object.entries(host).filter(([name]) => kept.has(spelled(name)) || name.startsWith('LC_')),
  )
}
