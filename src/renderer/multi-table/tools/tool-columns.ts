import {
  assignOptionColors,
  createPrefixedId,
  isFieldType,
  isSelectOrMultiSelect,
  MULTI_TABLE_FIELD_SCHEMA,
  type MultiTableField,
  type MultiTableFieldChange,
  type MultiTableFieldRole,
  type MultiTableFieldType,
  mergeUniqueOptions,
} from '../../../shared/multi-table/index.ts'
import { isRecord, trimmedText } from '../../../shared/unknown-values.ts'
import { type Members, textsOf } from './tool-arguments.ts'

/** Names of types that say more than how the cells are stored. */
const MEANINGS: Readonly<Record<string, { role?: MultiTableFieldRole; type: MultiTableFieldType }>> = {
  checkbox: { type: 'boolean' },
  'created-time': { role: 'created-time', type: 'date' },
  file: { type: 'files' },
  priority: { role: 'priority', type: 'select' },
  status: { role: 'status', type: 'select' },
}

function meaningOf(type: unknown): { role?: MultiTableFieldRole; type: MultiTableFieldType } | undefined {
  if (typeof type !== 'string') return undefined
  if (Object.hasOwn(MEANINGS, type)) return MEANINGS[type]
  return isFieldType(type) ? { type } : undefined
}

function roleFromToolRole(role: unknown): MultiTableFieldRole | undefined {
  return role === 'status' || role === 'priority' || role === 'created-time' ? role : undefined
}

/** What a role brings with it. */
function sourceOf(role: MultiTableFieldRole | undefined): MultiTableField['source'] {
  return role === 'created-time' ? { kind: 'system', property: 'created-time' } : { kind: 'manual' }
}

export function fieldFromToolColumn(column: unknown): MultiTableField | undefined {
  if (!isRecord(column)) return undefined
  const name = trimmedText(column.name)
  if (name === '' || name === 'id') return undefined
  const meaning = meaningOf(column.type)
  const type = meaning?.type ?? 'text'
  const role = meaning?.role ?? roleFromToolRole(column.role)
  const options = mergeUniqueOptions(textsOf(column.options))
  const field: MultiTableField = {
    id: createPrefixedId('field'),
    name,
    ...(isSelectOrMultiSelect(type) && { optionColors: assignOptionColors(options), options }),
    ...(role && { role }),
    ...(column.type === 'checkbox' && { renderer: 'checkbox' }),
    source: sourceOf(role),
    type,
  }
  return MULTI_TABLE_FIELD_SCHEMA.safeParse(field).success ? field : undefined
}

/** The change that the column asks for. Repeating a type without its role takes the role away. */
export function columnChange(
  field: MultiTableField,
  column: Members,
): MultiTableFieldChange | { error: string } {
  const options = Array.isArray(column.options) ? textsOf(column.options) : undefined
  if (options?.some(option => option.trim() === '')) {
    return { error: 'Column options must be non-blank strings.' }
  }
  const meaning = meaningOf(column.type)
  const role = meaning?.role ?? roleFromToolRole(column.role)
  return {
    name: trimmedText(column.name) || field.name,
    ...(options && { options }),
    ...((meaning || 'role' in column) && {
      renderer: column.type === 'checkbox' ? 'checkbox' : undefined,
      role,
      source: sourceOf(role),
    }),
    type: meaning?.type ?? field.type,
  }
}
