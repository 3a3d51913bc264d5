export const FIELD_TYPES = [
  'boolean',
  'date',
  'files',
  'link',
  'multi-select',
  'number',
  'person',
  'select',
  'superlink',
  'text',
] as const
export type MultiTableFieldType = (typeof FIELD_TYPES)[number]

export const FIELD_TYPE_LABELS: Readonly<Record<MultiTableFieldType, string>> = {
  boolean: 'Checkbox',
  date: 'Date',
  files: 'File',
  link: 'Link',
  'multi-select': 'Multi-select',
  number: 'Number',
  person: 'Person',
  select: 'Select',
  superlink: 'Superlink',
  text: 'Text',
}

export function isFieldType(value: unknown): value is MultiTableFieldType {
  return (FIELD_TYPES as readonly unknown[]).includes(value)
}

/** The types whose cells hold an attachment list. */
export function isLinkFieldType(type: MultiTableFieldType): boolean {
  return type === 'files' || type === 'link' || type === 'superlink'
}

export function isSelectOrMultiSelect(type: MultiTableFieldType): boolean {
  return type === 'select' || type === 'multi-select'
}
