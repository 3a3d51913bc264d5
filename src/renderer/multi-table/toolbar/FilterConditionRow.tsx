/*
 * Edits one filter condition: its field, its comparison and the value compared with. The row keeps
 * nothing itself; what is chosen goes out through onUpdate as a partial change and comes back in
 * the filter prop. Picking another field empties the value, and a comparison that the field
 * doesn't offer is replaced after the render.
 */
import { XIcon } from 'lucide-react'
import { useEffect } from 'react'
import {
  filterOperatorLabel,
  getFilterOperatorsForField,
  type MultiTableField,
  type MultiTableFilterCondition,
  operatorTakesValue,
} from '../../../shared/multi-table/index.ts'
import { Button } from '../../controls/button.tsx'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../controls/select.tsx'
import { FilterValueInput } from './FilterValueInput.tsx'

export interface FilterConditionRowProps {
  fields: MultiTableField[]
  filter: MultiTableFilterCondition
  /** It was just added: the keyboard goes to its value. */
  isNew: boolean
  onRemove: () => void
  /**
   * Takes just the parts that change. The id is left out of the type, because the condition is
   * found by it.
   */
  onUpdate: (change: Partial<Omit<MultiTableFilterCondition, 'id'>>) => void
}

export function FilterConditionRow({ fields, filter, isNew, onRemove, onUpdate }: FilterConditionRowProps) {
  // Undefined when the column is gone; the lookup of operators and the value input both accept
  // that.
  const field = fields.find(({ id }) => id === filter.fieldId)
  const operators = getFilterOperatorsForField(field)

  // The column may have got another type since.
  const allowed = operators.includes(filter.operator) ? undefined : operators[0]
  // If the field offers A and B while the filter holds C, allowed is A, and the condition becomes
  // A with an empty value. The next render finds A in the list, so allowed is undefined and the
  // effect rests. That guard matters, as the panel passes a new onUpdate on each render. An empty
  // list of operators changes nothing.
  useEffect(() => {
    if (allowed !== undefined) onUpdate({ operator: allowed, value: '' })
  }, [allowed, onUpdate])

  return (
    <div className="grid grid-cols-[minmax(0,1fr)_8rem_minmax(0,1fr)_1.75rem] items-center gap-1.5">
      <Select value={filter.fieldId} onValueChange={fieldId => onUpdate({ fieldId, value: '' })}>
        <SelectTrigger aria-label="Filter field" className="w-full">
          <SelectValue placeholder="Select field" />
        </SelectTrigger>
        <SelectContent>
          {fields.map(({ id, name }) => (
            <SelectItem key={id} value={id}>
              {name}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
      <Select value={filter.operator} onValueChange={operator => onUpdate({ operator })}>
        <SelectTrigger aria-label="Filter comparison" className="w-full">
          <SelectValue />
        </SelectTrigger>
        <SelectContent>
          {operators.map(operator => (
            <SelectItem key={operator} value={operator}>
              {filterOperatorLabel(operator)}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
      {operatorTakesValue(filter.operator) ? (
        <FilterValueInput
          ariaLabel="Filter value"
          field={field}
          takesKeyboard={isNew}
          value={filter.value}
          onChange={value => onUpdate({ value })}
        />
      ) : (
        <span />
      )}
      <Button aria-label="Remove filter" size="icon" title="Remove filter" variant="ghost" onClick={onRemove}>
        <XIcon />
      </Button>
    </div>
  )
}
