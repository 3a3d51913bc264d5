/*
 * Finds the feed that a build follows and reads the newest release from it. The build's metadata
 * yields a base address and a channel; platform, architecture and file name are then appended to
 * the address. A release is returned only if the response is successful, fits the schema and
 * carries a version that can be compared. Everything else rejects, after further attempts where
 * the error may pass.
 */
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { z } from 'zod'
import type { UpdaterStatus } from '../../shared/updater-status.ts'
import { isRetryableUpdateError, UpdateFeedHttpError } from './update-errors.ts'
import { isUpdateVersion } from './versions.ts'

const FEED_TIMEOUT_MS = 10_000
/**
 * Two waits mean three attempts. The updater uses the same list for its downloads.
 */
export const UPDATE_DOWNLOAD_RETRY_DELAYS_MS = [1_000, 3_000]

export const UpdateFeedSchema = z.object({
  version: z.string(),
  notes: z.string().nullish(),
  pubDate: z.string().nullish(),
  sha256: z.string().nullish(),
  url: z.string().nullish(),
  size: z.number().nullish(),
})
export type UpdateFeedRecord = z.infer<typeof UpdateFeedSchema>

export interface FeedPlace {
  baseUrl: string
  platform: string
  arch: string
}

export const feedAddress = ({ arch, baseUrl, platform }: FeedPlace, file: string): string =>
  `${baseUrl.replace(/\/$/, '')}/${platform}/${arch}${file}`

/** The newest release. What may pass by itself is tried twice more. */
export async function fetchLatestRelease(place: FeedPlace): Promise<UpdateFeedRecord> {
  // The `undefined` at the end stands for the last attempt, after which nothing is waited for: the
  // feed is asked at once, 1 s after the first failure and 3 s after the second, and the third
  // failure is thrown.
  for (const delay of [...UPDATE_DOWNLOAD_RETRY_DELAYS_MS, undefined]) {
    try {
      return await fetchOnce(place)
    } catch (error) {
      if (delay === undefined || !isRetryableUpdateError(error)) throw error
      // `unref` keeps a pending wait from holding the process open.
      await new Promise(resolve => setTimeout(resolve, delay).unref())
    }
  }
  // The last pass returns or throws, so this only satisfies the compiler's demand for a result.
  throw new Error('The update feed was not asked.')
}

async function fetchOnce(place: FeedPlace): Promise<UpdateFeedRecord> {
  // The signal also covers reading the body. When it fires, the error is named TimeoutError, which
  // counts as 'timeout' and is tried again.
  const response = await fetch(feedAddress(place, '/latest.json'), {
    signal: AbortSignal.timeout(FEED_TIMEOUT_MS),
  })
  if (!response.ok) throw new UpdateFeedHttpError(response.status)
  const record = UpdateFeedSchema.parse(await response.json())
  if (!isUpdateVersion(record.version)) throw new Error('Update feed returned an unsupported version format')
  return record
}

/**
 * `dirty` must be present and false; a missing value fails the whole parse just as `true` does.
 */
const BuildSchema = z.object({
  appVariant: z.string().catch(''),
  branch: z.string().catch(''),
  cloudEnvironment: z.object({ name: z.string(), updateFeedUrl: z.string() }),
  dirty: z.literal(false),
})

/** What a release says of itself in its `package.json`; nothing for every other build. */
export function readBuildMetadata(applicationFolder: string): unknown {
  try {
    return JSON.parse(readFileSync(path.join(applicationFolder, 'package.json'), 'utf8')).corvanaBuild
  } catch {
    return undefined
  }
}

/** The feed that a build follows. Only clean releases for macOS have one. */
export function feedOfBuild(build: {
  isPackaged: boolean
  metadata: unknown
  platform: string
  productName: string
}): { baseUrl: string; channel: NonNullable<UpdaterStatus['channel']> } | undefined {
  // Metadata that is `undefined` or doesn't fit leaves `data` undefined here, so such a build gets
  // no feed and nothing is thrown.
  const { data } = BuildSchema.safeParse(build.metadata)
  if (!data || !build.isPackaged || build.platform !== 'darwin') return undefined
  const { appVariant, branch, cloudEnvironment } = data
  // Trimmed before the check below, which refuses blanks inside the address and every scheme but
  // https.
  const baseUrl = cloudEnvironment.updateFeedUrl.trim().replace(/\/$/, '')
  if (!/^https:\/\/\S+$/.test(baseUrl)) return undefined
  const { name } = cloudEnvironment
  // Product name, variant and cloud environment must agree, so a mixed build follows neither
  // channel. Only 'prod' also demands a branch.
  if (build.productName === 'Corvana' && appVariant === '' && branch === 'main' && name === 'prod')
    return { baseUrl, channel: 'prod' }
  if (build.productName === 'Corvana (dev)' && appVariant === 'dev' && name === 'dev')
    return { baseUrl, channel: 'dev' }
  return undefined
}
