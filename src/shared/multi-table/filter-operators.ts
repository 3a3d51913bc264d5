import type { MultiTableField } from './document.ts'
import {
  FIELD_TYPE_NAMES,
  FIELD_TYPES,
  isSelectOrMultiSelect,
  type MultiTableFieldType,
} from './field-types.ts'
import { fieldOptionsOf } from './options.ts'

/** In the order offered; the first is the one that a new condition starts with. */
export const MULTI_TABLE_FILTER_OPERATORS = Object.fromEntries(
  FIELD_TYPE_NAMES.map(type => [type, FIELD_TYPES[type].operators]),
) as Readonly<Record<MultiTableFieldType, readonly string[]>>

const OPERATOR_LABELS = new Map([
  ['equals', 'is'],
  ['not-equals', 'is not'],
  ['contains', 'contains'],
  ['not-contains', 'does not contain'],
  ['starts-with', 'starts with'],
  ['ends-with', 'ends with'],
  ['greater-than', 'greater than'],
  ['greater-than-or-equal', 'greater than or equal to'],
  ['less-than', 'less than'],
  ['less-than-or-equal', 'less than or equal to'],
  ['before', 'before'],
  ['after', 'after'],
  ['on-or-before', 'on or before'],
  ['on-or-after', 'on or after'],
  ['blank', 'is blank'],
  ['not-blank', 'is not blank'],
  // Stored by older versions, never offered.
  ['empty', 'is blank'],
  ['not-empty', 'is not blank'],
  ['checked', 'is checked'],
  ['unchecked', 'is unchecked'],
])

const OPERATORS_WITHOUT_VALUE = new Set(['blank', 'not-blank', 'empty', 'not-empty', 'checked', 'unchecked'])

/** A condition whose field is gone is shown like one on text. */
export function getFilterOperatorsForField(field: MultiTableField | undefined): readonly string[] {
  return MULTI_TABLE_FILTER_OPERATORS[field?.type ?? 'text']
}

export function operatorTakesValue(operator: string): boolean {
  return !OPERATORS_WITHOUT_VALUE.has(operator)
}

export function filterOperatorLabel(operator: string): string {
  return OPERATOR_LABELS.get(operator) ?? 'contains'
}

export function filterValueInputKind(field: MultiTableField | undefined): 'number' | 'date' | 'text' {
  return (field && FIELD_TYPES[field.type].compared?.as) ?? 'text'
}

/** The values to choose from in a condition on this field. */
export function getSelectOptions(field: MultiTableField | undefined): string[] {
  return field && isSelectOrMultiSelect(field.type) ? fieldOptionsOf(field) : []
}
