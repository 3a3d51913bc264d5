import {
  createPrefixedId,
  getFilterOperatorsForField,
  type MultiTableDocument,
  type MultiTableFilterCondition,
  type MultiTableViewType,
  operatorTakesValue,
  VIEW_TYPES,
} from '../../../shared/multi-table/index.ts'
import { isRecord, trimmedText } from '../../../shared/unknown-values.ts'
import type { Members } from './tool-arguments.ts'

export function viewTypeOf(type: unknown): MultiTableViewType | undefined {
  return VIEW_TYPES.find(known => known === type)
}

/** The conditions that a view is to have from now on. Nothing when it keeps its own. */
export function readToolViewFilters(
  { fields }: MultiTableDocument,
  { filters }: Members,
): { error: string } | { filters?: MultiTableFilterCondition[] } {
  if (!Array.isArray(filters)) return {}
  const conditions: MultiTableFilterCondition[] = []
  for (const entry of filters as unknown[]) {
    if (!isRecord(entry)) return { error: 'Each filter must be an object.' }
    const fieldId = trimmedText(entry.fieldId)
    const field = fields.find(({ id }) => id === fieldId)
    if (!field) return { error: `Filter field was not found: ${fieldId || '(missing)'}` }
    const operator = trimmedText(entry.operator)
    const operators = getFilterOperatorsForField(field)
    if (!operators.includes(operator)) {
      return {
        error: `Operator ${operator || '(missing)'} is not valid for field ${field.name}; valid operators are ${operators.join(', ')}.`,
      }
    }
    const value = operatorTakesValue(operator) ? trimmedText(entry.value) : ''
    conditions.push({ fieldId, id: createPrefixedId('filter'), operator, value })
  }
  return { filters: conditions }
}
