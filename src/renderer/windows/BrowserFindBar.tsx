/*
 * Takes a search text, passes it to window.browser, and shows the match count that comes back as
 * an event. Typing begins a new search, while Enter and the arrow buttons step through the matches
 * of the present one. The component stays mounted between openings, so a changed requestId is what
 * clears the text and count.
 */
import { ChevronDownIcon, ChevronUpIcon, XIcon } from 'lucide-react'
import { type FormEvent, useCallback, useEffect, useRef, useState } from 'react'
import type { BrowserFindResult } from '../../shared/browser-records.ts'
import { disposeAll } from '../../shared/disposers.ts'
import { Button } from '../controls/button.tsx'
import { Input } from '../controls/input.tsx'
import { Separator } from '../controls/separator.tsx'
import { unanswered } from './window-page.ts'

/**
 * Shown as 0/0 from the moment a text is typed until the first result for it arrives.
 */
const NO_RESULT: BrowserFindResult = { activeMatchOrdinal: 0, matches: 0 }

/** Searches the web page below. Every opening, told by its number, starts anew. */
export function BrowserFindBar({ requestId }: { requestId: number }) {
  const field = useRef<HTMLInputElement>(null)
  const [query, setQuery] = useState('')
  const [result, setResult] = useState(NO_RESULT)

  // Selecting the text lets the next letter replace the old query. The empty dependency list keeps
  // this function the same across renders, so the effects below don't subscribe or reset again at
  // each keystroke.
  const focusField = useCallback(() => {
    field.current?.focus()
    field.current?.select()
  }, [])
  // Results don't come back from searchInPage's call but through this listener, so it has to stay
  // in place as long as the bar is mounted.
  useEffect(() => {
    const disposers = [
      window.browser.onBrowserFindFocus(focusField),
      window.browser.onBrowserFindResult(setResult),
    ]
    return () => disposeAll(disposers)
  }, [focusField])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each opening
  useEffect(() => {
    // Runs after the first mount too. Without the reset, a second opening would begin with the
    // text and count of the one before.
    setQuery('')
    setResult(NO_RESULT)
    focusField()
  }, [requestId, focusField])

  // findNext is true for a changed text and false for a step, whichever way the step goes; forward
  // alone gives the direction. Only a new text clears the count, so it doesn't flicker to 0/0
  // while stepping. Emptying the field also sends its empty query.
  const search = (text: string, { forward = true, isNew = false } = {}) => {
    setQuery(text)
    if (isNew) setResult(NO_RESULT)
    unanswered(window.browser.searchInPage({ findNext: isNew, forward, query: text }))
  }
  const submit = (event: FormEvent) => {
    // Without this, Enter would submit the form and reload the page. An empty query is skipped, as
    // the arrow buttons are disabled for it too.
    event.preventDefault()
    if (query !== '') search(query)
  }

  return (
    <form
      aria-label="Find in page"
      className="flex h-screen items-center gap-1 rounded-lg border bg-popover px-2 text-popover-foreground"
      onSubmit={submit}
    >
      <Input
        ref={field}
        aria-label="Find in page"
        autoComplete="off"
        className="min-w-0 flex-1 border-transparent bg-transparent hover:border-transparent focus-visible:outline-none"
        placeholder="Find in page…"
        spellCheck={false}
        value={query}
        onChange={event => search(event.target.value, { isNew: true })}
      />
      {query !== '' && (
        <output
          aria-label={`${result.activeMatchOrdinal} of ${result.matches}`}
          className="shrink-0 px-1 text-muted-foreground text-xs tabular-nums"
        >
          {result.activeMatchOrdinal}/{result.matches}
        </output>
      )}
      <Separator className="mx-1 h-5! self-center!" orientation="vertical" />
      <Button
        aria-label="Find previous match"
        disabled={query === ''}
        size="icon"
        variant="ghost"
        onClick={() => search(query, { forward: false })}
      >
        <ChevronUpIcon />
      </Button>
      <Button
        aria-label="Find next match"
        disabled={query === ''}
        size="icon"
        variant="ghost"
        onClick={() => search(query)}
      >
        <ChevronDownIcon />
      </Button>
      <Button
        aria-label="Close find in page"
        size="icon"
        variant="ghost"
        onClick={() => unanswered(window.browser.closeBrowserFind())}
      >
        <XIcon />
      </Button>
    </form>
  )
}
