/*
 * Lists the field types that are offered as menu items, either in a dropdown of its own or in a
 * submenu. Both wrappers draw the same items from FIELD_TYPE_CHOICES, which keeps the key order of
 * FIELD_TYPES, and pass the picked type to onSelect. What happens to the table is up to that
 * callback.
 */
import { CheckIcon, type LucideIcon } from 'lucide-react'
import {
  FIELD_TYPE_LABELS,
  FIELD_TYPES,
  type MultiTableFieldType,
} from '../../../shared/multi-table/index.ts'
import {
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from '../../controls/dropdown-menu.tsx'
import type { FieldTypeMenuContentProps } from '../editor-types.ts'
import { fieldTypeIcon } from './field-type-icon.ts'

/** The types that a person can give a column. Checkboxes come from agents and from files. */
export const FIELD_TYPE_CHOICES = (Object.keys(FIELD_TYPES) as MultiTableFieldType[]).filter(
  type => FIELD_TYPES[type].isOffered,
)

/**
 * Returns bare items, so it has to stand inside a menu's content. Without selectedType no type
 * matches and no check mark is drawn.
 */
export function FieldTypeMenuItems({
  onSelect,
  selectedType,
}: FieldTypeMenuContentProps & { selectedType?: MultiTableFieldType }) {
  return FIELD_TYPE_CHOICES.map(type => {
    const Icon = fieldTypeIcon(type)
    return (
      <DropdownMenuItem key={type} data-field-type={type} onSelect={() => onSelect(type)}>
        <Icon />
        {FIELD_TYPE_LABELS[type]}
        {type === selectedType && <CheckIcon aria-label="Current type" className="ml-auto" />}
      </DropdownMenuItem>
    )
  })
}

export function FieldTypeMenuContent({ onSelect }: FieldTypeMenuContentProps) {
  return (
    <DropdownMenuContent align="start">
      <FieldTypeMenuItems onSelect={onSelect} />
    </DropdownMenuContent>
  )
}

export interface InsertFieldSubmenuProps extends FieldTypeMenuContentProps {
  icon: LucideIcon
  label: string
}

/**
 * The icon is renamed with a capital because JSX would read a lower-case tag as an HTML element.
 */
export function InsertFieldSubmenu({ icon: Icon, label, onSelect }: InsertFieldSubmenuProps) {
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger>
        <Icon />
        {label}
      </DropdownMenuSubTrigger>
      <DropdownMenuSubContent>
        <FieldTypeMenuItems onSelect={onSelect} />
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  )
}
