import { isUtf8 } from 'node:buffer'
import { lstat, mkdir, stat } from 'node:fs/promises'
import path from 'node:path'
import { dialog } from 'electron'
import { z } from 'zod'
import { ensureMarkdownTitle } from '../../../shared/document/index.ts'
import { NAME_EXISTS_MESSAGE } from '../../../shared/entry-names.ts'
import { lastPathSegment } from '../../../shared/file-paths.ts'
import { fileExtension } from '../../../shared/file-types.ts'
import type { WorkspaceTreeEntry } from '../../../shared/workspace-tree.ts'
import { appPaths } from '../../base/app-paths.ts'
import { entryFailure } from '../../base/entry-failure.ts'
import { fileErrorCode } from '../../base/file-errors.ts'
import { buildFileSearchIndex } from '../../base/file-search-index.ts'
import { fileVersion } from '../../base/file-version.ts'
import { readFileBytes } from '../../base/read-file.ts'
import { saveFailure } from '../../base/storage-failure.ts'
import { UserError } from '../../base/user-error.ts'
import { resolveWorkspaceEntryPath, spelledOnDisk } from '../../base/workspace-paths.ts'
import { assertEditable, readPreviewText } from '../../files/preview-text.ts'
import { takeUploadedText, textForPage } from '../../files/text-offers.ts'
import { workspaceRootWatcher } from '../../files/workspace-root-watcher.ts'
import {
  readCurrentWorkspaceRoot,
  requireCurrentWorkspace,
  WORKSPACE_CHANGED,
} from '../../project/current-workspace.ts'
import { KeptTextSchema, newText } from '../../project/new-text.ts'
import { projectServices } from '../../project/project-services.ts'
import { projectStore } from '../../project/project-store.ts'
import { writeScratchFile } from '../../project/scratch-directory.ts'
import { IPC_CONTEXT, rpcProcedureBuilder } from '../../windows/ipc-context.ts'

const text = z.string().min(1)
const OUTSIDE_WORKSPACE = 'The file is outside the current workspace.'
const NOT_A_FOLDER = 'The selected path is not a folder.'

export interface DocumentOfFile {
  content: string
  title: string
  version: string
  /** What stands in the file, where that has no title. */
  untitledText?: string
  /** Where the text is, if it isn't here. */
  textUrl?: string
}

/** The files of the open project: what there is, and what stands in them. */
export const fileProcedures = {
  readWorkspaceTree: rpcProcedureBuilder
    .input(z.object({ rootPath: text }))
    .handler(async ({ input }): Promise<WorkspaceTreeEntry & { children: WorkspaceTreeEntry[] }> => {
      const root = await requireCurrentWorkspace(input.rootPath)
      await assertFolder(root)
      const children = await workspaceRootWatcher.list(root)
      return { children, kind: 'directory', name: lastPathSegment(root), path: root }
    }),

  readWorkspaceDirectory: rpcProcedureBuilder
    .input(z.object({ directoryPath: text, rootPath: text }))
    .handler(async ({ input }) => {
      const root = await requireCurrentWorkspace(input.rootPath)
      const { resolvedPath } = await resolveWorkspaceEntryPath(root, input.directoryPath, {
        allowWorkspaceRoot: true,
        boundaryErrorMessage: 'The selected folder is outside the current workspace.',
      }).catch(rethrowForUser)
      await assertFolder(resolvedPath)
      return { children: await workspaceRootWatcher.list(resolvedPath), directoryPath: resolvedPath }
    }),

  readWorkspaceFileSearchIndex: rpcProcedureBuilder
    .input(z.object({ rootPath: text }))
    .handler(async ({ input }) => {
      const root = await requireCurrentWorkspace(input.rootPath)
      await assertFolder(root)
      return buildFileSearchIndex(root)
    }),

  /** Where a draft can be saved: the project's folder and those directly in it. */
  readWorkspaceFolders: rpcProcedureBuilder
    .input(z.object({ projectId: text }))
    .handler(async ({ input }) => {
      const current = await readCurrentWorkspaceRoot()
      if (current === undefined) throw new UserError('No current workspace is selected.')
      const root = path.resolve(current)
      if (!(await projectStore().isProjectAtWorkspace(input.projectId, root)))
        throw new UserError(WORKSPACE_CHANGED)
      if (!(await lstat(root).catch(rethrowForUser)).isDirectory()) throw new UserError(NOT_A_FOLDER)
      const folders = (await workspaceRootWatcher.list(root)).filter(entry => entry.kind === 'directory')
      return {
        directories: [
          { directoryPath: root, relativePath: '' },
          ...folders.map(folder => ({ directoryPath: folder.path, relativePath: folder.name })),
        ],
        projectName: lastPathSegment(root),
      }
    }),

  chooseWorkspaceFolderForCreation: rpcProcedureBuilder
    .use(IPC_CONTEXT.mainWindowContext)
    .handler(async ({ context }): Promise<string | null> => {
      const { canceled, filePath } = await dialog.showSaveDialog(context.window, {
        defaultPath: appPaths().home,
        properties: ['createDirectory'],
      })
      if (canceled || !filePath) return null
      await mkdir(filePath).catch(error => {
        throw fileErrorCode(error) === 'EEXIST'
          ? new UserError(NAME_EXISTS_MESSAGE, { cause: error, code: 'CONFLICT' })
          : entryFailure(error)
      })
      return filePath
    }),

  readWorkspaceFile: rpcProcedureBuilder.input(z.object({ filePath: text })).handler(async ({ input }) => ({
    content: await readPreviewText(await currentFile(input.filePath)).catch(rethrowForUser),
  })),

  /** A long text can be fetched from an address instead: as a part of the answer it would hold up every other call. */
  readWorkspaceDocument: rpcProcedureBuilder
    .input(
      z.object({
        filePath: text,
        /** An editor is about to show it. */
        isOpening: z.boolean().optional(),
        /** A file that still has this version isn't sent again. */
        knownVersion: text.optional(),
        mayBeFetched: z.boolean().optional(),
      }),
    )
    .handler(async ({ input }): Promise<DocumentOfFile> => {
      const file = await currentFile(input.filePath)
      if (fileExtension(input.filePath) !== 'md')
        throw new UserError('Only Markdown documents can be opened as documents.')
      const title = path.parse(input.filePath).name
      if (input.isOpening) assertEditable((await stat(file)).size)
      // Asked for first: of a file that changes while it is read, the old version holds and the next save looks again.
      const version = await fileVersion(file)
      if (version === input.knownVersion) return { content: '', title, version }
      const content = await readFileBytes(file, { isChecked: true }).catch(rethrowForUser)
      // In another encoding the text would not survive being read and written.
      if (!isUtf8(content)) throw new UserError('This document is not stored as UTF-8 text.')
      const { textUrl } = input.mayBeFetched ? textForPage(content) : {}
      if (textUrl !== undefined) return { content: '', textUrl, title, version }
      const text = content.toString('utf8')
      const titled = ensureMarkdownTitle(text, title)
      // Whoever writes the document back must know what stands in the file.
      return { content: titled, title, version, ...(titled !== text && { untitledText: text }) }
    }),

  /** Asked of links and of files that may be gone, so it answers instead of failing: with the path, if there is one. */
  isWorkspaceFilePathContained: rpcProcedureBuilder
    .input(z.object({ filePath: text }))
    .handler(async ({ input }): Promise<{ contained: boolean; missing: boolean; path?: string }> => {
      const root = await readCurrentWorkspaceRoot()
      if (root === undefined) return { contained: false, missing: false }
      try {
        const entry = await resolveWorkspaceEntryPath(root, input.filePath)
        const contained = (await stat(entry.canonicalPath)).isFile()
        return { contained, missing: false, ...(contained && { path: spelledOnDisk(root, entry) }) }
      } catch (error) {
        const isMissing = ['ENOENT', 'ENOTDIR'].includes(fileErrorCode(error) ?? '')
        // Of a project that is away itself, on a drive perhaps, nobody knows what is in it.
        const hasProject = await stat(root).then(
          () => true,
          () => false,
        )
        return { contained: false, missing: isMissing && hasProject }
      }
    }),

  writeWorkspaceFile: rpcProcedureBuilder
    .input(
      z.object({
        content: z.string().optional(),
        contentUrl: text.optional(),
        /** Somebody else may have written since this one was read: then nothing is replaced. */
        expectedVersion: text.optional(),
        filePath: text,
        /** The content is a piece of the whole, around which nothing has changed. */
        kept: KeptTextSchema.optional(),
        projectId: text.optional(),
        refuseExisting: z.boolean().optional(),
        /** It was read there: where it is gone, only the user knows whether it should be. */
        refuseMissing: z.boolean().optional(),
        sparesGit: z.boolean().optional(),
      }),
    )
    .handler(async ({ input }): Promise<{ version?: string }> => {
      const { contentUrl = '', filePath, sparesGit } = input
      const content = input.content ?? takeUploadedText(contentUrl)
      const store = projectStore()
      const root = input.projectId
        ? await store.getProjectWorkspacePath(input.projectId).catch(error => {
            throw saveFailure(error)
          })
        : await readCurrentWorkspaceRoot()
      const outside = input.projectId ? "The file's project is no longer available." : OUTSIDE_WORKSPACE
      if (!root) throw new UserError(outside)
      try {
        const options = { allowMissing: true, boundaryErrorMessage: outside, sparesGit }
        await resolveWorkspaceEntryPath(root, filePath, options)
        if (!input.refuseExisting)
          return {
            version: await store.saveWorkspaceFile(root, filePath, newText(content, input.kept), input),
          }
        await store.createWorkspaceFile(root, filePath, content.toString())
        return {}
      } catch (error) {
        if (error instanceof UserError && fileErrorCode(error.cause) === 'EEXIST')
          throw new UserError(
            `A file named "${path.basename(filePath)}" already exists. Pass overwrite to replace it, or choose another name.`,
            { cause: error, code: 'CONFLICT' },
          )
        projectServices.analytics.trackWorkspaceSaveFailed(error)
        throw saveFailure(error)
      }
    }),

  writeAgentScratchFile: rpcProcedureBuilder
    .input(z.object({ content: z.string(), overwrite: z.boolean(), relativePath: text, workspacePath: text }))
    .handler(({ input }) => writeScratchFile(input)),
}

function rethrowForUser(error: unknown): never {
  throw entryFailure(error)
}

async function assertFolder(folder: string): Promise<void> {
  if (!(await stat(folder).catch(rethrowForUser)).isDirectory()) throw new UserError(NOT_A_FOLDER)
}

/** The real path of a file that a page asks for. */
async function currentFile(filePath: string): Promise<string> {
  const root = await readCurrentWorkspaceRoot()
  if (root === undefined) throw new UserError(OUTSIDE_WORKSPACE)
  const options = { boundaryErrorMessage: OUTSIDE_WORKSPACE }
  return (await resolveWorkspaceEntryPath(root, filePath, options).catch(rethrowForUser)).canonicalPath
}
