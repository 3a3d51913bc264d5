/*
 * Draws a search field with a match counter and buttons for the previous match, the next one and
 * closing. It does no searching and holds neither query nor position: typing, Enter and the arrows
 * are reported through callbacks, and the caller answers with a new query, index and count.
 */
import { ChevronDownIcon, ChevronUpIcon, XIcon } from 'lucide-react'
import { type KeyboardEvent, type RefObject, useRef } from 'react'
import { Button } from './button.tsx'
import { Input } from './input.tsx'

export interface FindBarFrameProps {
  /** Which of the found places is shown, from 0. */
  index: number
  count: number
  /**
   * Pass a ref to reach the input from outside, for example to focus it. Otherwise the bar uses
   * one of its own, since takeKey needs it either way.
   */
  field?: RefObject<HTMLInputElement | null>
  /** Where it searches: "Find in chat". */
  label: string
  query: string
  onClose: () => void
  onQuery: (query: string) => void
  /** The user presses Enter, with Shift the other way. */
  onEnter: (isBack: boolean) => void
  /**
   * Going past the first or last match is left to the caller, because the buttons are disabled
   * only at a count of 0.
   */
  onStep: (by: 1 | -1) => void
}

/** The bar in the upper right corner of what it searches. */
export function FindBarFrame(props: FindBarFrameProps) {
  const { count, index, label, onClose, onEnter, onQuery, onStep, query } = props
  const ownField = useRef<HTMLInputElement>(null)
  const field = props.field ?? ownField
  const takeKey = (event: KeyboardEvent) => {
    // While an input method is composing, Enter and Escape belong to it: they accept or drop the
    // suggested text.
    if (event.nativeEvent.isComposing) return
    // Escape closes from anywhere in the bar, but Enter counts only in the field, so that on a
    // focused button it still presses that button. Other keys return before preventDefault, or
    // typing would stop working.
    if (event.key === 'Escape') onClose()
    else if (event.key === 'Enter' && event.target === field.current) onEnter(event.shiftKey)
    else return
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
