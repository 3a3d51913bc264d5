/*
 * Shows and edits cells whose values are picked from a list of options, one or several. Both
 * editors drive the same OptionPicker and store nothing themselves: values go up through onChange,
 * the column's options through onOptionsChange, and the end of the edit through the commit
 * requests. useTypedOption stands between picker and value, so that half-typed text already counts
 * as the value while the picker still shows the former choice.
 */
import { useState } from 'react'
import {
  editableFieldOptions,
  fieldOptionsOf,
  mergeUniqueOptions,
  normalizeStringList,
  optionKey,
  removeFieldOption,
} from '../../../shared/multi-table/index.ts'
import { cn } from '../../controls/cn.ts'
import type { CellDisplayProps, CellEditorProps, CellKind, EditableCellValue } from '../editor-types.ts'
import { cellTextClass } from './cell-look.ts'
import { NoOptionChip, OptionChip } from './OptionChip.tsx'
import { OptionPicker } from './OptionPicker.tsx'

export const SELECT_CELL: CellKind = {
  display: OptionCellDisplay,
  editor: SelectCellEditor,
  takesWords: true,
}
export const MULTI_SELECT_CELL: CellKind = {
  display: OptionCellDisplay,
  editor: MultiSelectCellEditor,
  takesWords: true,
}

/**
 * Options are compared by key, so two spellings with the same key are one option.
 */
const isSame = (a: string, b: string) => optionKey(a) === optionKey(b)

function OptionCellDisplay({ field, value }: CellDisplayProps) {
  // An empty string is no option; any other single value becomes a list of one, whether or not the
  // column knows it.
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

/**
 * What is typed is part of the value with every key, because the edit may end without asking. Meanwhile the picker goes on
 * showing what the cell held before.
 */
function useTypedOption<Value extends EditableCellValue>(
  value: Value,
  onChange: CellEditorProps['onChange'],
) {
  // Wrapped in an object, so that a former value that is empty differs from having none.
  const [former, setFormer] = useState<{ value: Value }>()
  const shown = former ? former.value : value
  return {
    shown,
    type(text: string, problem: string | undefined, valueWith: (option: string) => Value) {
      // The first key keeps the value of before, and later keys keep the same one, because shown
      // already is it. With Open in the cell, typing La makes the value La and still shows Open;
      // deleting the text brings Open back.
      setFormer(text === '' ? undefined : { value: shown })
      onChange(text === '' ? shown : valueWith(text), problem)
    },
    change(next: Value) {
      // A real choice ends the typing, and the picker follows the value again.
      setFormer(undefined)
      onChange(next)
    },
  }
}

function SelectCellEditor(props: CellEditorProps) {
  const { field, onOptionsChange, onRequestCancel, onRequestCommit, typeAhead } = props
  const { change, shown, type } = useTypedOption(
    typeof props.value === 'string' ? props.value : '',
    props.onChange,
  )
  const chosen = shown === '' ? [] : [shown]
  const options = fieldOptionsOf(field)

  function choose(option: string) {
    change(option)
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
      options={shown === '' || options.includes(shown) ? options : [shown, ...options]}
      removeLabel={() => 'Clear selected option'}
      sectionLabel="Select an option"
      onCreate={option => {
        // The options go first, because choose ends the edit. The chosen value is merged in as
        // well, so one that was no option becomes one.
        onOptionsChange(mergeUniqueOptions(editableFieldOptions(field), chosen, [option]))
        choose(option)
      }}
      onDelete={option => {
        onOptionsChange(removeFieldOption(field, option))
        // Otherwise the cell would keep an option that its column no longer has.
        if (isSame(option, shown)) change('')
      }}
      onEnter={option => {
        // Enter on nothing leaves the value as it is and only moves on.
        if (option !== '') change(option)
        props.onRequestCommitAndAdvance()
      }}
      onPick={choose}
      onRemove={() => choose('')}
      onRequestCancel={onRequestCancel}
      onRequestCommit={onRequestCommit}
      onType={(text, problem) => type(text, problem, option => option)}
    />
  )
}

function MultiSelectCellEditor(props: CellEditorProps) {
  const { field, onOptionsChange, onRequestCancel, onRequestCommit, typeAhead, value } = props
  const { change, shown: chosen, type } = useTypedOption(normalizeStringList(value), props.onChange)
  const without = (option: string) => chosen.filter(other => !isSame(other, option))
  // A typed text that is already chosen leaves the list as it is, instead of putting it in twice.
  const withOption = (option: string) =>
    without(option).length < chosen.length ? chosen : [...chosen, option]

  function toggle(option: string) {
    // A shorter list means that the option was chosen: with a and b chosen, toggling b leaves a,
    // and toggling c gives a, b, c.
    const others = without(option)
    change(others.length < chosen.length ? others : [...chosen, option])
  }

  function add(option: string) {
    onOptionsChange(mergeUniqueOptions(editableFieldOptions(field), chosen, [option]))
    change(withOption(option))
  }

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
      onCreate={add}
      onDelete={option => {
        onOptionsChange(removeFieldOption(field, option))
        change(without(option))
      }}
      onEnter={(option, how) => {
        // Enter on nothing ends the edit. A marked option is switched on or off, while any other
        // text is only ever added, so typing a chosen one again doesn't remove it.
        if (option === '') props.onRequestCommitAndAdvance()
        else if (how?.isMarked) toggle(option)
        else add(option)
      }}
      onPick={toggle}
      onRemove={option => change(without(option))}
      onRemoveLast={() => change(chosen.slice(0, -1))}
      onRequestCancel={onRequestCancel}
      onRequestCommit={onRequestCommit}
      onType={(text, problem) => type(text, problem, withOption)}
    />
  )
}
