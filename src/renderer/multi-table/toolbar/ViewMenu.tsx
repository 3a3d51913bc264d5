import { SlidersHorizontalIcon } from 'lucide-react'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../controls/dropdown-menu.tsx'
import type { MultiTableToolbarProps } from '../editor-types.ts'
import { ToolbarIconButton } from './ToolbarIconButton.tsx'

export interface ViewMenuProps
  extends Pick<
    MultiTableToolbarProps,
    'fields' | 'onClearFilters' | 'onFieldVisibilityChange' | 'onGlobalFilterChange' | 'onSortingChange'
  > {
  open: boolean
  onOpenChange: (open: boolean) => void
}

/** Takes back what narrows and orders the view. */
export function ViewMenu(props: ViewMenuProps) {
  return (
    <DropdownMenu open={props.open} onOpenChange={props.onOpenChange}>
      <DropdownMenuTrigger asChild>
        <ToolbarIconButton icon={<SlidersHorizontalIcon />} label="View" />
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" onKeyDown={event => event.stopPropagation()}>
        <DropdownMenuItem onSelect={() => props.onGlobalFilterChange('')}>Clear search</DropdownMenuItem>
        <DropdownMenuItem onSelect={() => props.onClearFilters()}>Clear filters</DropdownMenuItem>
        <DropdownMenuItem onSelect={() => props.onSortingChange([])}>Clear sorting</DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem
          onSelect={() => {
            for (const field of props.fields) props.onFieldVisibilityChange(field.id, true)
          }}
        >
          Show all fields
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
