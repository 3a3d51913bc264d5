/*
 * Builds the file search index of the workspace that is open now. The caller names a root, which
 * must pass every check before indexing starts.
 */
import { stat } from 'node:fs/promises'
import path from 'node:path'
import { z } from 'zod'
import { readCurrentWorkspaceRoot } from '../current-workspace.ts'
import { buildFileSearchIndex } from '../file-search-index.ts'
import { rpcProcedureBuilder } from '../rpc.ts'
import { UserError } from '../user-error.ts'
import { assertRootNotReserved } from '../workspace-paths.ts'

export const searchProcedures = {
  readWorkspaceFileSearchIndex: rpcProcedureBuilder
    .input(z.object({ rootPath: z.string().min(1) }))
    .handler(async ({ input }) => {
      const root = path.resolve(input.rootPath)
      await assertRootNotReserved(root)
      const current = await readCurrentWorkspaceRoot()
      // Both paths are normalised, so `/work/a/..` matches an open `/work`; links are not followed
      // here. With no workspace open, every root is refused.
      if (current === undefined || path.resolve(current) !== root) {
        throw new UserError('The workspace has changed. Please reopen it and try again.')
      }
      if (!(await stat(root)).isDirectory()) throw new UserError('The selected path is not a folder.')
      return buildFileSearchIndex(root)
    }),
}
