import { rm } from 'node:fs/promises'
import type { SafeStorage } from 'electron'
import { z } from 'zod'
import { type CloudUser, CloudUserSchema } from '../../shared/cloud-account.ts'
import { SerialQueue } from '../../shared/queue.ts'
import { writeFileAtomically } from '../base/atomic-write.ts'
import { NewerRecordError, readStoredJson } from '../base/stored-json.ts'

export interface AuthSession {
  token: string
  user: CloudUser
}

/** The operating system's encryption. */
type SecureStorage = Pick<
  SafeStorage,
  'isEncryptionAvailable' | 'getSelectedStorageBackend' | 'encryptString' | 'decryptString'
>

const SessionFileSchema = z.object({
  encryptedToken: z.string().min(1),
  user: CloudUserSchema,
  version: z.literal(1),
})

/**
 * Who is signed in. The token is written only in encrypted form; where the system can't encrypt, the sign-in lasts as
 * long as the application runs. Every change has a revision, so that an answer that was asked for before the last
 * change can be dropped.
 */
export class AuthSessionStore {
  readonly #file: string
  readonly #storage: SecureStorage
  readonly #userChanged: (userId: string | undefined) => void
  readonly #operations = new SerialQueue()
  #session: AuthSession | undefined
  #isLoaded = false
  #isPersisted = false
  #revision = 0

  constructor(
    file: string,
    storage: SecureStorage,
    userChanged: (userId: string | undefined) => void = () => {},
  ) {
    this.#file = file
    this.#storage = storage
    this.#userChanged = userChanged
  }

  getSnapshot(): Promise<{ revision: number; session: AuthSession | undefined }> {
    return this.#run(async () => {
      await this.#load()
      return { revision: this.#revision, session: this.#session }
    })
  }

  async get(): Promise<AuthSession | undefined> {
    return (await this.getSnapshot()).session
  }

  set(session: AuthSession): Promise<{ persisted: boolean }> {
    return this.#run(() => this.#write(session))
  }

  setIfRevision(revision: number, session: AuthSession): Promise<boolean> {
    return this.#runIfRevision(revision, () => this.#write(session))
  }

  clear(): Promise<void> {
    return this.#run(() => this.#clear())
  }

  clearIfRevision(revision: number): Promise<boolean> {
    return this.#runIfRevision(revision, () => this.#clear())
  }

  #run<T>(operation: () => Promise<T>): Promise<T> {
    return this.#operations.run(operation)
  }

  #runIfRevision(revision: number, operation: () => Promise<unknown>): Promise<boolean> {
    return this.#run(async () => {
      await this.#load()
      if (this.#revision !== revision) return false
      await operation()
      return true
    })
  }

  /** Without secure storage the file stays for a time when there is one. */
  async #load(): Promise<void> {
    if (this.#isLoaded) return
    try {
      const stored = await readStoredJson(this.#file, SessionFileSchema)
      if (stored) {
        // Asked only now: the question alone may open a window of the system's key ring.
        if (!this.#canEncrypt()) return
        const token = this.#storage.decryptString(Buffer.from(stored.encryptedToken, 'base64'))
        if (!token || /[\x00-\x1f\x7f]/.test(token)) throw new Error('The stored token is damaged.')
        this.#session = { token, user: stored.user }
        this.#isPersisted = true
      }
    } catch (error) {
      console.warn('The saved sign-in could not be read:', error)
      if (!(error instanceof NewerRecordError)) {
        await this.#removeFile().catch(() => {
          // It is of no use to anyone; the next sign-in replaces it.
        })
      }
    }
    this.#isLoaded = true
    if (this.#session) this.#tellUser()
  }

  #canEncrypt(): boolean {
    if (!this.#storage.isEncryptionAvailable()) return false
    if (process.platform !== 'linux') return true
    // "basic_text" encrypts with a password that everyone knows.
    return !['basic_text', 'unknown'].includes(this.#storage.getSelectedStorageBackend() ?? 'unknown')
  }

  async #write(session: AuthSession): Promise<{ persisted: boolean }> {
    const persisted = this.#canEncrypt()
    if (!persisted) {
      await this.#removeFile()
    } else if (!this.#isPersisted || !isSameAuthSession(this.#session, session)) {
      const encryptedToken = this.#storage.encryptString(session.token).toString('base64')
      const record = { encryptedToken, user: session.user, version: 1 }
      await writeFileAtomically(this.#file, `${JSON.stringify(record)}\n`, {
        createFolder: true,
        mode: 0o600,
      })
    }
    this.#changed(session, persisted)
    return { persisted }
  }

  async #clear(): Promise<void> {
    await this.#removeFile()
    this.#changed(undefined, false)
  }

  async #removeFile(): Promise<void> {
    await rm(this.#file, { force: true })
  }

  #changed(session: AuthSession | undefined, isPersisted: boolean): void {
    this.#session = session
    this.#isPersisted = isPersisted
    this.#isLoaded = true
    this.#revision += 1
    this.#tellUser()
  }

  #tellUser(): void {
    try {
      this.#userChanged(this.#session?.user.id)
    } catch (error) {
      // The sign-in itself has worked.
      console.error('A change of the signed-in user was not taken up:', error)
    }
  }
}

function isSameAuthSession(one: AuthSession | undefined, other: AuthSession): boolean {
  const fields = ['email', 'emailVerified', 'id', 'image', 'name'] as const
  return one?.token === other.token && fields.every(field => one.user[field] === other.user[field])
}
