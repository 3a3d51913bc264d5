/*
 * Keeps conversations as files in their project's folder and reads, lists, saves and deletes them.
 * An operation goes through #inProject, which finds the project, replays saves that waited for it
 * and then does the work. Writes and deletions run in an asset transaction, so the assets that a
 * conversation cites are claimed or let go along with its file. When the folder is away, a save
 * goes into the recovery queue and still fails, with a reason to show. A SaveProgress object
 * travels with a save, so that the final error can tell how far it came.
 */
import { createHash, randomUUID } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { AGENT_DRIVER_IDS, type AgentDriverId } from '../../shared/agent-drivers.ts'
import type {
  AgentConversation,
  ConversationRef,
  ConversationRemoveRequest,
  ConversationSaveRequest,
  SavedConversation,
} from '../../shared/conversation.ts'
import { conversationValidationIssues } from '../../shared/conversation-save-error.ts'
import { fileErrorCode } from '../base/file-errors.ts'
import { appendLogRecord } from '../base/rotating-log.ts'
import { NewerRecordError } from '../base/stored-json.ts'
import { UserError } from '../base/user-error.ts'
import type { SetAssetSource } from '../project/asset-store.ts'
import {
  conversationFilePath,
  readConversationFile,
  readConversationFolder,
  removeConversationFile,
  saveConversationFile,
  withConversationFileLock,
} from './conversation-files.ts'
import { type AskWhetherMoved, ConversationFolders } from './conversation-folders.ts'
import {
  ConversationProjectConflict,
  ConversationProjects,
  isMissing,
  type RegisteredProject,
} from './conversation-projects.ts'
import { ConversationRecovery } from './conversation-recovery.ts'
import { isAtRevision } from './conversation-revision.ts'
import { ConversationSaveError, type SaveProgress, toSaveError } from './conversation-save-error.ts'
import { ConversationSummaries } from './conversation-summaries.ts'
import { migrateLegacyConversation } from './legacy-conversations.ts'

/** What the conversations need of the project store. */
export interface ConversationProjectStore {
  listProjects(): Promise<readonly RegisteredProject[]>
  /** Null when no registered project has the path. When the work fails, the sources that it set are set back. */
  runWorkspaceAssetTransaction<T>(
    workspacePath: string,
    work: (setSource: SetAssetSource) => Promise<T>,
  ): Promise<T | null>
}

export interface ConversationStoreOptions {
  projects: ConversationProjectStore
  /** Holds the saves whose project is away. */
  recoveryFolder: string
  askWhetherMoved: AskWhetherMoved
  logFile: string
  appVersion: string
  /** Lets an agent forget its session of a deleted conversation. */
  releaseAgentSessions(request: {
    driverId: AgentDriverId
    sessionId: string
    workspacePath: string
  }): Promise<unknown>
}

/**
 * The saved conversations of all projects. Any number of chats may write one conversation: a save names the revision
 * that it is based on, and one that would undo another writer's change is kept as a second conversation instead.
 */
export class ConversationStore {
  readonly #options: ConversationStoreOptions
  readonly #projects: ConversationProjects
  readonly #recovery: ConversationRecovery
  readonly #folders: ConversationFolders
  readonly #summaries = new ConversationSummaries()

  constructor(options: ConversationStoreOptions) {
    this.#options = options
    this.#projects = new ConversationProjects(() => options.projects.listProjects())
    this.#recovery = new ConversationRecovery(options.recoveryFolder)
    this.#folders = new ConversationFolders(options.askWhetherMoved)
  }

  /** For a project that is just opened: brings back what could not be saved while it was away. */
  async recover(projectPath: string): Promise<void> {
    await this.#projects.forget(projectPath)
    // The operation is empty because the replay that precedes every operation is the whole work.
    await this.#inProject(projectPath, async () => {})
  }

  /** Newest first. */
  async list(projectPath: string): Promise<AgentConversation[]> {
    // Waits its turn, so that earlier saves are listed, and then reads without keeping later ones waiting.
    const workspacePath = await this.#inProject(projectPath, async current => current)
    const { conversations, legacyFiles } = await readConversationFolder(workspacePath)
    // Takes a turn of its own, after the one above has ended, and none at all if there are no such
    // files.
    const migrated = await this.#migrateListed(projectPath, legacyFiles)
    // Later entries win, so a migrated conversation replaces one read under the same id. Both
    // exist when an earlier migration stopped before it deleted the old file.
    const byId = new Map([...conversations, ...migrated].map(conversation => [conversation.id, conversation]))
    // Compared as text, which gives the order of time as long as all values are ISO times in UTC.
    return [...byId.values()].sort((a, b) =>
      a.createdAt === b.createdAt ? 0 : a.createdAt > b.createdAt ? -1 : 1,
    )
  }

  /** The same without their messages. */
  async summaries(projectPath: string): Promise<SavedConversation[]> {
    const workspacePath = await this.#inProject(projectPath, async current => current)
    const { legacyFiles, summaries } = await this.#summaries.list(workspacePath)
    const migrated = await this.#migrateListed(projectPath, legacyFiles)
    return [...summaries, ...migrated.map(({ messages: _, ...summary }) => summary)]
  }

  read({ id, projectPath }: ConversationRef): Promise<AgentConversation | null> {
    return this.#inProject(projectPath, async workspacePath => {
      const stored = await readConversationFile(await conversationFilePath(workspacePath, id))
      // A missing file and one that holds no such conversation both give null. A file of a newer
      // version makes the read fail instead.
      return stored.kind === 'current' ? stored.conversation : null
    })
  }

  /** Answers what is stored now: a save that arrives late changes nothing. */
  async save(request: ConversationSaveRequest): Promise<AgentConversation> {
    // Shared with #saveUnlocked, which moves the stage on as it works. If it throws, the catch
    // below reads the last stage from the same object.
    const progress: SaveProgress = { stage: 'project-lookup' }
    try {
      return await this.#inProject(
        request.projectPath,
        workspacePath => this.#saveUnlocked(workspacePath, request, progress),
        request,
      )
    } catch (error) {
      // Passes on with its own message and without a log line, because the save belongs to another
      // project.
      if (error instanceof ConversationProjectConflict) throw error
      const failure = toSaveError(error, progress)
      await this.#log(failure, request)
      throw failure
    }
  }

  /** The error for a save whose data the schema refuses. */
  async refuseSave(issues: readonly unknown[]): Promise<ConversationSaveError> {
    // Returned and not thrown, so the caller decides when to throw. The diagnosticId stands both
    // in the error and in the log line, which connects the two; without a request the line names
    // no project or conversation.
    const failure = new ConversationSaveError({
      reason: 'validation',
      stage: 'input-validation',
      diagnosticId: randomUUID(),
      validationIssues: conversationValidationIssues(issues),
    })
    await this.#log(failure)
    return failure
  }

  async remove({ id, projectPath }: ConversationRef): Promise<{ deleted: true }> {
    return this.#inProject(projectPath, async workspacePath => {
      const deleted = await this.#options.projects.runWorkspaceAssetTransaction(
        workspacePath,
        async setSource => {
          // If removing the file fails, the transaction sets the source back, so a conversation
          // that remains keeps its assets.
          await setSource(assetSourceOf(id), [])
          await removeConversationFile(workspacePath, id)
          return true
        },
      )
      // Null is the only falsy answer here and means that no registered project has the path. A
      // missing file still counts as deleted.
      if (!deleted) throw notRegistered()
      return { deleted: true }
    })
  }

  /** Deletes an archived conversation, unless another window has changed or restored it meanwhile. */
  async removeArchived({
    baseRevision,
    id,
    projectPath,
  }: ConversationRemoveRequest): Promise<{ deleted: true }> {
    return this.#inProject(projectPath, async workspacePath => {
      const filePath = await conversationFilePath(workspacePath, id)
      const deleted = await this.#options.projects.runWorkspaceAssetTransaction(
        workspacePath,
        async setSource => {
          // Reading, comparing and deleting happen under one lock, so that no other writer can
          // change the file between the check and the deletion.
          const isDeleted = await withConversationFileLock(filePath, async () => {
            const stored = await readConversationFile(filePath)
            // A conversation that is gone or was restored also ends in the conflict message below.
            if (stored.kind !== 'current' || !stored.conversation.archivedAt) return false
            // With revision 4 stored, a request that names 3 deletes nothing. A request without a
            // base fits only a conversation that has no revision either.
            const isUnchanged = baseRevision
              ? isAtRevision(stored.conversation, baseRevision)
              : stored.conversation.revision === undefined
            if (isUnchanged) await rm(filePath, { force: true })
            return isUnchanged
          })
          // Only now is it certain that the file is gone. A refused deletion must leave the claim
          // as it was.
          if (isDeleted) await setSource(assetSourceOf(id), [])
          return isDeleted
        },
      )
      // Null has to be told apart from false: the first is an unknown project, the second a
      // conversation that changed.
      if (deleted === null) throw notRegistered()
      if (!deleted) {
        throw new UserError(
          'This archived conversation changed in another window. Reload before deleting it.',
          { code: 'CONFLICT' },
        )
      }
      // A session that stays costs the agent a little space and the user nothing.
      await Promise.allSettled(
        AGENT_DRIVER_IDS.map(driverId =>
          this.#options.releaseAgentSessions({ driverId, sessionId: id, workspacePath }),
        ),
      )
      return { deleted: true }
    })
  }

  /** Every operation's way to its project. A save that can't reach it is kept until it is back. */
  #inProject<T>(
    projectPath: string,
    operation: (workspacePath: string) => Promise<T>,
    save?: ConversationSaveRequest,
  ): Promise<T> {
    return this.#projects.run(projectPath, async project => {
      // For an unregistered path the operation runs all the same. Those with an asset transaction
      // then get null from it and report the error themselves.
      if (!project) return operation(projectPath)
      // Reading only needs the folder to exist. A save must also be sure that it is still the
      // folder it was meant for, because another one may have taken its path.
      const isAway =
        (await isMissing(project.workspacePath)) ||
        (save !== undefined && !(await this.#folders.isSame(projectPath, project.workspacePath)))
      if (isAway) throw await this.#missingProject(project, save)
      await this.#folders.reached(project.workspacePath)
      try {
        // Comes before the operation, so that waiting saves land ahead of a newer one and a list
        // already shows them.
        await this.#replay(project)
        return await operation(project.workspacePath)
      } catch (error) {
        // The folder can vanish in the middle of the work. A save is then queued as if the folder
        // had been away from the start, while other operations pass on the error they met.
        if (save && (await isMissing(project.workspacePath))) throw await this.#missingProject(project, save)
        throw error
      }
    })
  }

  /**
   * Gives back the error instead of throwing it, so a caller has to throw it. The error stands
   * even when the save is safely queued, because it has not reached the project.
   */
  async #missingProject(
    { projectId }: RegisteredProject,
    save: ConversationSaveRequest | undefined,
  ): Promise<ConversationSaveError> {
    // An archiving save isn't queued; its caller only learns that the project is missing.
    if (save && !save.conversation.archivedAt) {
      try {
        await this.#recovery.add(projectId, { ...save, folder: this.#folders.markOf(save.projectPath) })
      } catch (error) {
        // If the queue can't be written either, that reason matters more: on a full disk the user
        // reads disk-full and not project-missing.
        return toSaveError(error, { stage: 'conversation-write' })
      }
    }
    return new ConversationSaveError({ reason: 'project-missing', stage: 'project-lookup' })
  }

  async #replay({ projectId, workspacePath }: RegisteredProject): Promise<void> {
    try {
      // The answer decides about each waiting save: true takes it out of the queue, false leaves
      // it for the next time.
      await this.#recovery.replay(projectId, async ({ folder, ...request }) => {
        // The mark taken when the save was queued helps to tell whether this folder is the one it
        // was meant for.
        if (!(await this.#folders.isSame(request.projectPath, workspacePath, folder))) return false
        const progress: SaveProgress = { stage: 'project-lookup' }
        // Caught for each save, so that one that fails doesn't keep those behind it waiting.
        try {
          await this.#saveUnlocked(workspacePath, request, progress)
          return true
        } catch (error) {
          const failure = toSaveError(error, progress)
          await this.#log(failure, request)
          // The refused text now stands in a recovered copy.
          return failure.data.recoverySaved === true
        }
      })
    } catch (error) {
      // The queue stays for the next time; the project's other conversations must not wait for it.
      console.warn('Waiting conversation saves could not be replayed:', error)
    }
  }

  /** The body of a save, inside the project's turn. */
  async #saveUnlocked(
    workspacePath: string,
    { baseRevision, conversation }: ConversationSaveRequest,
    progress: SaveProgress,
  ): Promise<AgentConversation> {
    // Whatever throws in here makes the transaction set the claims back, so they keep matching the
    // files.
    const saved = await this.#options.projects.runWorkspaceAssetTransaction(
      workspacePath,
      async setSource => {
        const claim = async (claiming: AgentConversation) => {
          progress.stage = 'asset-index'
          await setSource(assetSourceOf(claiming.id), assetReferencesOf(claiming))
          progress.stage = 'conversation-write'
        }
        // Claimed before the file is written, so that the stored conversation never cites an asset
        // without a claim.
        await claim(conversation)
        const result = await saveConversationFile(workspacePath, conversation, baseRevision)
        // Nothing was written, so the claim goes back to what is stored. If revision 2 cites one
        // image and a late revision 1 another, only the first stays claimed.
        if (result.decision !== 'write') await claim(result.conversation)
        if (result.decision === 'conflict' && !conversation.archivedAt) {
          // The copy's id is settled only by saving it, so here the claim follows the write.
          await claim(await saveRecoveryCopy(workspacePath, conversation))
          // Set last, once the copy is both written and claimed, because replay drops a waiting
          // save on the strength of this flag.
          progress.recoverySaved = true
        }
        return result
      },
    )
    if (!saved) throw new ConversationSaveError({ reason: 'project-unregistered', stage: 'project-lookup' })
    // Thrown only after the transaction has ended. Thrown inside, it would undo the claims,
    // including that of the recovered copy just made.
    if (saved.decision === 'conflict') throw new ConversationSaveError({ reason: 'conflict', ...progress })
    return saved.conversation
  }

  async #migrateListed(projectPath: string, legacyFiles: readonly string[]): Promise<AgentConversation[]> {
    if (legacyFiles.length === 0) return []
    try {
      return await this.#inProject(projectPath, current => this.#migrate(current, legacyFiles))
    } catch (error) {
      // An unknown project, for example, still reaches the caller. Only failures of the files
      // themselves and newer records are passed over.
      if (error instanceof UserError && !(error instanceof NewerRecordError)) throw error
      // On a full disk, in a read-only folder or beside newer ones the others are listed all the same.
      console.warn('Conversations of an older version could not be migrated:', error)
      return []
    }
  }

  async #migrate(workspacePath: string, legacyFiles: readonly string[]): Promise<AgentConversation[]> {
    // All files share one transaction, so a failure at one of them sets back the claims of the
    // others too.
    const migrated = await this.#options.projects.runWorkspaceAssetTransaction(
      workspacePath,
      async setSource => {
        const conversations: AgentConversation[] = []
        for (const file of legacyFiles) {
          const conversation = await migrateLegacyConversation(
            workspacePath,
            file,
            claiming => setSource(assetSourceOf(claiming.id), assetReferencesOf(claiming)),
            formerId => setSource(assetSourceOf(formerId), []),
          )
          if (conversation) conversations.push(conversation)
        }
        return conversations
      },
    )
    // Null means an unregistered project, which has nothing migrated to show.
    return migrated ?? []
  }

  /**
   * Writes hashes in place of path and id. Equal inputs give equal hashes, so lines about one
   * conversation can still be found together.
   */
  #log(failure: ConversationSaveError, request?: ConversationSaveRequest): Promise<void> {
    const { diagnosticId, reason, stage, validationIssues } = failure.data
    // The cause is the error that toSaveError wrapped, so a conflict or a refused validation has
    // no code.
    const code = fileErrorCode(failure.cause)
    return appendLogRecord(this.#options.logFile, {
      time: new Date().toISOString(),
      version: this.#options.appVersion,
      project: request && hashForLog(request.projectPath),
      conversation: request && hashForLog(request.conversation.id),
      revision: request?.conversation.revision,
      baseRevision: request?.baseRevision?.revision,
      reason,
      diagnosticId,
      validationIssues,
      stage,
      code: code && LOGGED_FILE_ERRORS.has(code) ? code : undefined,
    })
  }
}

/**
 * A code outside this set is left out of the line. ENOENT, ENOTDIR and EIO have no reason of their
 * own in the error, so the log is where they can be told apart.
 */
const LOGGED_FILE_ERRORS = new Set([
  'ENOSPC',
  'EDQUOT',
  'EACCES',
  'EPERM',
  'EROFS',
  'ENOENT',
  'ENOTDIR',
  'EIO',
])

/** Keeps a refused conversation as a second one. The same writer's next refusal updates it. */
async function saveRecoveryCopy(
  workspacePath: string,
  refused: AgentConversation,
): Promise<AgentConversation> {
  // The copy leaves out the archive and scope fields, so it doesn't inherit them from the refused
  // conversation.
  const { archivedAt: _archivedAt, archivedWorkspace: _place, scopeId: _scope, ...conversation } = refused
  // Hashing the pair as a JSON list keeps its two parts distinct, so the same text split
  // differently gives another id. The title and id of the refused conversation itself stay
  // untouched.
  const copy = {
    ...conversation,
    id: `recovered-${sha256(JSON.stringify([refused.id, refused.revisionWriterId]))}`,
    recoveredFrom: refused.id,
    title: `${refused.title} (Recovered copy)`,
  }
  const stored = await readConversationFile(await conversationFilePath(workspacePath, copy.id))
  const existing = stored.kind === 'current' ? stored.conversation : undefined
  // Somebody went on in the copy: it is a conversation of its own now.
  const isTaken = existing !== undefined && existing.revisionWriterId !== refused.revisionWriterId
  // Names the copy's present state as the base, so that the save counts as its successor: a copy
  // at revision 2 by b gives way to revision 3 by b. A new or taken copy has no base.
  const base =
    existing?.revision === undefined || isTaken
      ? undefined
      : { revision: existing.revision, writerId: existing.revisionWriterId }
  const saved = await saveConversationFile(
    workspacePath,
    isTaken ? { ...copy, id: `recovered-${randomUUID()}` } : copy,
    base,
  )
  // Another writer reached the copy between the read and the save. Throwing undoes the claims and
  // leaves recoverySaved unset, so the user isn't told of a copy that doesn't hold this text.
  if (saved.decision === 'conflict') throw new Error('Recovery copy changed.')
  return saved.conversation
}

/**
 * Claiming and letting go must use the same key, such as conversation:chat, or the claim would
 * outlive the conversation.
 */
function assetSourceOf(conversationId: string): string {
  return `conversation:${conversationId}`
}

/**
 * Each of the four lists may be absent from a message. An asset cited twice appears twice in the
 * result.
 */
function assetReferencesOf({ messages }: AgentConversation): string[] {
  return messages
    .flatMap(({ artifacts, inputFiles, inputImages, inputPdfs }) =>
      [artifacts, inputFiles, inputImages, inputPdfs].flatMap(list => list ?? []),
    )
    .map(({ assetRef }) => assetRef)
}

function notRegistered(): UserError {
  return new UserError('Conversation project is not registered.')
}

function sha256(text: string): string {
  return createHash('sha256').update(text).digest('hex')
}

function hashForLog(text: string): string {
  return sha256(text).slice(0, 24)
}
