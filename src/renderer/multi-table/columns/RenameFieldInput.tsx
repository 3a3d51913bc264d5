import { type KeyboardEvent, useRef, useState } from 'react'
import type { MultiTableField } from '../../../shared/multi-table/index.ts'
import { Input } from '../../controls/input.tsx'
import type { ColumnHeaderProps } from '../editor-types.ts'
import { takeKeyboardSelecting } from '../take-keyboard.ts'

export function validateFieldName(name: string): string | undefined {
  return name.trim() === '' ? 'Name cannot be empty.' : undefined
}

export interface RenameFieldInputProps {
  field: MultiTableField
  onChange: ColumnHeaderProps['onChange']
  onDone: () => void
}

/** The first line of a column's menu. The menu sees only the keys that lead through it or close it. */
export function RenameFieldInput({ field, onChange, onDone }: RenameFieldInputProps) {
  const [text, setText] = useState(field.name)
  const [shownName, setShownName] = useState(field.name)
  const isDropped = useRef(false)
  if (shownName !== field.name) {
    setShownName(field.name)
    // An agent may have named it, but not over what is being typed.
    if (text === shownName) setText(field.name)
  }
  const error = validateFieldName(text)

  /** Whether there was a new name. */
  function commit(): boolean {
    const name = text.trim()
    if (isDropped.current || error || name === field.name) {
      setText(field.name)
      return false
    }
    onChange({ name })
    return true
  }

  function followKey(event: KeyboardEvent<HTMLInputElement>) {
    if (event.key === 'Escape') isDropped.current = true
    if (event.key === 'Escape' || event.key === 'Tab') return
    event.stopPropagation()
    if (event.nativeEvent.isComposing) return
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      event.preventDefault()
      const items = event.currentTarget
        .closest('[role="menu"]')
        ?.querySelectorAll<HTMLElement>('[role="menuitem"]:not([data-disabled])')
      items?.item(event.key === 'ArrowDown' ? 0 : items.length - 1)?.focus()
    } else if (event.key === 'Enter' && !error && commit()) {
      // Closing takes the keyboard away, which must not store the name a second time.
      isDropped.current = true
      onDone()
    }
  }

  return (
    <div className="p-1">
      <Input
        ref={takeKeyboardSelecting}
        aria-invalid={error !== undefined}
        aria-label={`Rename the ${field.name} property`}
        spellCheck={false}
        value={text}
        onBlur={commit}
        onChange={event => setText(event.target.value)}
        onKeyDown={followKey}
      />
      {error && (
        <p className="px-1 pt-1 text-destructive text-xs" role="alert">
          {error}
        </p>
      )}
    </div>
  )
}
