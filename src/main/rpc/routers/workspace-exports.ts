import { z } from 'zod'
import { DocumentExportSnapshotSchema } from '../../../shared/document/export-snapshot.ts'
import { MULTI_TABLE_DOCUMENT_SCHEMA } from '../../../shared/multi-table/index.ts'
import { fileErrorCode, isInUse, isPermissionDenied } from '../../base/file-errors.ts'
import { UserError } from '../../base/user-error.ts'
import { exportResource } from '../../exports/export-resource.ts'
import { IPC_CONTEXT, rpcProcedureBuilder } from '../../windows/ipc-context.ts'

const MAX_TABLE_LENGTH = 10_000_000

const title = z.string().trim().min(1).max(255)

const DocumentExportSchema = z.strictObject({
  format: z.enum(['docx', 'pdf']),
  kind: z.literal('document'),
  snapshot: DocumentExportSnapshotSchema.optional(),
  title,
})

const TableExportSchema = z.strictObject({
  document: MULTI_TABLE_DOCUMENT_SCHEMA.refine(
    document => JSON.stringify(document).length <= MAX_TABLE_LENGTH,
    'Table is too large to export.',
  ),
  format: z.enum(['csv', 'pdf', 'xlsx']),
  kind: z.literal('multi-table'),
  title,
})

export const exportProcedures = {
  exportWorkspaceResource: rpcProcedureBuilder
    .use(IPC_CONTEXT.mainWindowContext)
    .use(async ({ next }) => {
      // Reading the largest table from its message and checking it are both long, and others wait meanwhile.
      await new Promise(setImmediate)
      return next()
    })
    .input(z.discriminatedUnion('kind', [DocumentExportSchema, TableExportSchema]))
    .handler(async ({ context, input }) => {
      try {
        return await exportResource(context.window, input)
      } catch (error) {
        throw writeFailure(error)
      }
    }),
}

/** Why a file can't be written where the user wants to have it, which need not be in the project. */
function writeFailure(cause: unknown): unknown {
  const code = fileErrorCode(cause) ?? ''
  const reason = ['ENOSPC', 'EDQUOT'].includes(code)
    ? 'The disk is full. Free some space and try again.'
    : isInUse(cause)
      ? 'Another program is using the file. Close it there first.'
      : isPermissionDenied(cause) || code === 'EROFS'
        ? 'Corvana does not have permission to write there. Choose another folder.'
        : ['ENOENT', 'ENOTDIR'].includes(code)
          ? 'That folder is no longer available. Choose another one.'
          : undefined
  return reason === undefined ? cause : new UserError(reason, { cause })
}
