/*
 * Shows a menu with one choice of search engine and a checkbox for each further scope. It keeps
 * neither choice itself: the current values come in as props and each change goes out through a
 * callback, so a mark moves only when the owner passes new values.
 */
import { Settings2Icon } from 'lucide-react'
import { useState } from 'react'
import { Button } from '../controls/button.tsx'
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../controls/dropdown-menu.tsx'
import { allSearchSources } from '../tasks/web-search-sources.ts'
import { SearchSourceIcon } from './SearchSourceIcon.tsx'
import type { NewTaskSearchScopes } from './search-scopes.ts'

export interface SearchSettingsProps {
  scopes: NewTaskSearchScopes
  sourceId: string
  /**
   * Gets the whole set of scopes, not just the one that changed.
   */
  onChangeScopes: (scopes: NewTaskSearchScopes) => void
  onChangeSource: (id: string) => void
  /** Other pages change the same choices: they are read again. */
  onOpen: () => void
}

/**
 * Each key is both the field read from scopes and the one written back, and the order here is the
 * order in the menu.
 */
const SCOPES: [keyof NewTaskSearchScopes, string][] = [
  ['tasks', 'Tasks'],
  ['files', 'Files'],
]

/** Which engine the search field asks, and what else it looks through. */
export function SearchSettings({
  onChangeScopes,
  onChangeSource,
  onOpen,
  scopes,
  sourceId,
}: SearchSettingsProps) {
  // Handing over the function itself makes React call it for the first render only, so the list of
  // engines stays the same until the component is mounted anew.
  const [sources] = useState(allSearchSources)
  // Cancelling the select event keeps the menu from closing, so that engine and scopes can be
  // changed in one go.
  const keepOpen = (event: Event) => event.preventDefault()
  return (
    <DropdownMenu onOpenChange={open => open && onOpen()}>
      <DropdownMenuTrigger asChild>
        <Button aria-label="Search settings" size="icon" title="Search settings" variant="ghost">
          <Settings2Icon />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="w-52">
        <DropdownMenuLabel>Search engine</DropdownMenuLabel>
        <DropdownMenuRadioGroup value={sourceId} onValueChange={onChangeSource}>
          {sources.map(({ id, label }) => (
            <DropdownMenuRadioItem key={id} value={id} onSelect={keepOpen}>
              <SearchSourceIcon id={id} />
              <span className="truncate">{label}</span>
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
        <DropdownMenuSeparator />
        <DropdownMenuLabel>Search in</DropdownMenuLabel>
        {SCOPES.map(([scope, label]) => (
          <DropdownMenuCheckboxItem
            key={scope}
            checked={scopes[scope]}
            onCheckedChange={checked => onChangeScopes({ ...scopes, [scope]: checked })}
            onSelect={keepOpen}
          >
            {label}
          </DropdownMenuCheckboxItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
