/*
 * Changes files and folders of the open project on the page's behalf. Most calls go through
 * `inWorkspace`, which first resolves the root path that the page sent and then runs the change
 * with the result, translating whatever fails. Copying does this by itself, to keep error codes
 * that pages distinguish. Moving several entries and importing can also end in an ordinary result
 * that reports a conflict; the user is then told in a message box before the page gets its answer.
 */
import { type BrowserWindow, type MessageBoxOptions, shell } from 'electron'
import { z } from 'zod'
import { errorMessage } from '../../../shared/error-message.ts'
import { WORKSPACE_FILE_TYPES } from '../../../shared/workspace-record.ts'
import { entryFailure } from '../../base/entry-failure.ts'
import { fileErrorCode } from '../../base/file-errors.ts'
import { UserError } from '../../base/user-error.ts'
import { resolveWorkspaceEntryPath } from '../../base/workspace-paths.ts'
import {
  copyWorkspaceEntry,
  importWorkspaceEntries,
  moveWorkspaceEntries,
  moveWorkspaceEntry,
} from '../../files/entry-transfers.ts'
import {
  createWorkspaceEntry,
  deleteWorkspaceEntry,
  renameWorkspaceDocument,
  renameWorkspaceEntry,
} from '../../files/workspace-entries.ts'
import { requireCurrentWorkspace } from '../../project/current-workspace.ts'
import { IPC_CONTEXT, rpcProcedureBuilder } from '../../windows/ipc-context.ts'
import { askInPause } from '../../windows/typing-pause.ts'

const text = z.string().min(1)
const kind = z.enum(['directory', 'file'])
/**
 * For the calls that show a message box and need a window to show it on.
 */
const windowProcedure = rpcProcedureBuilder.use(IPC_CONTEXT.mainWindowContext)

/** Runs a change in the folder that the page shows, and puts its failure into words. */
async function inWorkspace<T>(rootPath: string, change: (workspacePath: string) => Promise<T>): Promise<T> {
  try {
    // The outer `await` keeps a rejected change inside the `try`; without it the error would leave
    // untranslated.
    return await change(await requireCurrentWorkspace(rootPath))
  } catch (error) {
    throw entryFailure(error)
  }
}

/** Creating, renaming, moving, copying and deleting the project's files and folders. */
export const entryProcedures = {
  createWorkspaceEntry: rpcProcedureBuilder
    .input(
      z.object({
        directoryPath: text,
        fileType: z.enum(WORKSPACE_FILE_TYPES).optional(),
        kind,
        name: text,
        rootPath: text,
      }),
    )
    .handler(({ input }) => inWorkspace(input.rootPath, root => createWorkspaceEntry(root, input))),

  renameWorkspaceEntry: rpcProcedureBuilder
    .input(z.object({ entryPath: text, name: text, rootPath: text }))
    .handler(({ input }) => inWorkspace(input.rootPath, root => renameWorkspaceEntry(root, input))),

  renameWorkspaceDocument: rpcProcedureBuilder
    .input(
      z.object({
        entryPath: text,
        preserveEmptyTitle: z.boolean().optional(),
        rootPath: text,
        title: text,
      }),
    )
    .handler(({ input }) => inWorkspace(input.rootPath, root => renameWorkspaceDocument(root, input))),

  moveWorkspaceEntry: rpcProcedureBuilder
    .input(z.object({ entryPath: text, rootPath: text, targetDirectoryPath: text }))
    .handler(({ input }) => inWorkspace(input.rootPath, root => moveWorkspaceEntry(root, input))),

  moveWorkspaceEntries: windowProcedure
    .input(z.object({ entryPaths: z.array(text).min(1), rootPath: text, targetDirectoryPath: text }))
    .handler(async ({ context, input }) => {
      const moved = await inWorkspace(input.rootPath, root => moveWorkspaceEntries(root, input))
      // A move that didn't complete comes back as a result, not as an exception, so the reason is
      // sorted out here.
      if (moved.status === 'completed') return { status: moved.status }
      if (moved.reason === 'failed') await showMoveFailure(context.window, moved.error)
      else await showNameConflicts(context.window, moved.names)
      // The error and the names stay behind: the user has just seen them, and the page needs no
      // more than the reason.
      return { reason: moved.reason, status: moved.status }
    }),

  copyWorkspaceEntry: rpcProcedureBuilder
    .input(z.object({ entryPath: text, rootPath: text, targetDirectoryPath: text }))
    .handler(async ({ input }) => {
      // Not through `inWorkspace`, because `copyFailure` has to see the original error and its
      // code before `entryFailure` rewords it.
      try {
        return await copyWorkspaceEntry(await requireCurrentWorkspace(input.rootPath), input)
      } catch (error) {
        throw copyFailure(error)
      }
    }),

  importWorkspaceEntries: windowProcedure
    .input(z.object({ rootPath: text, sourcePaths: z.array(text).min(1), targetDirectoryPath: text }))
    .handler(async ({ context, input }) => {
      const { names, ...result } = await inWorkspace(input.rootPath, root =>
        importWorkspaceEntries(root, input),
      )
      // The names are used for this box alone and are left out of the answer.
      if (result.status === 'cancelled') await showNameConflicts(context.window, names)
      return result
    }),

  deleteWorkspaceEntry: rpcProcedureBuilder
    .input(
      z.object({
        entryPath: text,
        kind: kind.optional(),
        recursive: z.boolean().optional(),
        rootPath: text,
        sparesGit: z.boolean().optional(),
      }),
    )
    .handler(({ input }) =>
      inWorkspace(input.rootPath, async root => {
        const { entryPath, sparesGit } = input
        // Called for its refusal; the result is dropped. It must come before the deletion, so that
        // an entry refused here is still in place.
        if (sparesGit) await resolveWorkspaceEntryPath(root, entryPath, { sparesGit })
        // Removal goes to the system's trash. The inner `entryPath` is the one that
        // `deleteWorkspaceEntry` hands over, not the input's.
        return deleteWorkspaceEntry(root, input, entryPath => shell.trashItem(entryPath))
      }),
    ),
}

/** Pages show a failed copy beside the entry, and tell these codes apart. */
function copyFailure(error: unknown): UserError {
  // An error that already has words and a telling code passes unchanged. The general internal code
  // tells pages nothing, so such an error is sorted by its file code below.
  if (error instanceof UserError && error.code !== 'INTERNAL_SERVER_ERROR') return error
  // An error without a file code matches neither case and gets the last answer.
  const code = fileErrorCode(error) ?? ''
  // Either end of the copy may be gone, hence the wording that names both.
  if (code === 'ENOENT')
    return new UserError('The selected item or destination folder is no longer available.', {
      cause: error,
      code: 'NOT_FOUND',
    })
  // `EROFS` is a read-only file system, which to the user is the same as a missing permission.
  if (['EACCES', 'EPERM', 'EROFS'].includes(code))
    return new UserError('Corvana does not have permission to copy this item in the selected folder.', {
      cause: error,
      code: 'FORBIDDEN',
    })
  // Whatever is left, a full disk (`ENOSPC`) for example, ends here, with the original error kept
  // as cause.
  return new UserError("Couldn't copy this item. Please try again.", {
    cause: error,
    code: 'PRECONDITION_FAILED',
  })
}

const WARNING: Partial<MessageBoxOptions> = { buttons: ['OK'], noLink: true, type: 'warning' }

/**
 * Expects at least one name, because the message quotes the first. The others are merely counted:
 * three names give “2 additional name conflicts.”, two give “1 additional name conflict.”, and a
 * single one gives no detail.
 */
async function showNameConflicts(window: BrowserWindow, [first, ...others]: string[]): Promise<void> {
  const count = others.length
  await askInPause(window, {
    ...WARNING,
    ...(count > 0 && { detail: `${count} additional name conflict${count === 1 ? '' : 's'}.` }),
    message: `"${first}" already exists in the destination.`,
    title: 'Name already exists',
  })
}

async function showMoveFailure(window: BrowserWindow, failure: unknown): Promise<void> {
  // This error came back inside the move's result, so `inWorkspace` never had the chance to
  // translate it.
  const error = entryFailure(failure)
  await askInPause(window, {
    ...WARNING,
    detail: errorMessage(error, String(error)),
    message: 'The items could not be moved.',
    title: 'Move failed',
  })
}
