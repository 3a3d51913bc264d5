import { SearchIcon, XIcon } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import { leaveCells } from '../take-keyboard.ts'

export interface SearchBoxProps {
  search: string
  onSearch: (search: string) => void
}

/** A button that unfolds into an input, and stays unfolded while something is searched for. */
export function SearchBox({ onSearch, search }: SearchBoxProps) {
  const [isOpen, setIsOpen] = useState(false)
  const input = useRef<HTMLInputElement>(null)
  const isExpanded = isOpen || search !== ''

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the keyboard where it is
    <div
      className={cn(
        'flex h-8 items-center rounded-md border transition-[width,padding] duration-180 ease-out',
        isExpanded ? 'w-52 px-2' : 'w-8 border-transparent hover:bg-accent',
      )}
      // The input keeps the keyboard while one presses beside it.
      onMouseDown={event => event.target !== input.current && event.preventDefault()}
    >
      {/* One of the two at a time: they are one thing. */}
      <button
        aria-hidden={isExpanded}
        aria-label="Search records"
        className={cn(
          'focus-ring flex shrink-0 items-center justify-center rounded-md',
          isExpanded ? 'size-4 text-muted-foreground' : 'size-full',
        )}
        tabIndex={isExpanded ? -1 : undefined}
        title="Search records"
        type="button"
        onClick={() => {
          setIsOpen(true)
          input.current?.focus()
        }}
      >
        <SearchIcon aria-hidden className="size-4" />
      </button>
      <input
        ref={input}
        aria-hidden={!isExpanded}
        aria-label="Search records"
        className={cn(
          'min-w-0 bg-transparent text-sm outline-none transition-opacity duration-120 ease-out',
          isExpanded ? 'ml-1.5 flex-1' : 'pointer-events-none w-0 opacity-0',
        )}
        placeholder="Search"
        spellCheck={false}
        tabIndex={isExpanded ? undefined : -1}
        value={search}
        onBlur={() => setIsOpen(false)}
        onFocus={() => setIsOpen(true)}
        onChange={event => onSearch(event.target.value)}
        onKeyDown={event => {
          const isEscape = event.key === 'Escape'
          if ((!isEscape && event.key !== 'Enter') || event.nativeEvent.isComposing) return
          // Neither is meant for the records, nor for what the table stands in.
          event.preventDefault()
          event.stopPropagation()
          if (!isEscape) return
          onSearch('')
          leaveCells(event.currentTarget)
        }}
      />
      {search !== '' && (
        <Button
          aria-label="Clear the search"
          className="-mr-1"
          size="icon-xs"
          title="Clear the search"
          variant="ghost"
          onClick={() => {
            onSearch('')
            setIsOpen(true)
            input.current?.focus()
          }}
        >
          <XIcon />
        </Button>
      )}
    </div>
  )
}
