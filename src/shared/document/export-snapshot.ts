import { z } from 'zod'

/** A document as the page sends it to become a Word file: its blocks as the editor has them, and how it looks. */

const MAX_BLOCKS = 20_000
const MAX_LENGTH = 20_000_000

/** Why a document can't become a Word file, if that is so. The blocks are given as JSON text, which may be as bytes. */
export const exportHindrance = (count: number, text: { length: number }): string | undefined =>
  count > MAX_BLOCKS || text.length > MAX_LENGTH ? 'Document is too large to export.' : undefined

/** Pictures within a line have no id: those that are the same are one. */
export const pictureKey = ({ height, url, width }: { height?: unknown; url?: unknown; width?: unknown }) =>
  `${width}×${height} ${url}`

const size = z.number().positive()

const DocumentExportImageSchema = z.strictObject({
  /** A preview address of the application, one of the web, which the page itself may not read, or the picture itself. */
  fileUrl: z.string().regex(/^(?:corvana-file|data|https?):/i),
  height: size,
  width: size,
})

export const DocumentExportSnapshotSchema = z.strictObject({
  /** As JSON text: thousands of objects would be on their way for longer than the file takes to be made. */
  blocks: z.string().optional(),
  /** Where a long one was sent to. */
  blocksUrl: z.string().optional(),
  font: z.enum(['default', 'mono', 'serif']),
  /** By the id of their block, or by `pictureKey`. */
  images: z.record(z.string(), DocumentExportImageSchema),
})

export type DocumentExportSnapshot = z.infer<typeof DocumentExportSnapshotSchema>
export type DocumentExportImage = z.infer<typeof DocumentExportImageSchema>
