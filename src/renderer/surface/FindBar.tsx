import { ChevronDownIcon, ChevronUpIcon, XIcon } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { Button } from '../controls/button.tsx'
import { Input } from '../controls/input.tsx'
import './find-bar.css'

export interface FindBarProps {
  /** Where it looks, as in "Find in chat". */
  label: string
  /** How many places there are, and which of them is shown. */
  count: number
  index: number
  query: string
  /** Another number each time that the user asks for the bar. */
  request: number
  /** Enter leads upwards: what matters stands at the end. */
  fromEnd?: boolean
  onClose: () => void
  onQuery: (query: string) => void
  /** The next place, or the one before. */
  onStep: (by: 1 | -1) => void
}

/** The field above a text in which something is looked for. */
export function FindBar(props: FindBarProps) {
  const { count, fromEnd = false, index, label, onClose, onQuery, onStep, query, request } = props
  const field = useRef<HTMLInputElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each time it is asked for
  useEffect(() => field.current?.select(), [request])

  const takeKey = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape') onClose()
    else if (event.key === 'Enter' && event.target === field.current) {
      if (count > 0) onStep(event.shiftKey === fromEnd ? 1 : -1)
    } else return
    event.preventDefault()
  }
  return (
    <search
      aria-label={label}
      className="absolute top-2 right-4 z-10 flex w-72 max-w-[calc(100%-2rem)] animate-fade-in items-center gap-0.5 rounded-lg border bg-popover p-1 shadow-floating"
      onKeyDown={takeKey}
    >
      <Input
        ref={field}
        aria-label={label}
        autoComplete="off"
        className="flex-1 border-transparent bg-transparent hover:border-transparent focus-visible:outline-none"
        placeholder={`${label}…`}
        spellCheck={false}
        value={query}
        onChange={event => onQuery(event.target.value)}
      />
      {query && (
        <output className="shrink-0 px-1 text-muted-foreground text-xs tabular-nums">
          {count === 0 ? 'None' : `${index + 1}/${count}`}
        </output>
      )}
      <Button
        aria-label="Previous match"
        disabled={count === 0}
        size="icon-sm"
        variant="ghost"
        onClick={() => onStep(-1)}
      >
        <ChevronUpIcon />
      </Button>
      <Button
        aria-label="Next match"
        disabled={count === 0}
        size="icon-sm"
        variant="ghost"
        onClick={() => onStep(1)}
      >
        <ChevronDownIcon />
      </Button>
      <Button aria-label="Close find" size="icon-sm" variant="ghost" onClick={onClose}>
        <XIcon />
      </Button>
    </search>
  )
}
