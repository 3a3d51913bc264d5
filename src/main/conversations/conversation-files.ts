import { randomUUID } from 'node:crypto'
import { rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { z } from 'zod'
import {
  type AgentConversation,
  AgentConversationSchema,
  type ConversationBaseRevision,
} from '../../shared/conversation.ts'
import { KeyedQueue } from '../../shared/queue.ts'
import { isNotFound } from '../base/file-errors.ts'
import { listEntries } from '../base/list-entries.ts'
import { readFileText } from '../base/read-file.ts'
import { isNewerRecord, NewerRecordError } from '../base/stored-json.ts'
import { resolveProjectDataPath } from '../base/workspace-paths.ts'
import { conversationsFolderOf, writeProjectRecord } from '../project/project-directory.ts'
import { type ConversationSaveDecision, decideConversationSave } from './conversation-revision.ts'

/** Older versions allowed any id. Such a conversation gets a new one before it can be opened. */
const LegacyConversationSchema = AgentConversationSchema.extend({ id: z.string().min(1) })

export type StoredConversation =
  | { kind: 'missing' }
  | { kind: 'current' | 'legacy'; conversation: AgentConversation }
  /** Damaged, or under a name that is not its id. */
  | { kind: 'unknown' }

const fileLocks = new KeyedQueue()

/** Reads and writes of one conversation file, one after another. */
export function withConversationFileLock<T>(filePath: string, work: () => Promise<T>): Promise<T> {
  return fileLocks.run(filePath, work)
}

export async function conversationFilePath(workspacePath: string, id: string): Promise<string> {
  const file = path.join(conversationsFolderOf(workspacePath), `${id}.json`)
  const { canonicalPath } = await resolveProjectDataPath(workspacePath, file, {
    allowMissing: true,
    boundaryErrorMessage: 'The conversation file points outside the project data directory.',
  })
  return canonicalPath
}

/** Fails when the file is there but can't be opened, or is too new: whoever took it for missing would replace it. */
export async function readConversationFile(filePath: string): Promise<StoredConversation> {
  let text: string
  try {
    text = await readFileText(filePath)
  } catch (error) {
    if (isNotFound(error)) return { kind: 'missing' }
    throw error
  }
  const value = parseJson(text)
  if (isNewerRecord(value)) throw new NewerRecordError('This conversation', value)
  const current = AgentConversationSchema.safeParse(value).data
  if (current) {
    return current.id === path.basename(filePath, '.json')
      ? { kind: 'current', conversation: current }
      : { kind: 'unknown' }
  }
  const legacy = LegacyConversationSchema.safeParse(value).data
  return legacy ? { kind: 'legacy', conversation: legacy } : { kind: 'unknown' }
}

export interface SavedConversation {
  decision: ConversationSaveDecision
  /** What is stored now. */
  conversation: AgentConversation
}

export async function saveConversationFile(
  workspacePath: string,
  conversation: AgentConversation,
  baseRevision?: ConversationBaseRevision,
): Promise<SavedConversation> {
  const filePath = await conversationFilePath(workspacePath, conversation.id)
  return withConversationFileLock(filePath, async () => {
    const stored = await readConversationFile(filePath)
    if (stored.kind === 'current') {
      const decision = decideConversationSave(conversation, stored.conversation, baseRevision)
      if (decision !== 'write') {
        console.warn(`${REFUSALS[decision]}: ${conversation.id}`)
        return { decision, conversation: stored.conversation }
      }
    } else if (stored.kind !== 'missing') {
      await setAside(filePath)
    }
    await writeProjectRecord(workspacePath, filePath, conversation)
    return { decision: 'write', conversation }
  })
}

const REFUSALS = {
  conflict: 'Rejected a concurrent conversation save that requires user reconciliation',
  stale: 'Kept a newer persisted conversation and dropped an out-of-order save',
}

/** The new name keeps its ending, so that a conversation of an older version is still found by the next listing. */
async function setAside(filePath: string): Promise<void> {
  const keptAs = `${filePath.slice(0, -'.json'.length)}.set-aside-${randomUUID()}.json`
  await rename(filePath, keptAs)
  console.warn(`Set aside a file that holds no conversation of its name: ${path.basename(keptAs)}`)
}

export interface ConversationFolder {
  conversations: AgentConversation[]
  legacyFiles: string[]
}

/** One is read while the other is parsed. With more, other work of the process would wait behind all of them. */
const FILES_READ_AT_ONCE = 2

export async function listConversationFiles(workspacePath: string): Promise<string[]> {
  const { canonicalPath: folder } = await resolveProjectDataPath(
    workspacePath,
    conversationsFolderOf(workspacePath),
    {
      allowMissing: true,
      boundaryErrorMessage: 'The conversations directory points outside the project data directory.',
    },
  )
  const entries = await listEntries(folder).catch(() => [])
  return entries
    .filter(entry => entry.isFile() && entry.name.endsWith('.json'))
    .map(entry => path.join(folder, entry.name))
}

/** Reads every file once. */
export async function readConversationFolder(workspacePath: string): Promise<ConversationFolder> {
  const conversations: AgentConversation[] = []
  const legacyFiles: string[] = []
  const remaining = (await listConversationFiles(workspacePath)).values()
  const readRemaining = async () => {
    for (const filePath of remaining) {
      // One file that can't be opened must not hide all others.
      const stored = await readConversationFile(filePath).catch(() => undefined)
      if (stored?.kind === 'current') conversations.push(stored.conversation)
      if (stored?.kind === 'legacy') legacyFiles.push(filePath)
    }
  }
  await Promise.all(Array.from({ length: FILES_READ_AT_ONCE }, readRemaining))
  return { conversations, legacyFiles }
}

export async function removeConversationFile(workspacePath: string, id: string): Promise<void> {
  const filePath = await conversationFilePath(workspacePath, id)
  await withConversationFileLock(filePath, () => rm(filePath, { force: true }))
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    // Damaged: no schema accepts `undefined`.
    return undefined
  }
}
