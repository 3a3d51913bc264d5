/*
 * Draws a search input beside an icon and passes each change on as plain text. It keeps no state:
 * the owner holds the query and does the filtering.
 */
import { SearchIcon } from 'lucide-react'
import type { ComponentProps } from 'react'
import { Input } from '../controls/input.tsx'
import { InputGroup, InputGroupAddon } from '../controls/input-group.tsx'

/**
 * The input's own onChange is left out because the one below takes the text, not the event.
 */
interface SettingsSearchProps extends Omit<ComponentProps<typeof Input>, 'onChange' | 'type'> {
  onChange: (query: string) => void
}

/** Narrows down what a page of the settings lists. */
export function SettingsSearch({ className, onChange, ...field }: SettingsSearchProps) {
  // The type and the handler come after the spread, so passed props can't replace them.
  return (
    <InputGroup className={className}>
      <InputGroupAddon>
        <SearchIcon aria-hidden />
      </InputGroupAddon>
      <Input {...field} type="search" onChange={event => onChange(event.target.value)} />
    </InputGroup>
  )
}
