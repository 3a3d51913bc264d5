import { createHash, randomUUID } from 'node:crypto'
import { mkdir, readFile, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { z } from 'zod'
import { CONVERSATION_SAVE_SCHEMA, type ConversationSaveRequest } from '../../shared/conversation.ts'
import { writeFileAtomically } from '../base/atomic-write.ts'
import { isNotFound } from '../base/file-errors.ts'
import { isNewerRecord, NewerRecordError } from '../base/stored-json.ts'

/** `folder`: what tells the folder that it was meant for from a copy of it. */
const WaitingSaveSchema = CONVERSATION_SAVE_SCHEMA.extend({ folder: z.string().optional() })
export type WaitingSave = ConversationSaveRequest & { folder?: string }

const RecoveryFileSchema = z.object({
  version: z.literal(1),
  projectId: z.string(),
  saves: z.array(WaitingSaveSchema),
})

/**
 * Saves whose project could not be reached, one file a project. They wait in the application's own data until the
 * project is back. A project's file is only touched while its turn is held.
 */
export class ConversationRecovery {
  readonly #folder: string

  constructor(folder: string) {
    this.#folder = folder
  }

  /** Keeps the newest save of each conversation and writer. */
  async add(projectId: string, request: WaitingSave): Promise<void> {
    const saves = await this.#read(projectId)
    const { id, revision, revisionWriterId } = request.conversation
    const index = saves.findIndex(
      ({ conversation }) => conversation.id === id && conversation.revisionWriterId === revisionWriterId,
    )
    if (index === -1) saves.push(request)
    else if (saves[index]!.conversation.revision <= revision) saves[index] = request
    await this.#write(projectId, saves)
  }

  /** Offers every waiting save. One that is not settled stays for the next time and keeps no other waiting. */
  async replay(projectId: string, settle: (request: WaitingSave) => Promise<boolean>): Promise<void> {
    let waiting = await this.#read(projectId)
    for (const request of waiting) {
      if (!(await settle(request))) continue
      waiting = waiting.filter(other => other !== request)
      await this.#write(projectId, waiting)
    }
  }

  async #read(projectId: string): Promise<WaitingSave[]> {
    const filePath = this.#fileOf(projectId)
    let text: string
    try {
      text = await readFile(filePath, 'utf8')
    } catch (error) {
      if (isNotFound(error)) return []
      throw error
    }
    try {
      const value: unknown = JSON.parse(text)
      if (isNewerRecord(value)) throw new NewerRecordError('The list of waiting conversations', value)
      const file = RecoveryFileSchema.parse(value)
      if (file.projectId !== projectId) throw new Error('Recovery project identity mismatch.')
      return file.saves
    } catch (error) {
      if (error instanceof NewerRecordError) throw error
      // Kept for whoever can still make something of it; the project's conversations must go on.
      const keptAs = `${filePath}.set-aside-${randomUUID()}`
      await rename(filePath, keptAs)
      console.warn(`Set aside an unreadable recovery queue: ${path.basename(keptAs)}`, error)
      return []
    }
  }

  async #write(projectId: string, saves: WaitingSave[]): Promise<void> {
    const filePath = this.#fileOf(projectId)
    if (saves.length === 0) return rm(filePath, { force: true })
    await mkdir(this.#folder, { recursive: true, mode: 0o700 })
    await writeFileAtomically(filePath, JSON.stringify({ version: 1, projectId, saves }), { mode: 0o600 })
  }

  #fileOf(projectId: string): string {
    return path.join(this.#folder, `${createHash('sha256').update(projectId).digest('hex')}.json`)
  }
}
