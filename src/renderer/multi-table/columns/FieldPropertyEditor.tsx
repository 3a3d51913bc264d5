/*
 * Draws a popover that edits one field as a draft: its name, its type and, for dates, how they are
 * shown. Typing and picking change local state only. Confirming compares that draft with the field
 * as it was when the popover mounted, hands onChange just the settings that differ, and closes.
 * The body swaps between the form and a list of types, and the draft is held above both, so it
 * survives the swap. Cancelling calls onClose alone, which leaves the table as it is.
 */
import { ArrowLeftIcon, CheckIcon, ChevronRightIcon } from 'lucide-react'
import { useId, useState } from 'react'
import {
  FIELD_TYPE_LABELS,
  type MultiTableField,
  type MultiTableFieldChange,
} from '../../../shared/multi-table/index.ts'
import { Button } from '../../controls/button.tsx'
import { Input } from '../../controls/input.tsx'
import { PopoverContent } from '../../controls/popover.tsx'
import { DEFAULT_DATE_FORMAT, DEFAULT_TIME_FORMAT } from '../cells/date-formats.ts'
import { dateModeOf } from '../cells/date-values.ts'
import { takeKeyboardSelecting } from '../take-keyboard.ts'
import { DateFieldSettings, type DateSettings } from './DateFieldSettings.tsx'
import { FIELD_TYPE_CHOICES } from './FieldTypeMenu.tsx'
import { fieldTypeIcon } from './field-type-icon.ts'
import { validateFieldName } from './RenameFieldInput.tsx'

/** The double-click or the key that opened it would close it again. */
const PROPERTY_EDITOR_OPEN_GRACE_MS = 250

export interface FieldPropertyEditorProps {
  field: MultiTableField
  /**
   * In milliseconds on the clock of Date.now(), since the grace period is measured by subtracting
   * it from that.
   */
  openedAt: number
  /**
   * Gets only the settings that differ from the opened field, and isn't called when none do.
   */
  onChange: (change: MultiTableFieldChange) => void
  onClose: () => void
}

export function FieldPropertyEditor({ field, onChange, onClose, openedAt }: FieldPropertyEditorProps) {
  /** What others have changed since stays, if the user has changed something else. */
  const [opened] = useState(field)
  // The field only seeds the draft. A later change of the prop reaches the label and the system
  // note, but not what is being edited here.
  const [name, setName] = useState(field.name)
  const [type, setType] = useState(field.type)
  // Unset formats are filled in with the defaults, so that the settings below have a value to
  // show. They are seeded whatever the type is, ready for a field that is turned into a date.
  const [dates, setDates] = useState<DateSettings>({
    dateMode: dateModeOf(field),
    dateFormat: field.dateFormat ?? DEFAULT_DATE_FORMAT,
    timeFormat: field.timeFormat ?? DEFAULT_TIME_FORMAT,
  })
  const [isChoosingType, setIsChoosingType] = useState(false)
  const nameId = useId()
  // Worked out again on each render. It marks the input, shows the message, disables the Confirm
  // button and stops confirm().
  const error = validateFieldName(name)
  // A system field can still be renamed. Only the way to the list of types is shut, so its draft
  // type stays what it was.
  const isSystem = field.source.kind === 'system'
  // The role's icon holds only while the type is untouched. A select field with the status role
  // shows the status icon, and the plain number icon once number is picked.
  const TypeIcon = fieldTypeIcon(type, type === field.type ? field.role : undefined)

  function confirm() {
    // Enter in the name input comes here without the Confirm button, so its disabled state alone
    // wouldn't keep an empty name out.
    if (error) return
    const change: MultiTableFieldChange = {}
    // Spaces at the ends are no change: " Price " against an opened "Price" leaves the name out.
    if (name.trim() !== opened.name) change.name = name.trim()
    if (type !== opened.type) change.type = type
    // Date settings in the draft are left out when another type is chosen, even if they were
    // edited before the switch.
    if (type === 'date') {
      for (const [setting, value] of Object.entries(dates)) {
        // The comparison is with the field itself, not with the seeded draft. A format that was
        // unset is undefined there and differs from its default, so confirming writes the default
        // out.
        if (opened[setting as keyof DateSettings] !== value) Object.assign(change, { [setting]: value })
      }
    }
    if (Object.keys(change).length > 0) onChange(change)
    onClose()
  }

  return (
    <PopoverContent
      align="start"
      aria-label={`Edit the ${field.name} property`}
      className="w-72"
      side="bottom"
      onInteractOutside={event => {
        // Preventing the default keeps the popover open: a press after 100 ms is ignored, one
        // after 250 ms or more closes it.
        if (Date.now() - openedAt < PROPERTY_EDITOR_OPEN_GRACE_MS) event.preventDefault()
      }}
      onKeyDown={event => event.stopPropagation()}
    >
      {isChoosingType ? (
        <div className="flex flex-col gap-0.5">
          <Button
            // The button that had the keyboard has just gone.
            autoFocus
            className="mb-1 justify-start px-2"
            variant="ghost"
            onClick={() => setIsChoosingType(false)}
          >
            <ArrowLeftIcon />
            Field type
          </Button>
          {FIELD_TYPE_CHOICES.map(choice => {
            const Icon = fieldTypeIcon(choice)
            return (
              <Button
                key={choice}
                aria-pressed={choice === type}
                className="justify-start px-2 font-normal"
                variant="ghost"
                onClick={() => {
                  // Picking changes the draft and returns to the form; nothing is stored until
                  // Confirm. The date settings are kept, so going from date to text and back finds
                  // them as they were.
                  setType(choice)
                  setIsChoosingType(false)
                }}
              >
                <Icon className="text-muted-foreground" />
                {FIELD_TYPE_LABELS[choice]}
                {choice === type && <CheckIcon className="ml-auto" />}
              </Button>
            )
          })}
        </div>
      ) : (
        <div className="flex flex-col gap-3">
          <div className="flex flex-col gap-1">
            <label className="text-muted-foreground text-xs" htmlFor={nameId}>
              Name
            </label>
            <Input
              ref={takeKeyboardSelecting}
              aria-invalid={error !== undefined}
              aria-label="Property name"
              id={nameId}
              spellCheck={false}
              value={name}
              onChange={event => setName(event.target.value)}
              onFocus={event => event.target.select()}
              onKeyDown={event => {
                // While an input method is composing, Enter accepts its suggestion and must not
                // confirm a half-written name.
                if (event.key === 'Enter' && !event.nativeEvent.isComposing) confirm()
              }}
            />
            {error && (
              <p className="text-destructive text-xs" role="alert">
                {error}
              </p>
            )}
          </div>
          <div className="flex flex-col gap-1">
            <span className="text-muted-foreground text-xs">Field type</span>
            <Button
              aria-label="Change field type"
              className="justify-start px-2 font-normal"
              disabled={isSystem}
              variant="outline"
              onClick={() => setIsChoosingType(true)}
            >
              <TypeIcon className="text-muted-foreground" />
              {FIELD_TYPE_LABELS[type]}
              <ChevronRightIcon className="ml-auto text-muted-foreground" />
            </Button>
            {isSystem && (
              <p className="text-muted-foreground text-xs">
                {`${field.name} is filled in automatically and keeps its type.`}
              </p>
            )}
          </div>
          {type === 'date' && <DateFieldSettings settings={dates} onChange={setDates} />}
          <div className="flex justify-end gap-2">
            <Button variant="ghost" onClick={onClose}>
              Cancel
            </Button>
            <Button disabled={error !== undefined} onClick={confirm}>
              Confirm
            </Button>
          </div>
        </div>
      )}
    </PopoverContent>
  )
}
