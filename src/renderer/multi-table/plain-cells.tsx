/*
 * Shows and edits cells that hold a line of text, a number or a checkbox. The text and number
 * editors share one controlled input: each change goes up through onCommit at once, while Enter
 * and Escape only ask the table to store or drop the edit. The number editor stands in between,
 * keeping the typed text for itself and passing on the number that was read from it. A checkbox
 * knows just 'true' and everything else, and its click both changes and stores.
 */
import { CheckIcon } from 'lucide-react'
import { type ComponentProps, type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import { cn } from '../controls/cn.ts'
import type { CellDisplayProps, CellEditorProps, CellKind } from './editor-types.ts'
import { readTypedAmount, withoutSlips } from './pasted-values.ts'

/** The cells that need no more than a line of text or a box. */

export const TEXT_CELL: CellKind = {
  display: LineDisplay,
  editor: TextLineEditor,
  isTypedOver: true,
  takesWords: true,
}
export const NUMBER_CELL: CellKind = {
  display: LineDisplay,
  editor: NumberEditor,
  isInline: true,
  isTypedOver: true,
}
export const CHECKBOX_CELL: CellKind = { display: CheckboxDisplay, editor: CheckboxEditor }

function LineDisplay({ value }: CellDisplayProps) {
  // A list such as ['a', 'b'] shows as "a, b". An empty one joins to '', and the no-break space
  // below then keeps the line as high as a filled one.
  const text = Array.isArray(value) ? value.join(', ') : value
  return (
    <div className="truncate px-2 py-2.5 leading-5" data-multi-table-cell-display="">
      {text === '' ? '\u00a0' : text}
    </div>
  )
}

function TextLineEditor(props: CellEditorProps) {
  return <InputCellEditor {...inputProps(props)} />
}

/** The browser's own field for numbers leaves out commas: "3,5" would be 35. */
function NumberEditor(props: CellEditorProps) {
  const { onChange, value } = props
  // What is typed is kept apart from what is stored: "3,5" has to stay in the input while '3.5'
  // goes up, and a half-typed "1e" stays although it reads as no number yet. The value only seeds
  // this text when the editor mounts.
  const [text, setText] = useState(typeof value === 'string' ? value : '')

  function type(typed: string) {
    const amount = withoutSlips(typed)
    setText(amount)
    // Spreads the pair into two arguments, the number and its problem. "12 EUR" was cut to "12 "
    // above and is stored as '12' with no problem; "1e" is stored as '' with one.
    onChange(...readTypedAmount(amount))
  }

  // The order counts: value and onCommit come after the spread to replace those of inputProps,
  // which would show the stored number and pass on the text unread.
  return <InputCellEditor {...inputProps(props)} inputMode="decimal" value={text} onCommit={type} />
}

/**
 * A value that is no string becomes '', so the input is controlled from its first render on.
 */
function inputProps({ field, onChange, onRequestCancel, onRequestCommitAndAdvance, value }: CellEditorProps) {
  return {
    'aria-label': field.name,
    onCommit: onChange,
    onRequestCancel,
    onRequestCommit: onRequestCommitAndAdvance,
    value: typeof value === 'string' ? value : '',
  }
}

export interface InputCellEditorProps extends Omit<ComponentProps<'input'>, 'onChange' | 'value'> {
  /** Gets the whole text at every change. */
  onCommit: (text: string) => void
  onRequestCancel: () => void
  onRequestCommit: () => void
  value: string
}

export function InputCellEditor({
  className,
  onCommit,
  onRequestCancel,
  onRequestCommit,
  value,
  ...input
}: InputCellEditorProps) {
  const ref = useRef<HTMLInputElement>(null)
  // Takes the keyboard once, on mount and before the browser paints. Without preventScroll the
  // focus could make the table jump.
  useLayoutEffect(() => ref.current?.focus({ preventScroll: true }), [])

  function followKey(event: KeyboardEvent) {
    // Comes before the checks below, so that no key typed here, not even an arrow, reaches the key
    // handlers of the elements around the input.
    event.stopPropagation()
    // This key belongs to the input method: it ends a composition, not the edit.
    if (event.nativeEvent.isComposing) return
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    event.preventDefault()
    if (event.key === 'Enter') onRequestCommit()
    else onRequestCancel()
  }

  return (
    <input
      {...input}
      className={cn('block h-10 w-full min-w-0 bg-transparent px-2 outline-none', className)}
      data-multi-table-cell-editor=""
      ref={ref}
      value={value}
      onChange={event => onCommit(event.target.value)}
      onKeyDown={followKey}
      onPointerDown={event => event.stopPropagation()}
    />
  )
}

function CheckboxDisplay({ value }: CellDisplayProps) {
  return (
    <div className="flex h-10 items-center px-2" data-multi-table-cell-display="">
      <CheckBox isChecked={value === 'true'} />
    </div>
  )
}

function CheckboxEditor({ field, onChange, onRequestCommit, value }: CellEditorProps) {
  const ref = useRef<HTMLButtonElement>(null)
  useLayoutEffect(() => ref.current?.focus({ preventScroll: true }), [])
  const isChecked = value === 'true'

  function toggle() {
    // Unchecking stores '' and not 'false', the same text that an empty cell has.
    onChange(isChecked ? '' : 'true')
    // The change has to come first, as this asks for it to be stored. A click is thus a whole
    // edit.
    onRequestCommit()
  }

  /** The key that opened the cell has turned it already, and the same one stores that. */
  function followKey(event: KeyboardEvent) {
    // Space is left to the button, whose own click runs toggle.
    if (event.key !== 'Enter') return
    // Enter would also click the button, and toggle would turn the box back before it is stored.
    event.preventDefault()
    event.stopPropagation()
    onRequestCommit()
  }

  return (
    <button
      aria-label={field.name}
      aria-pressed={isChecked}
      className="flex h-10 w-full items-center px-2 outline-none"
      data-multi-table-cell-editor=""
      ref={ref}
      type="button"
      onClick={toggle}
      onKeyDown={followKey}
    >
      <CheckBox isChecked={isChecked} />
    </button>
  )
}

function CheckBox({ isChecked }: { isChecked: boolean }) {
  return (
    <span
      aria-hidden="true"
      className={cn(
        'flex size-4 items-center justify-center rounded border',
        isChecked ? 'border-primary bg-primary text-primary-foreground' : 'border-muted-foreground/70',
      )}
      data-state={isChecked ? 'checked' : 'unchecked'}
    >
      <CheckIcon className={cn('size-3', !isChecked && 'invisible')} strokeWidth={3} />
    </span>
  )
}
