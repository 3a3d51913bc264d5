/*
 * Chooses the field that gives records their covers, and from its cell the first link whose name,
 * path or URL ends like a picture file.
 */
import {
  type AttachmentItem,
  cellOf,
  isLinkFieldType,
  type MultiTableField,
  type MultiTableRow,
  type MultiTableView,
  parseLinkItems,
} from '../../../shared/multi-table/index.ts'

/**
 * Bound to the end of the text and blind to case: "photo.JPG" matches, "photo.png?size=2" doesn't.
 */
const COVER_NAME = /\.(?:avif|gif|jpe?g|png|webp)$/i

export function galleryCoverField(
  fields: readonly MultiTableField[],
  { coverFieldId }: MultiTableView,
): MultiTableField | undefined {
  return fields.find(({ id }) => id === coverFieldId) ?? fields.find(({ type }) => isLinkFieldType(type))
}

/** The first picture of a record. */
export function coverOf(row: MultiTableRow, field: MultiTableField | undefined): AttachmentItem | undefined {
  const cell = field && cellOf(row, field.id)
  if (typeof cell !== 'string') return undefined
  return parseLinkItems(cell).find(({ name, relativePath, url }) =>
    [name, relativePath, url].some(text => text && COVER_NAME.test(text)),
  )
}
