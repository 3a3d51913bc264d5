import { z } from 'zod'

/** A document as the page sends it to become a Word file: its blocks as the editor has them, and how it looks. */

const MAX_BLOCKS = 20_000
const MAX_LENGTH = 20_000_000

const size = z.number().positive()

const DocumentExportImageSchema = z.strictObject({
  /** A preview address of the application, or one of the web, which the page itself may not read. */
  fileUrl: z
    .string()
    .max(2000)
    .regex(/^(?:corvana-file|https?):/i),
  height: size,
  width: size,
})

export const DocumentExportSnapshotSchema = z
  .strictObject({
    blocks: z.array(z.record(z.string(), z.unknown())).max(MAX_BLOCKS, 'Document is too large to export.'),
    font: z.enum(['default', 'mono', 'serif']),
    /** By the id of their block. */
    images: z.record(z.string(), DocumentExportImageSchema),
  })
  .refine(snapshot => JSON.stringify(snapshot).length <= MAX_LENGTH, 'Document is too large to export.')

export type DocumentExportSnapshot = z.infer<typeof DocumentExportSnapshotSchema>
export type DocumentExportImage = z.infer<typeof DocumentExportImageSchema>
