import { type FileHandle, mkdir, open, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { z } from 'zod'
import { ASSET_ID_PATTERN } from '../../shared/workspace-record.ts'
import { writeFileAtomically, writeJsonAtomically } from '../base/atomic-write.ts'
import { fileErrorCode, isNotFound } from '../base/file-errors.ts'
import { fileVersion, versionOf } from '../base/file-version.ts'
import { NotAFileError, readFileText } from '../base/read-file.ts'
import { InvalidRecordError, NewerRecordError, readStoredJson } from '../base/stored-json.ts'

const time = z.string().refine(text => Number.isFinite(Date.parse(text)), 'Expected a time.')
const assetId = z.string().regex(ASSET_ID_PATTERN)

const AssetIndexEntrySchema = z.object({
  createdAt: time,
  mimeType: z.string().optional(),
  refCount: z.int().min(0),
  size: z.int().min(0),
  unusedSince: time.optional(),
})
/** What is known of one stored asset. `unusedSince` is set while no source cites it. */
export type AssetIndexEntry = z.infer<typeof AssetIndexEntrySchema>

const AssetIndexFileSchema = z.object({
  schemaVersion: z.literal(1),
  assets: z.record(assetId, AssetIndexEntrySchema),
  sources: z.record(z.string(), z.array(assetId)),
})

const AssetIndexLogRecordSchema = z.discriminatedUnion('type', [
  z.object({ type: z.literal('asset-upsert'), assetId, asset: AssetIndexEntrySchema }),
  z.object({ type: z.literal('asset-delete'), assetId }),
  z.object({ type: z.literal('source-set'), sourceId: z.string(), refs: z.array(assetId), timestamp: time }),
])
export type AssetIndexLogRecord = z.infer<typeof AssetIndexLogRecordSchema>

const LOG_COMPACTION_SIZE = 524_288
/** Many pictures come one after the other. On Windows nobody can move the project meanwhile. */
const LOG_HELD_MS = 200

/**
 * One project's assets and what cites them: an index file, and a log of the changes since it was written.
 * The content stays in memory between calls, and is read anew when somebody else has changed the files.
 * Only the holder of the project's save lock may call it.
 */
export class AssetIndex {
  readonly #indexFile: string
  readonly #logFile: string
  readonly #assets = new Map<string, AssetIndexEntry>()
  readonly #sources = new Map<string, readonly string[]>()
  /** How many sources cite an asset, also one that is not stored. */
  readonly #citations = new Map<string, number>()
  /** The index file and the log as they were when the content was last in step with them. */
  #version: readonly [file: string, log: string] | undefined
  /** The log's good lines, when the file holds more than those. */
  #repairedLog: string | undefined
  #logSize = 0
  /** Open while one record follows another: to open and close it would take longer than to write in it. */
  #log: FileHandle | undefined
  #logRelease: NodeJS.Timeout | undefined
  /** Why the index file can't be used. Text is saved all the same; assets are neither stored nor deleted. */
  #damage: unknown
  #isRebuilt = false
  /** No asset has been unused for longer than this, so that most clean-ups need not look. */
  #oldestUnused = Number.POSITIVE_INFINITY

  constructor(assetsFolder: string) {
    this.#indexFile = path.join(assetsFolder, 'index.json')
    this.#logFile = path.join(assetsFolder, 'index.log')
  }

  /** Fails when the index file can't be used. Ask before `get`, which would call every asset in it unknown. */
  assertWhole(): void {
    if (this.#damage !== undefined) throw this.#damage
  }

  /** It knows of no assets, or a part of it can't be read, though there may be more. */
  get isLost(): boolean {
    if (this.#isRebuilt) return false
    if (this.#damage !== undefined) return this.#damage instanceof InvalidRecordError
    return this.#assets.size === 0 || this.#repairedLog !== undefined
  }

  /** Goes on with what was found in the project, and with what the log still tells. */
  async rebuild(
    assets: ReadonlyMap<string, AssetIndexEntry>,
    sources: ReadonlyMap<string, Iterable<string>>,
    now: Date,
  ): Promise<void> {
    // Once a run: where it can't be written, it is as lost afterwards.
    this.#isRebuilt = true
    if (assets.size === 0 && this.#damage === undefined) return
    for (const [id, refs] of sources) this.#setSource(id, new Set(refs), now.toISOString())
    for (const [id, entry] of assets) if (!this.#assets.has(id)) this.#setEntry(id, entry)
    if (this.#damage !== undefined) await rename(this.#indexFile, `${this.#indexFile}.damaged`)
    await this.#compact()
    this.#damage = undefined
    this.#repairedLog = undefined
    this.#version = await this.#versionOnDisk()
  }

  get(id: string): Readonly<AssetIndexEntry> | undefined {
    return this.#assets.get(id)
  }

  /** The assets that a source cites. */
  references(sourceId: string): readonly string[] {
    return this.#sources.get(sourceId) ?? []
  }

  get sourceIds(): Iterable<string> {
    return this.#sources.keys()
  }

  unusedSinceBefore(cutOff: Date): string[] {
    if (this.#damage !== undefined || this.#oldestUnused > cutOff.getTime()) return []
    const expired: string[] = []
    this.#oldestUnused = Number.POSITIVE_INFINITY
    for (const [id, entry] of this.#assets) {
      if (entry.unusedSince === undefined) continue
      const unusedSince = Date.parse(entry.unusedSince)
      this.#oldestUnused = Math.min(this.#oldestUnused, unusedSince)
      if (unusedSince <= cutOff.getTime()) expired.push(id)
    }
    return expired
  }

  /** Brings the content in step with the files. Called once after the lock was taken. */
  async refresh(): Promise<void> {
    const version = await this.#versionOnDisk()
    if (version.join() === this.#version?.join()) return
    await this.#releaseLog()
    this.#version = undefined
    this.#damage = undefined
    const file = await readStoredJson(
      this.#indexFile,
      AssetIndexFileSchema,
      "This project's list of attachments",
    ).catch(error => {
      if (!(error instanceof InvalidRecordError || error instanceof NewerRecordError)) throw error
      console.warn(`[corvana] The assets of ${this.#indexFile} cannot be used:`, error)
      this.#damage = error
    })
    this.#assets.clear()
    this.#sources.clear()
    this.#citations.clear()
    this.#oldestUnused = Number.POSITIVE_INFINITY
    this.#repairedLog = undefined
    this.#logSize = 0
    for (const [sourceId, refs] of Object.entries(file?.sources ?? {}))
      this.#setSource(sourceId, new Set(refs), '')
    for (const [id, entry] of Object.entries(file?.assets ?? {})) this.#setEntry(id, entry)
    await this.#replayLog()
    this.#version = version
  }

  async append(records: readonly AssetIndexLogRecord[]): Promise<void> {
    if (records.length === 0) return
    if (this.#damage instanceof NewerRecordError) {
      // Its log may have another form too, and the newer version would stop reading at a line of ours.
      for (const record of records) this.#apply(record)
      return
    }
    // Until the write is complete, nobody knows what the log holds.
    const [fileBefore] = this.#version ?? []
    this.#version = undefined
    if (this.#repairedLog !== undefined) {
      await this.#releaseLog()
      await writeFileAtomically(this.#logFile, this.#repairedLog)
    }
    this.#repairedLog = undefined
    const text = records.map(record => `${JSON.stringify(record)}\n`).join('')
    clearTimeout(this.#logRelease)
    this.#log ??= await this.#openLog()
    const log = this.#log
    let logAfter: string
    try {
      await log.appendFile(text)
      // A claim must be on disk before the text that cites the asset, or a power cut leaves the asset unclaimed.
      if (records.some(record => record.type === 'source-set' && record.refs.length > 0)) await log.sync()
      // Of the file that was written: another one may have taken its place, which the next call has to see.
      logAfter = versionOf(await log.stat({ bigint: true }))
    } catch (error) {
      await this.#releaseLog()
      throw error
    }
    this.#logRelease = setTimeout(() => void this.#releaseLog(), LOG_HELD_MS).unref()
    for (const record of records) this.#apply(record)
    this.#logSize += Buffer.byteLength(text)
    // A damaged index stays as it is, and the log goes on, so that nothing is lost once it has been put right.
    const isLong = this.#logSize >= LOG_COMPACTION_SIZE && this.#damage === undefined
    if (isLong) await this.#compact()
    this.#version = isLong || fileBefore === undefined ? await this.#versionOnDisk() : [fileBefore, logAfter]
  }

  async #releaseLog(): Promise<void> {
    clearTimeout(this.#logRelease)
    const log = this.#log
    this.#log = undefined
    await log?.close().catch(error => console.warn(`[corvana] ${this.#logFile} could not be closed:`, error))
  }

  async #openLog(): Promise<FileHandle> {
    try {
      return await open(this.#logFile, 'a')
    } catch (error) {
      if (!isNotFound(error)) throw error
      // This folder alone: those above it are missing when the project was moved away, and then must not come back empty.
      await mkdir(path.dirname(this.#logFile)).catch(error => {
        if (fileErrorCode(error) !== 'EEXIST') throw error
      })
      return open(this.#logFile, 'a')
    }
  }

  async #compact(): Promise<void> {
    await writeJsonAtomically(this.#indexFile, {
      assets: Object.fromEntries(this.#assets),
      schemaVersion: 1,
      sources: Object.fromEntries(this.#sources),
    })
    await this.#releaseLog()
    // A crash before this line is harmless: the records only say again what the index holds.
    await rm(this.#logFile, { force: true })
    this.#logSize = 0
  }

  async #replayLog(): Promise<void> {
    let text: string
    try {
      text = await readFileText(this.#logFile)
    } catch (error) {
      if (isNotFound(error)) return
      if (!(error instanceof NotAFileError) && fileErrorCode(error) !== 'EISDIR') throw error
      // Something else in its place would keep every text of the project from being saved.
      await rename(this.#logFile, `${this.#logFile}.damaged`)
      this.#repairedLog = ''
      return
    }
    const good: string[] = []
    for (const line of text.split('\n')) {
      if (line.trim() === '') continue
      const record = parseRecord(line)
      // A crash cuts a write off in the middle; whatever follows a bad line cannot be placed.
      if (!record) break
      this.#apply(record)
      good.push(`${line}\n`)
    }
    const repaired = good.join('')
    this.#logSize = Buffer.byteLength(repaired)
    if (repaired !== text) this.#repairedLog = repaired
  }

  #apply(record: AssetIndexLogRecord): void {
    if (record.type === 'asset-delete') this.#assets.delete(record.assetId)
    else if (record.type === 'asset-upsert') this.#setEntry(record.assetId, record.asset)
    else this.#setSource(record.sourceId, new Set(record.refs), record.timestamp)
  }

  /**
   * The sources alone decide what is in use, not the count in a record. A crash during compaction leaves a log whose
   * records the index already holds; taking their old counts would have clean-up delete assets that are still cited.
   */
  #setEntry(id: string, { unusedSince, ...entry }: AssetIndexEntry): void {
    const refCount = this.#citations.get(id) ?? 0
    const isUnused = refCount === 0 && unusedSince !== undefined
    this.#assets.set(id, { ...entry, refCount, ...(isUnused && { unusedSince }) })
    if (isUnused) this.#oldestUnused = Math.min(this.#oldestUnused, Date.parse(unusedSince))
  }

  #setSource(sourceId: string, refs: ReadonlySet<string>, timestamp: string): void {
    const previous = new Set(this.references(sourceId))
    this.#sources.set(sourceId, [...refs])
    for (const id of previous) if (!refs.has(id)) this.#count(id, -1, timestamp)
    for (const id of refs) if (!previous.has(id)) this.#count(id, 1, timestamp)
  }

  #count(id: string, change: 1 | -1, timestamp: string): void {
    this.#citations.set(id, (this.#citations.get(id) ?? 0) + change)
    const entry = this.#assets.get(id)
    if (entry) this.#setEntry(id, { ...entry, unusedSince: timestamp })
  }

  #versionOnDisk(): Promise<[file: string, log: string]> {
    return Promise.all([fileVersion(this.#indexFile), fileVersion(this.#logFile)])
  }
}

function parseRecord(line: string): AssetIndexLogRecord | undefined {
  try {
    return AssetIndexLogRecordSchema.safeParse(JSON.parse(line)).data
  } catch {
    return undefined
  }
}
