/*
 * Runs `appendUsageRecord` on real files in a test folder and reads back which runs were kept.
 * Covered are the record limit, appends made at the same time, unusable content and the mode of
 * the file.
 */
import { readFile, rm, stat, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { testFolder } from '../testing/test-folder.ts'
import { appendUsageRecord, type UsageRecord } from './usage-log.ts'

const folder = testFolder()

describe('usage', () => {
  const record = (runId: string): UsageRecord => ({
    driverId: 'codex',
    inputTokens: 1,
    outputTokens: 1,
    totalTokens: 2,
    recordedAt: '2026-01-01T00:00:00.000Z',
    status: 'completed',
    runId,
  })
  const runIds = async (file: string) =>
    JSON.parse(await readFile(file, 'utf8')).records.map((entry: UsageRecord) => entry.runId)

  test('is kept of the newest 5,000 runs, for the user alone', async () => {
    const file = path.join(folder(), 'agent-usage.json')
    const old = Array.from({ length: 5000 }, (_, index) => record(String(index)))
    await writeFile(file, JSON.stringify({ records: old, schemaVersion: 1 }))
    // Neither append waits for the other here, yet both must be kept, in the order of the calls.
    // That makes 5,002 records, so runs 0 and 1 go and '2' becomes the oldest.
    await Promise.all([appendUsageRecord(file, record('a')), appendUsageRecord(file, record('b'))])
    const kept = await runIds(file)
    expect([kept.length, kept[0], kept.at(-1)]).toEqual([5000, '2', 'b'])
  })

  test('survives a record that is none, and a file that is none', async () => {
    const file = path.join(folder(), 'agent-usage.json')
    await writeFile(file, 'x')
    await appendUsageRecord(file, record('a'))
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    // The schema refuses NaN, so this append only warns and leaves the file with 'a'.
    await appendUsageRecord(file, { ...record('b'), totalTokens: Number.NaN })
    expect(await runIds(file)).toEqual(['a'])
    await rm(file)
    await appendUsageRecord(file, record('c'))
    expect((await stat(file)).mode & 0o777).toBe(0o600)
  })
})
