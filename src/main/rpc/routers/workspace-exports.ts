/*
 * Exports a document or a table from the window that asks. The input's `kind` picks one of two
 * strict schemas, which refuse unknown fields, and the checked input goes to `exportResource`;
 * failures are reworded by `exportFailure`.
 */
import { z } from 'zod'
import { DocumentExportSnapshotSchema } from '../../../shared/document/export-snapshot.ts'
import { MULTI_TABLE_DOCUMENT_SCHEMA } from '../../../shared/multi-table/index.ts'
import { exportFailure } from '../../base/storage-failure.ts'
import { exportResource } from '../../exports/export-resource.ts'
import { IPC_CONTEXT, rpcProcedureBuilder } from '../../windows/ipc-context.ts'

/**
 * Compared with the length of the table's JSON text, in characters, so keys and punctuation count
 * too.
 */
const MAX_TABLE_LENGTH = 10_000_000

/**
 * Trimmed before it is measured: a title of mere blanks is refused.
 */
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
      // This step stands ahead of `.input`, so the pause comes before the check.
      return next()
    })
    .input(z.discriminatedUnion('kind', [DocumentExportSchema, TableExportSchema]))
    .handler(async ({ context, input }) => {
      try {
        return await exportResource(context.window, input)
      } catch (error) {
        throw exportFailure(error)
      }
    }),
}
