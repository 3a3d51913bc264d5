import { createHash } from 'node:crypto'
import path from 'node:path'
import { z } from 'zod'
import { AGENT_DRIVER_IDS, type AgentDriverId } from '../../../shared/agent-drivers.ts'
import type { RunMessage } from '../../../shared/agent-tools/agent-run.ts'
import { KeyedQueue } from '../../../shared/queue.ts'
import { writeJsonAtomically } from '../../base/atomic-write.ts'
import { NewerRecordError, readStoredJson } from '../../base/stored-json.ts'
import {
  assertProjectDataDirectory,
  projectDataDirectoryOf,
  resolveProjectDataPath,
} from '../../base/workspace-paths.ts'

/** What a driver must find unchanged to go on in the agent's own session instead of sending the history again. */
const SessionRecordSchema = z.object({
  /** The session's id in the agent's own store. */
  providerSessionId: z.string().min(1),
  /** Stands for the settings that an agent fixes when a session starts. */
  fingerprint: z.string(),
  historyDigest: z.string(),
  historyLength: z.int().min(0),
  /** The tools that the session was started with, where the agent can't change them later. */
  toolSet: z.string().optional(),
  completionDigest: z.string().optional(),
})
export type SessionRecord = z.infer<typeof SessionRecordSchema>

const SessionIndexSchema = z.object({
  schemaVersion: z.literal(1),
  sessions: z.array(
    SessionRecordSchema.extend({ driverId: z.enum(AGENT_DRIVER_IDS), conversationId: z.string().min(1) }),
  ),
})
type IndexedSession = z.infer<typeof SessionIndexSchema>['sessions'][number]

export interface SessionKey {
  /** The real path of the project folder, which holds the index. */
  workspacePath: string
  driverId: AgentDriverId
  conversationId: string
}

const changes = new KeyedQueue()

/** The record of a conversation with one agent. An index that can't be read only costs a new session. */
export async function readSessionRecord(key: SessionKey): Promise<SessionRecord | undefined> {
  return (await readIndex(key.workspacePath))?.find(session => isOf(session, key))
}

export function writeSessionRecord(key: SessionKey, record: SessionRecord): Promise<void> {
  const { workspacePath, driverId, conversationId } = key
  return changes.run(workspacePath, async () => {
    const others = (await readIndex(workspacePath))?.filter(session => !isOf(session, key))
    if (!others) return
    await writeIndex(workspacePath, [...others, { driverId, conversationId, ...record }])
  })
}

/** Answers whether there was a record. */
export function deleteSessionRecord(key: SessionKey): Promise<boolean> {
  return changes.run(key.workspacePath, async () => {
    const sessions = (await readIndex(key.workspacePath)) ?? []
    const others = sessions.filter(session => !isOf(session, key))
    if (others.length === sessions.length) return false
    await writeIndex(key.workspacePath, others)
    return true
  })
}

function isOf(session: IndexedSession, { driverId, conversationId }: SessionKey): boolean {
  return session.driverId === driverId && session.conversationId === conversationId
}

function indexFileOf(workspacePath: string): string {
  return path.join(projectDataDirectoryOf(workspacePath), 'sessions', 'index.json')
}

/** Undefined for the index of a newer version, which stays as it is. A damaged one starts anew. */
async function readIndex(workspacePath: string): Promise<IndexedSession[] | undefined> {
  try {
    const { canonicalPath } = await resolveProjectDataPath(workspacePath, indexFileOf(workspacePath), {
      allowMissing: true,
    })
    return (await readStoredJson(canonicalPath, SessionIndexSchema))?.sessions ?? []
  } catch (error) {
    return error instanceof NewerRecordError ? undefined : []
  }
}

async function writeIndex(workspacePath: string, sessions: IndexedSession[]): Promise<void> {
  await assertProjectDataDirectory(workspacePath)
  const { canonicalPath } = await resolveProjectDataPath(workspacePath, indexFileOf(workspacePath), {
    allowMissing: true,
  })
  await writeJsonAtomically(canonicalPath, { schemaVersion: 1, sessions }, { createFolder: true })
}

/**
 * Tells whether the conversation that a session knows is still the one that the page sends. Only what the user wrote
 * counts: the page keeps the agent's replies in another form than the agent does.
 */
export function digestHistory(
  messages: readonly RunMessage[],
): Pick<SessionRecord, 'historyDigest' | 'historyLength'> {
  const written = messages.filter(message => message.role === 'user').map(message => message.content)
  return {
    historyDigest: createHash('sha256').update(JSON.stringify(written)).digest('base64url'),
    historyLength: written.length,
  }
}
