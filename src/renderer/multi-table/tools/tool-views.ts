import {
  createPrefixedId,
  getFilterOperatorsForField,
  type MultiTableDocument,
  type MultiTableFilterCondition,
  type MultiTableViewType,
  operatorTakesValue,
  VIEW_TYPES,
} from '../../../shared/multi-table/index.ts'
import { isMembers, type Members, trimmedString } from './tool-arguments.ts'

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
    if (!isMembers(entry)) return { error: 'Each filter must be an object.' }
    const fieldId = trimmedString(entry.fieldId)
    const field = fields.find(({ id }) => id === fieldId)
    if (!field) return { error: `Filter field was not found: ${fieldId || '(missing)'}` }
    const operator = trimmedString(entry.operator)
    const operators = getFilterOperatorsForField(field)
    if (!operators.includes(operator)) {
      return {
        error: `Operator ${operator || '(missing)'} is not valid for field ${field.name}; valid operators are ${operators.join(', ')}.`,
      }
    }
    const value = operatorTakesValue(operator) ? trimmedString(entry.value) : ''
    conditions.push({ fieldId, id: createPrefixedId('filter'), operator, value })
  }
  return { filters: conditions }
}
