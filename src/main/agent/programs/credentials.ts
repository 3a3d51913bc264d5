import { rm } from 'node:fs/promises'
import { z } from 'zod'
import { KEY_AGENT_IDS, type KeyAgentId } from '../../../shared/agent-drivers.ts'
import { KeyedQueue } from '../../../shared/queue.ts'
import { userDataPath } from '../../base/app-paths.ts'
import { writeJsonAtomically } from '../../base/atomic-write.ts'
import { captureLoginShellEnvironment } from '../../base/login-shell.ts'
import { NewerRecordError, readStoredJson } from '../../base/stored-json.ts'
import { UserError } from '../../base/user-error.ts'

/** The operating system's encryption, which start-up hands in. */
export interface SecureStorage {
  isEncryptionAvailable(): boolean
  /** Linux only: `basic_text` is no protection. */
  getSelectedStorageBackend?(): string
  encryptString(text: string): Buffer
  decryptString(encrypted: Buffer): string
}

const CredentialFileSchema = z.object({
  schemaVersion: z.literal(1),
  credentials: z.partialRecord(z.enum(KEY_AGENT_IDS), z.string().min(1)),
})

const UNAVAILABLE =
  'Secure credential storage is not available on this device. Set ANTHROPIC_API_KEY in the environment before starting Corvana instead.'
const UNREADABLE =
  'The saved API key can no longer be read on this device. Remove it, then save the key again.'

export interface StoredCredential {
  credential?: string
  /** An entry exists, whether or not it can be read. */
  isStored: boolean
  /** For the user: why the entry can't be used. */
  error?: string
}

let storage: SecureStorage | undefined
const changes = new KeyedQueue()
const credentialFile = () => userDataPath('agent-credentials.json')

export function setSecureStorage(secureStorage: SecureStorage): void {
  storage = secureStorage
}

function availableStorage(): SecureStorage | undefined {
  if (!storage?.isEncryptionAvailable()) return undefined
  const isPlainText = process.platform === 'linux' && storage.getSelectedStorageBackend?.() === 'basic_text'
  return isPlainText ? undefined : storage
}

/** Why no key can be saved on this device, or undefined when one can. */
export function secureStorageIssue(): string | undefined {
  return availableStorage() ? undefined : UNAVAILABLE
}

/** The key leaves this process only in the environment of the agent that it is for. */
export async function readCredential(driverId: KeyAgentId): Promise<StoredCredential> {
  let encrypted: string | undefined
  try {
    encrypted = (await readStoredJson(credentialFile(), CredentialFileSchema))?.credentials[driverId]
  } catch {
    return { isStored: true, error: UNREADABLE }
  }
  if (!encrypted) return { isStored: false }
  const secureStorage = availableStorage()
  if (!secureStorage) return { isStored: true, error: UNAVAILABLE }
  try {
    return { isStored: true, credential: secureStorage.decryptString(Buffer.from(encrypted, 'base64')) }
  } catch {
    // Encrypted by another user account, or the key ring was replaced.
    return { isStored: true, error: UNREADABLE }
  }
}

export function storeCredential(driverId: KeyAgentId, credential: string): Promise<void> {
  return changes.run(credentialFile(), async () => {
    const secureStorage = availableStorage()
    if (!secureStorage) throw new UserError(UNAVAILABLE, { code: 'PRECONDITION_FAILED' })
    const encrypted = secureStorage.encryptString(credential).toString('base64')
    await writeCredentials({ ...(await readCredentials()), [driverId]: encrypted })
  })
}

export function deleteCredential(driverId: KeyAgentId): Promise<void> {
  return changes.run(credentialFile(), async () => {
    const { [driverId]: _removed, ...others } = await readCredentials()
    if (Object.keys(others).length > 0) await writeCredentials(others)
    else await rm(credentialFile(), { force: true })
  })
}

/** A damaged file holds nothing that could still be used, so the next change may replace it. */
async function readCredentials(): Promise<z.infer<typeof CredentialFileSchema>['credentials']> {
  const stored = await readStoredJson(credentialFile(), CredentialFileSchema, 'Your saved API key').catch(
    error => {
      if (error instanceof NewerRecordError) throw error
      return undefined
    },
  )
  return stored?.credentials ?? {}
}

function writeCredentials(credentials: Partial<Record<KeyAgentId, string>>): Promise<void> {
  return writeJsonAtomically(
    credentialFile(),
    { schemaVersion: 1, credentials },
    { createFolder: true, mode: 0o600 },
  )
}

/** The key that Claude uses when the user has no Claude Code of his own. */
export async function claudeApiKey(): Promise<
  { apiKey: string; source: 'environment' | 'secure-storage' } | undefined
> {
  const { variables } = await captureLoginShellEnvironment()
  const fromEnvironment = (process.env.ANTHROPIC_API_KEY || variables.ANTHROPIC_API_KEY)?.trim()
  if (fromEnvironment) return { apiKey: fromEnvironment, source: 'environment' }
  const { credential } = await readCredential('claude-code')
  return credential ? { apiKey: credential, source: 'secure-storage' } : undefined
}
