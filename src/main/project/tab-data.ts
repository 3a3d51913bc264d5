import { readdir, rm } from 'node:fs/promises'
import path from 'node:path'
import { z } from 'zod'
import { markdownForTitle } from '../../shared/document/index.ts'
import { TASK_KINDS } from '../../shared/tasks/task-kinds.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { serialiseRecord } from '../base/atomic-write.ts'
import { isNotFound } from '../base/file-errors.ts'
import { fileVersion } from '../base/file-version.ts'
import { readFileBytes } from '../base/read-file.ts'
import { readStoredJson } from '../base/stored-json.ts'
import { UserError } from '../base/user-error.ts'
import { projectDataDirectoryOf } from '../base/workspace-paths.ts'
import {
  createProjectFolder,
  entryOf,
  projectDataFile,
  writeProjectFile,
  writeProjectRecord,
} from './project-directory.ts'
import type { ProjectLock } from './project-lock.ts'

/** Documents are kept as Markdown text, every other Task's data as JSON with a revision. */
export type TabDataKind = 'json' | 'document'

export interface TabData {
  data: unknown
  /** Always 0 for documents. */
  revision: number
  /** Documents have this instead. */
  version?: string
}

const CurrentTabDataSchema = z
  .object({
    schemaVersion: z.literal(1),
    tabId: z.string().min(1),
    revision: z.int().min(0),
    savedAt: z.string(),
    data: z.unknown(),
  })
  .refine(file => file.data !== undefined, 'Expected data.')

/** Projects once had a single canvas, stored as a snapshot. */
const LegacyCanvasSchema = z
  .object({
    schemaVersion: z.literal(1),
    tabId: z.literal('canvas'),
    revision: z.int().min(1),
    savedAt: z.string(),
    snapshot: z.unknown(),
  })
  .refine(file => file.snapshot !== undefined, 'Expected a snapshot.')
  .transform(({ snapshot, ...file }) => ({ ...file, data: snapshot }))

const TabDataFileSchema = z.union([CurrentTabDataSchema, LegacyCanvasSchema])
type TabDataFile = z.infer<typeof TabDataFileSchema>

const TAB_ID_PATTERN = /^[a-zA-Z0-9][a-zA-Z0-9._-]*$/

/** Tab ids name files, so anything that could lead elsewhere is refused before a file is touched. */
export function assertTabId(tabId: string): void {
  if (!isTabId(tabId)) throw new UserError(`Invalid workspace tab id: ${tabId}.`)
}

export function isTabId(tabId: string): boolean {
  return TAB_ID_PATTERN.test(tabId)
}

export function tabDataKindOf(tab: WorkspaceTab): TabDataKind {
  return TASK_KINDS[tab.kind].storedAs ?? 'json'
}

function tabFileName(tabId: string, kind: TabDataKind): string {
  return `${tabId}${kind === 'document' ? '.md' : '.json'}`
}

async function tabFile(workspacePath: string, tabId: string, kind: TabDataKind): Promise<string> {
  assertTabId(tabId)
  const name = tabFileName(tabId, kind)
  const filePath = path.join(projectDataDirectoryOf(workspacePath), 'tabs', name)
  // The layout check has seen to the folder, so that only a file which is itself a link can lead out.
  if ((await entryOf(filePath))?.isSymbolicLink()) return projectDataFile(workspacePath, 'tabs', name)
  return filePath
}

export async function readTabDataFile(
  workspacePath: string,
  tabId: string,
  kind: TabDataKind,
): Promise<TabData | undefined> {
  if (kind === 'json') {
    const filePath = await tabFile(workspacePath, tabId, kind)
    const file = await readStoredJson(filePath, TabDataFileSchema, 'This Task')
    return file && { data: file.data, revision: file.revision }
  }
  const note = await readNoteFile(workspacePath, tabId)
  return note && { data: note.text.toString(), revision: 0, version: note.version }
}

/** A document as it is stored. */
export interface NoteText {
  text: Buffer
  version: string
}

export async function readNoteFile(workspacePath: string, tabId: string): Promise<NoteText | undefined> {
  const filePath = await tabFile(workspacePath, tabId, 'document')
  try {
    // In this order, so that a text which is replaced meanwhile counts as old.
    const version = await fileVersion(filePath)
    return { text: await readFileBytes(filePath), version }
  } catch (error) {
    if (isNotFound(error)) return undefined
    throw error
  }
}

/** The data of a Task as JSON text, which a large table can't be parsed and written for without holding up everybody. */
export interface TabText {
  revision: number
  text: Buffer
}

const TEXT_HEAD = '{\n  "data": '
const TEXT_TAIL =
  /,\n {2}"revision": (\d+),\n {2}"savedAt": "[^"\\\n]*",\n {2}"schemaVersion": 1,\n {2}"tabId": "[^"\\\n]*"\n\}\n?$/
const MAX_TAIL_LENGTH = 500

export async function readTabTextFile(workspacePath: string, tabId: string): Promise<TabText | undefined> {
  const stored = await readFileBytes(await tabFile(workspacePath, tabId, 'json')).catch(error => {
    if (isNotFound(error)) return undefined
    throw error
  })
  // Byte by byte, so that the length of what is found is that of the file's end.
  const tail =
    stored?.toString('latin1', 0, TEXT_HEAD.length) === TEXT_HEAD &&
    TEXT_TAIL.exec(stored.toString('latin1', Math.max(0, stored.length - MAX_TAIL_LENGTH)))
  if (stored && tail)
    return { revision: Number(tail[1]), text: stored.subarray(TEXT_HEAD.length, -tail[0].length) }
  // Written by somebody else, or an older version.
  const file = await readTabDataFile(workspacePath, tabId, 'json')
  return file && { revision: file.revision, text: Buffer.from(JSON.stringify(file.data)) }
}

export type TabContent =
  | { kind: 'document'; text: string | Buffer }
  | { kind: 'json'; data: unknown; revision: number; now: Date }
  | { kind: 'json-text'; now: Date; revision: number; text: Buffer }

/** Answers the version of a document, if nobody else has written there since. */
export async function writeTabDataFile(
  lock: ProjectLock,
  workspacePath: string,
  tabId: string,
  content: TabContent,
): Promise<string | undefined> {
  lock.assertHeld()
  const filePath = await tabFile(workspacePath, tabId, content.kind === 'document' ? 'document' : 'json')
  if (content.kind === 'document') return writeProjectFile(workspacePath, filePath, content.text)
  if (content.kind === 'json-text') {
    const { now, revision, text } = content
    const members = { revision, savedAt: now.toISOString(), schemaVersion: 1, tabId }
    const tail = `,${serialiseRecord(members).slice(1)}`
    return writeProjectFile(workspacePath, filePath, [Buffer.from(TEXT_HEAD), text, Buffer.from(tail)])
  }
  const file: TabDataFile = {
    data: content.data,
    revision: content.revision,
    savedAt: content.now.toISOString(),
    schemaVersion: 1,
    tabId,
  }
  await writeProjectRecord(workspacePath, filePath, file)
  return undefined
}

export async function removeTabDataFiles(
  lock: ProjectLock,
  workspacePath: string,
  tabId: string,
): Promise<void> {
  lock.assertHeld()
  for (const kind of ['json', 'document'] as const)
    await rm(await tabFile(workspacePath, tabId, kind), { force: true })
}

/** The Tasks that have a data file. */
export async function tabsWithData(
  workspacePath: string,
  tabs: readonly WorkspaceTab[],
): Promise<WorkspaceTab[]> {
  const existing = new Set(await readdir(await projectDataFile(workspacePath, 'tabs')).catch(() => []))
  return tabs.filter(tab => existing.has(tabFileName(tab.id, tabDataKindOf(tab))))
}

/**
 * Gives every Task of the record a data file. A project that still has its legacy canvas, and no other canvas with
 * data, hands it to its first canvas Task.
 */
export async function createMissingTabData(
  lock: ProjectLock,
  workspacePath: string,
  tabs: readonly WorkspaceTab[],
  now: Date,
): Promise<void> {
  for (const tab of tabs) assertTabId(tab.id)
  const folder = await projectDataFile(workspacePath, 'tabs')
  await createProjectFolder(workspacePath, folder)
  const existing = new Set(await readdir(folder))
  const hasData = (tab: WorkspaceTab) => existing.has(tabFileName(tab.id, tabDataKindOf(tab)))
  const missing = tabs.filter(tab => !hasData(tab))
  if (missing.length === 0) return

  const canvases = tabs.filter(tab => tab.kind === 'canvas')
  const heir = canvases.some(hasData) ? undefined : canvases[0]
  const legacyCanvas = heir && (await readTabDataFile(workspacePath, 'canvas', 'json'))
  for (const tab of missing) {
    const kind = tabDataKindOf(tab)
    await writeTabDataFile(
      lock,
      workspacePath,
      tab.id,
      kind === 'document'
        ? { kind, text: markdownForTitle(tab.title) }
        : { kind, now, data: {}, revision: 0, ...(tab === heir && legacyCanvas) },
    )
  }
}
