import {
  editableFieldOptions,
  fieldOptionsOf,
  mergeUniqueOptions,
  normalizeStringList,
  optionKey,
  removeFieldOption,
  uniqueStringsOf,
} from '../../../shared/multi-table/index.ts'
import { cn } from '../../controls/cn.ts'
import type { CellDisplayProps, CellEditorProps, CellKind } from '../editor-types.ts'
import { cellTextClass } from './cell-look.ts'
import { NoOptionChip, OptionChip } from './OptionChip.tsx'
import { OptionPicker } from './OptionPicker.tsx'

export const SELECT_CELL: CellKind = { display: OptionCellDisplay, editor: SelectCellEditor }
export const MULTI_SELECT_CELL: CellKind = { display: OptionCellDisplay, editor: MultiSelectCellEditor }

const isSame = (a: string, b: string) => optionKey(a) === optionKey(b)

function OptionCellDisplay({ field, value }: CellDisplayProps) {
  const options = Array.isArray(value) ? normalizeStringList(value) : value === '' ? [] : [value]
  return (
    <div className={cn(cellTextClass, 'flex flex-wrap items-center gap-1')} data-multi-table-cell-display="">
      {options.length === 0 ? (
        <NoOptionChip />
      ) : (
        options.map(option => <OptionChip key={option} field={field} text={option} />)
      )}
    </div>
  )
}

function SelectCellEditor(props: CellEditorProps) {
  const { field, onChange, onOptionsChange, onRequestCancel, onRequestCommit, typeAhead } = props
  const value = typeof props.value === 'string' ? props.value : ''
  const chosen = value === '' ? [] : [value]
  const options = fieldOptionsOf(field)

  function choose(option: string) {
    onChange(option)
    onRequestCommit()
  }

  return (
    <OptionPicker
      chosen={chosen}
      className="w-72"
      field={field}
      initialQuery={typeAhead}
      inputLabel="Create select option"
      // An agent may have left a value that is no option.
      options={value === '' || options.includes(value) ? options : [value, ...options]}
      removeLabel={() => 'Clear selected option'}
      sectionLabel="Select an option"
      onCreate={option => {
        onOptionsChange(mergeUniqueOptions(editableFieldOptions(field), chosen, [option]))
        choose(option)
      }}
      onDelete={option => {
        onOptionsChange(removeFieldOption(field, option))
        if (isSame(option, value)) onChange('')
      }}
      onPick={choose}
      onRemove={() => choose('')}
      onRequestCancel={onRequestCancel}
      onRequestCommit={onRequestCommit}
    />
  )
}

function MultiSelectCellEditor(props: CellEditorProps) {
  const { field, onChange, onOptionsChange, onRequestCancel, onRequestCommit, typeAhead, value } = props
  const chosen = normalizeStringList(value)
  const without = (option: string) => chosen.filter(other => !isSame(other, option))

  return (
    <OptionPicker
      chosen={chosen}
      className="w-80"
      field={field}
      initialQuery={typeAhead}
      inputLabel="Create multi-select option"
      options={mergeUniqueOptions(chosen, fieldOptionsOf(field))}
      removeLabel={option => `Remove ${option}`}
      sectionLabel="Select options"
      onCreate={option => {
        onOptionsChange(mergeUniqueOptions(editableFieldOptions(field), chosen, [option]))
        onChange(uniqueStringsOf([...chosen, option]))
      }}
      onDelete={option => {
        onOptionsChange(removeFieldOption(field, option))
        onChange(without(option))
      }}
      onPick={option => {
        const others = without(option)
        onChange(others.length < chosen.length ? others : uniqueStringsOf([...chosen, option]))
      }}
      onRemove={option => onChange(without(option))}
      onRemoveLast={() => onChange(chosen.slice(0, -1))}
      onRequestCancel={onRequestCancel}
      onRequestCommit={onRequestCommit}
    />
  )
}
