import { CheckIcon, PlusIcon, SearchIcon, XIcon } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useEffectEvent, useId, useLayoutEffect, useState } from 'react'
import { hasFieldOption, type MultiTableField, optionKey } from '../../../shared/multi-table/index.ts'
import { cn } from '../../controls/cn.ts'
import { takeKeyboardAtEnd } from '../take-keyboard.ts'
import { CellPopover } from './CellPopover.tsx'
import { cellTextClass } from './cell-look.ts'
import { notChosen } from './cell-problems.ts'
import { NoOptionChip, OptionChip } from './OptionChip.tsx'

export interface OptionPickerProps {
  chosen: string[]
  className: string
  field: MultiTableField
  inputLabel: string
  /** What the search starts from: the key that opened the cell. */
  initialQuery: string | undefined
  /** All of them are listed, whatever is typed. */
  options: string[]
  removeLabel: (option: string) => string
  sectionLabel: string
  onCreate: (option: string) => void
  onDelete: (option: string) => void
  /** The Enter key, with what is typed or marked. With an empty text there is nothing more to choose. */
  onEnter: (option: string, how?: { isMarked: boolean }) => void
  onPick: (option: string) => void
  /** Takes a chosen option out of the cell. */
  onRemove: (option: string) => void
  /** For Backspace in the empty input. */
  onRemoveLast?: () => void
  onRequestCancel: () => void
  onRequestCommit: () => void
  /** What is meant by the input or marked by the arrow keys: it counts as soon as the edit ends. */
  onType: (option: string, problem?: string) => void
}

/** Chooses, makes and deletes options. The keyboard stays in its one input. */
export function OptionPicker(props: OptionPickerProps) {
  const { chosen, field, onRequestCancel, onRequestCommit, onType, options } = props
  const [query, setQuery] = useState(props.initialQuery ?? '')
  const [marked, setMarked] = useState<string>()
  const listId = useId()

  /** Another letter case is the same option. */
  const listedOption = (typed: string) => options.find(option => optionKey(option) === optionKey(typed))
  const text = query.trim()
  const typedOption = listedOption(text)
  const canCreate = text !== '' && typedOption === undefined
  /** What the Enter key would take. */
  const next = marked ?? typedOption
  const idAt = (index: number) => `${listId}-${index}`
  const idOf = (option: string) => idAt(options.indexOf(option))
  const createId = `${listId}-new`

  const matches = (typed: string) =>
    typed === '' ? [] : options.filter(option => optionKey(option).startsWith(optionKey(typed)))

  /** The edit may end with half a word, which stands for the option that begins like this. Enter takes the word itself. */
  function typeOption(typed: string) {
    const [match, ...others] = matches(typed)
    const listed = listedOption(typed)
    if (listed === undefined && others.length > 0) onType('', notChosen(typed))
    else onType(listed ?? match ?? typed)
  }

  // The key that opened the cell is part of what is typed.
  const typeFirst = useEffectEvent(() => {
    if (text !== '') typeOption(text)
  })
  useLayoutEffect(() => typeFirst(), [])

  function clear() {
    setQuery('')
    setMarked(undefined)
  }

  /** What was typed only led to the button. */
  function act(action: (option: string) => void, option: string) {
    clear()
    onType('')
    action(option)
  }

  const showRow = (option: string) =>
    document.getElementById(idOf(option))?.scrollIntoView({ block: 'nearest' })

  function markNext(step: 1 | -1) {
    const [match] = matches(text)
    const end = step === 1 ? 0 : options.length - 1
    const first = match === undefined ? end : options.indexOf(match)
    const index = marked === undefined ? first : options.indexOf(marked) + step
    const reached = options[Math.min(Math.max(index, 0), options.length - 1)]
    setMarked(reached)
    if (reached === undefined) return
    onType(reached)
    showRow(reached)
  }

  function followKey(event: KeyboardEvent) {
    // The key belongs to the input method: it ends a composition, not the edit.
    if (event.nativeEvent.isComposing) return
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      event.preventDefault()
      markNext(event.key === 'ArrowDown' ? 1 : -1)
    } else if (event.key === 'Enter') {
      event.preventDefault()
      clear()
      if (marked === undefined) props.onEnter(listedOption(text) ?? text)
      else props.onEnter(marked, { isMarked: true })
    } else if (event.key === 'Backspace' && query === '' && props.onRemoveLast) {
      event.preventDefault()
      props.onRemoveLast()
    } else if (event.key === 'Escape') {
      event.preventDefault()
      onRequestCancel()
    }
  }

  return (
    <CellPopover
      anchor={
        <button
          aria-label={field.name}
          className={cn(cellTextClass, 'flex flex-wrap items-center gap-1 outline-none')}
          data-multi-table-cell-editor=""
          tabIndex={-1}
          type="button"
          onMouseDown={event => event.preventDefault()}
        >
          {chosen.length === 0 ? (
            <NoOptionChip />
          ) : (
            chosen.map(option => <OptionChip key={option} field={field} text={option} />)
          )}
        </button>
      }
      ariaLabel={props.sectionLabel}
      className={cn('flex max-h-80 flex-col overflow-hidden', props.className)}
      onLeave={onRequestCommit}
    >
      <div className="flex min-h-9 flex-wrap items-center gap-1 border-b px-2.5 py-1.5">
        <SearchIcon aria-hidden className="mr-0.5 size-4 shrink-0 text-muted-foreground" />
        {chosen.map(option => (
          <OptionChip key={option} className="max-w-36 pr-1" field={field} text={option}>
            <PickerButton label={props.removeLabel(option)} onClick={() => act(props.onRemove, option)}>
              <XIcon aria-hidden className="size-3" />
            </PickerButton>
          </OptionChip>
        ))}
        <input
          ref={takeKeyboardAtEnd}
          aria-activedescendant={next === undefined ? (canCreate ? createId : undefined) : idOf(next)}
          aria-autocomplete="list"
          aria-controls={listId}
          aria-expanded
          aria-label={props.inputLabel}
          className="h-6 min-w-24 flex-1 bg-transparent text-sm outline-none"
          data-multi-table-cell-editor=""
          placeholder={chosen.length > 0 ? 'Search or create' : 'Search or create option'}
          role="combobox"
          spellCheck={false}
          value={query}
          onChange={event => {
            const typed = event.target.value.trim()
            setQuery(event.target.value)
            setMarked(undefined)
            typeOption(typed)
            const [match] = matches(typed)
            if (match !== undefined) showRow(match)
          }}
          onKeyDown={followKey}
        />
      </div>
      <div className="min-h-0 overflow-y-auto p-1">
        <div className="px-2 py-1 font-medium text-muted-foreground text-xs">{props.sectionLabel}</div>
        {/* Beside the options there are buttons, which a list can't hold. */}
        <div
          aria-label={props.sectionLabel}
          aria-owns={[...options.map((_, index) => idAt(index)), ...(canCreate ? [createId] : [])].join(' ')}
          id={listId}
          role="listbox"
        />
        <div className="flex flex-col gap-0.5">
          {options.map((option, index) => (
            <div
              key={option}
              className={cn(
                'group/option flex min-h-8 items-center rounded-md px-1 hover:bg-accent',
                option === next && 'bg-accent',
              )}
            >
              <PickerButton
                className="flex min-h-8 min-w-0 flex-1 items-center gap-2 px-1 text-left"
                option={{
                  id: idAt(index),
                  isChosen: chosen.some(value => optionKey(value) === optionKey(option)),
                }}
                onClick={() => act(props.onPick, option)}
              >
                <OptionChip field={field} text={option} />
                <CheckIcon
                  aria-hidden
                  className="invisible ml-auto size-4 shrink-0 group-aria-selected/button:visible"
                />
              </PickerButton>
              {hasFieldOption(field, option) && (
                <PickerButton
                  className="flex size-6 items-center justify-center text-muted-foreground opacity-0 hover:text-foreground focus-visible:opacity-100 group-hover/option:opacity-100"
                  label={`Delete option ${option}`}
                  onClick={() => act(props.onDelete, option)}
                >
                  <XIcon aria-hidden className="size-3.5" />
                </PickerButton>
              )}
            </div>
          ))}
        </div>
        {canCreate && (
          <PickerButton
            className={cn(
              'flex min-h-8 w-full items-center gap-2 px-2 text-left text-muted-foreground hover:bg-accent',
              next === undefined && 'bg-accent',
            )}
            option={{ id: createId, isChosen: false }}
            onClick={() => act(props.onCreate, text)}
          >
            <PlusIcon aria-hidden className="size-4 shrink-0" />
            <span className="min-w-0 truncate">{`Create "${text}"`}</span>
          </PickerButton>
        )}
        {options.length === 0 && !canCreate && (
          <p className="py-3 text-center text-muted-foreground text-xs">No options</p>
        )}
      </div>
    </CellPopover>
  )
}

interface PickerButtonProps {
  children: ReactNode
  className?: string
  label?: string
  /** It stands in the list that the input leads through. */
  option?: { id: string; isChosen: boolean }
  onClick: () => void
}

/** Leaves the keyboard in the input, so that one can go on typing after a click. */
function PickerButton({ children, className, label, onClick, option }: PickerButtonProps) {
  return (
    <button
      aria-label={label}
      className={cn('group/button rounded-md outline-none', className)}
      tabIndex={-1}
      title={label}
      type="button"
      onClick={onClick}
      onMouseDown={event => event.preventDefault()}
      {...(option && { 'aria-selected': option.isChosen, id: option.id, role: 'option' })}
    >
      {children}
    </button>
  )
}
