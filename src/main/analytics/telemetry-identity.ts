import { randomUUID } from 'node:crypto'
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { z } from 'zod'
import { userDataPath } from '../base/app-paths.ts'
import { writeFileAtomically } from '../base/atomic-write.ts'
import type { ProductAnalytics } from './product-analytics.ts'

export interface TelemetryIdentity {
  /** Changes when somebody signs out, so that nobody's events join another's. */
  deviceId: string
  installId: string
  isFirstLaunch: boolean
}

export type PreviousExit = 'abnormal' | 'clean' | 'unknown'

const StoredIdentitySchema = z.object({
  anonymousDeviceId: z.string().min(1).optional().catch(undefined),
  installId: z.string().min(1),
})

const identityFile = () => userDataPath('telemetry-id.json')
const cleanExitMarker = () => userDataPath('telemetry-clean-exit')

const store = (identity: z.infer<typeof StoredIdentitySchema>) =>
  // The version tells it from one that was left before there was a welcome, which its owner then needn't see.
  writeFileAtomically(identityFile(), `${JSON.stringify({ schemaVersion: 1, ...identity })}\n`, {
    mode: 0o600,
  })

export async function readTelemetryIdentity(): Promise<TelemetryIdentity> {
  try {
    const { anonymousDeviceId, installId } = StoredIdentitySchema.parse(
      JSON.parse(readFileSync(identityFile(), 'utf8')),
    )
    return { deviceId: anonymousDeviceId ?? installId, installId, isFirstLaunch: false }
  } catch {
    const installId = await resetInstallId()
    return { deviceId: installId, installId, isFirstLaunch: true }
  }
}

/** One that can't be stored holds for this run. */
export async function resetInstallId(): Promise<string> {
  const installId = randomUUID()
  await store({ installId }).catch(() => undefined)
  return installId
}

/** How the run before this one ended. Asking takes the marker away, so that only this run's own end sets it again. */
export function previousExitState(isFirstLaunch: boolean): PreviousExit {
  try {
    const wasClean = existsSync(cleanExitMarker())
    rmSync(cleanExitMarker(), { force: true })
    if (isFirstLaunch) return 'unknown'
    return wasClean ? 'clean' : 'abnormal'
  } catch {
    return 'unknown'
  }
}

/** Synchronous: the process ends right after. */
export function markCleanExit(): void {
  try {
    writeFileSync(cleanExitMarker(), '', { mode: 0o600 })
  } catch {
    // The next start counts a crash too many.
  }
}

/**
 * Follows who is signed in. Signing in keeps the device's id, so that what was done before joins the user; signing out,
 * or in as somebody else, begins a new one.
 */
export function createUserFollower(
  analytics: Pick<ProductAnalytics, 'getState' | 'identify' | 'resetIdentity'>,
): (userId: string | undefined) => Promise<void> {
  let last: string | undefined
  return async userId => {
    if (userId === last) return
    const previous = last
    last = userId
    const deviceId = previous === undefined ? undefined : randomUUID()
    if (deviceId) analytics.resetIdentity(deviceId)
    if (userId !== undefined) analytics.identify(userId)
    const { installId } = analytics.getState()
    if (!deviceId || !installId) return
    await store({ anonymousDeviceId: deviceId, installId }).catch(() =>
      console.warn(
        '[telemetry] Could not persist the rotated device ID. A restart may reuse the previous device ID.',
      ),
    )
  }
}
