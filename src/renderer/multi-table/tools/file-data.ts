import {
  cellOf,
  isLinkFieldType,
  type MultiTableCellValue,
  type MultiTableDocument,
  type MultiTableField,
  parseLinkItems,
  serializeLinkItems,
} from '../../../shared/multi-table/index.ts'

/** Up to the data itself, which can be as large as any file. */
const DATA_ADDRESS = /^data:[^,]*,/

/** A cell as agents read it: one picture in a cell would fill all that they can keep in mind. */
export function withoutFileData(
  field: Pick<MultiTableField, 'type'>,
  value: MultiTableCellValue,
): MultiTableCellValue {
  if (!isLinkFieldType(field.type) || typeof value !== 'string' || !value.includes('data:')) return value
  return serializeLinkItems(
    parseLinkItems(value).map(item => ({ ...item, url: DATA_ADDRESS.exec(item.url)?.[0] ?? item.url })),
  )
}

/** Items that come back without their data keep what they have in the table. */
export function withFileData(document: MultiTableDocument, field: MultiTableField, value: unknown): unknown {
  if (!isLinkFieldType(field.type) || typeof value !== 'string' || !value.includes('data:')) return value
  const items = parseLinkItems(value)
  const isEmptied = (url: string) => DATA_ADDRESS.exec(url)?.[0] === url
  if (!items.some(({ url }) => isEmptied(url))) return value
  const known = new Map(
    document.rows
      .flatMap(row => parseLinkItems(String(cellOf(row, field.id) ?? '')))
      .map(item => [item.id, item.url]),
  )
  return serializeLinkItems(
    items.map(item => (isEmptied(item.url) ? { ...item, url: known.get(item.id) ?? item.url } : item)),
  )
}
