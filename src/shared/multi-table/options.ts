/**
 * What options, select values and multi-select entries are compared by. Lower-cased without a locale: a table
 * must mean the same on every machine.
 */
export function optionKey(text: string): string {
  return text.normalize('NFKC').trim().toLowerCase()
}

/** The options of several lists, trimmed, each once; the first spelling stays. */
export function mergeUniqueOptions(...lists: (readonly string[])[]): string[] {
  const options = new Map<string, string>()
  for (const option of lists.flat()) {
    const text = option.trim()
    const key = optionKey(text)
    if (text !== '' && !options.has(key)) options.set(key, text)
  }
  return [...options.values()]
}

export interface FieldWithOptions {
  options?: string[]
}

export function fieldOptionsOf(field: FieldWithOptions): string[] {
  return (field.options ?? []).filter(option => option.trim() !== '')
}

/** The options that the user may change. */
export function editableFieldOptions(field: FieldWithOptions): string[] {
  return fieldOptionsOf(field)
}

/** No field type has options of its own that the user could not change. */
export function reservedFieldOptions(_field: FieldWithOptions): string[] {
  return []
}

export function hasFieldOption(field: FieldWithOptions, text: string): boolean {
  const key = optionKey(text)
  return fieldOptionsOf(field).some(option => optionKey(option) === key)
}

export function removeFieldOption(field: FieldWithOptions, text: string): string[] {
  const key = optionKey(text)
  return fieldOptionsOf(field).filter(option => optionKey(option) !== key)
}
