import { open } from 'node:fs/promises'
import { z } from 'zod'
import { AGENT_DRIVER_IDS, type AgentDriverId } from '../../shared/agent-drivers.ts'
import type { RunUsage } from '../../shared/agent-tools/agent-run.ts'
import { KeyedQueue } from '../../shared/queue.ts'
import { writeFileAtomically } from '../base/atomic-write.ts'
import { isNotFound } from '../base/file-errors.ts'
import { isNewerRecord, NewerRecordError } from '../base/stored-json.ts'
import { finishBeforeExit } from '../base/unfinished-work.ts'

const MAX_RECORDS = 5000
const MAX_FILE_BYTES = 4 * 1024 * 1024

const count = z.number().min(0)
const UsageRecordSchema = z.object({
  driverId: z.enum(AGENT_DRIVER_IDS),
  inputTokens: count,
  outputTokens: count,
  totalTokens: count,
  recordedAt: z.string(),
  status: z.enum(['completed', 'failed', 'interrupted']).default('completed'),
  runId: z.string().optional(),
  conversationId: z.string().optional(),
  model: z.string().optional(),
  startedAt: z.string().optional(),
  endedAt: z.string().optional(),
  workspacePath: z.string().optional(),
  cacheReadTokens: count.optional(),
  cacheWriteTokens: count.optional(),
  cachedInputTokens: count.optional(),
  costUsd: count.optional(),
  modelContextWindow: count.optional(),
  reasoningOutputTokens: count.optional(),
})
export type UsageRecord = z.output<typeof UsageRecordSchema>
export type UsageStatus = UsageRecord['status']

const UsageFileSchema = z.object({ records: z.array(UsageRecordSchema), schemaVersion: z.literal(1) })

const writes = new KeyedQueue()

/** Adds a record to the file of all runs; the oldest go when it is full. Never fails: usage is a by-product. */
export async function appendUsageRecord(filePath: string, record: UsageRecord): Promise<void> {
  const write = writes.run(filePath, async () => {
    try {
      // A record that the next read refuses would cost all the others.
      const checked = UsageRecordSchema.parse(record)
      const text = serialiseWithinLimits([...(await readUsageRecords(filePath)), checked])
      if (text) await writeFileAtomically(filePath, text, { createFolder: true, mode: 0o600 })
    } catch (error) {
      console.warn('Agent usage could not be recorded:', error)
    }
  })
  await finishBeforeExit(write)
}

/** A file that can't be a usage file starts anew; one that can't be read, or is too new, fails, so that it is not overwritten. */
async function readUsageRecords(filePath: string): Promise<UsageRecord[]> {
  let text: string
  try {
    const file = await open(filePath, 'r')
    try {
      const info = await file.stat()
      if (!info.isFile() || info.size > MAX_FILE_BYTES) return []
      text = await file.readFile('utf8')
    } finally {
      await file.close()
    }
  } catch (error) {
    if (isNotFound(error)) return []
    throw error
  }
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    return []
  }
  if (isNewerRecord(value)) throw new NewerRecordError('The usage of your agents', value)
  return UsageFileSchema.safeParse(value).data?.records ?? []
}

function serialiseWithinLimits(records: UsageRecord[]): string | undefined {
  const lines = records.map(record => JSON.stringify(record))
  const newest = lines.at(-1)
  const frame = (kept: string[]) => `{"records":[${kept.join(',')}],"schemaVersion":1}\n`
  const frameBytes = Buffer.byteLength(frame([]))
  if (!newest || Buffer.byteLength(newest) + frameBytes > MAX_FILE_BYTES) return undefined
  let bytes = frameBytes
  let first = lines.length
  while (first > 0 && lines.length - first < MAX_RECORDS) {
    // One more byte for the comma.
    bytes += Buffer.byteLength(lines[first - 1] as string) + 1
    if (bytes > MAX_FILE_BYTES) break
    first -= 1
  }
  return frame(lines.slice(first))
}

export interface MeteredRun {
  driverId: AgentDriverId
  runId: string
  conversationId?: string
  model?: string
  workspacePath?: string
}

/** Keeps the usage that a run last reported and records it once, however the run ends. */
export class UsageMeter {
  readonly #startedAt = new Date()
  #usage: RunUsage | undefined

  observe(usage: RunUsage): void {
    this.#usage = usage
  }

  /** Empty once taken, so that a run which ends twice is counted once. */
  take(run: MeteredRun, status: UsageStatus): UsageRecord | undefined {
    const usage = this.#usage
    this.#usage = undefined
    if (!usage) return undefined
    const endedAt = new Date().toISOString()
    const record = {
      ...usage,
      driverId: run.driverId,
      runId: run.runId,
      conversationId: run.conversationId,
      model: usage.model || run.model,
      workspacePath: run.workspacePath,
      startedAt: this.#startedAt.toISOString(),
      endedAt,
      recordedAt: endedAt,
      status,
    }
    return Object.fromEntries(
      Object.entries(record).filter(([, value]) => value !== undefined && value !== ''),
    ) as unknown as UsageRecord
  }
}
