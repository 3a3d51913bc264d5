/*
 * Encrypts strings with AES-256-GCM under a key file that the first use creates. Both directions
 * throw while the environment declares encryption unavailable. They share one layout: 12 bytes of
 * nonce, 16 of tag, then the text, so 5 bytes of text become 33.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { app } from './app.ts'
import { platformObject } from './unavailable.ts'

/** The key lies in the run's own data folder: a key ring of the system would outlive the run. */
function key(): Buffer {
  const file = path.join(app.getPath('userData'), 'safe-storage.key')
  try {
    // With `wx` an existing file is an error, so the first key stays and earlier texts remain
    // readable.
    writeFileSync(file, randomBytes(32), { flag: 'wx', mode: 0o600 })
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
  }
  return readFileSync(file)
}

const isEncryptionAvailable = () => process.env.CORVANA_HOST_SAFE_STORAGE !== 'unavailable'

function requireEncryption(): void {
  if (!isEncryptionAvailable()) throw new Error('Encryption is not available.')
}

export const safeStorage = platformObject('safeStorage', {
  isEncryptionAvailable,
  getSelectedStorageBackend: () => 'gnome_libsecret',
  encryptString(text: string): Buffer {
    requireEncryption()
    const start = randomBytes(12)
    const cipher = createCipheriv('aes-256-gcm', key(), start)
    const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
    return Buffer.concat([start, cipher.getAuthTag(), body])
  },
  decryptString(bytes: Buffer): string {
    requireEncryption()
    const cipher = createDecipheriv('aes-256-gcm', key(), bytes.subarray(0, 12))
    cipher.setAuthTag(bytes.subarray(12, 28))
    // final() throws if the tag doesn't match, as after a changed byte or with another key.
    return Buffer.concat([cipher.update(bytes.subarray(28)), cipher.final()]).toString('utf8')
  },
})
