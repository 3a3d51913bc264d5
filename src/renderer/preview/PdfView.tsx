/*
 * Shows a PDF as scrolling pages under a toolbar. PdfView opens one PdfReader for each address on
 * its page element; the reader publishes page, scale and matches in a store, from which PdfBar
 * renders. Commands go the other way, as calls on the reader from the toolbar, the keys and the
 * wheel. Whether the search is open, and the ref to its field, are kept in PdfView because the
 * keyboard shortcut and the bar share them.
 */
import { useReadingPlace } from './reading-place.ts'
import 'pdfjs-dist/web/pdf_viewer.css'
import './pdf-view.css'
import { ChevronDownIcon, ChevronUpIcon, MinusIcon, PlusIcon, SearchIcon, XIcon } from 'lucide-react'
import { type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useStoreValue } from '../base/value-store.ts'
import { Button } from '../controls/button.tsx'
import { Input } from '../controls/input.tsx'
import { Spinner } from '../controls/spinner.tsx'
import { hasCommand } from '../controls/system-keys.ts'
import { MAX_PDF_PAGES, PdfReader } from './pdf-reader.ts'

/** A PDF file to read: its pages one below the other, with page number, zoom, links and search. */
export function PdfView({
  address,
  onError,
  title,
}: {
  address: string
  onError: () => void
  title: string
}) {
  const pages = useRef<HTMLDivElement>(null)
  useReadingPlace(pages)
  const search = useRef<HTMLInputElement>(null)
  // Undefined until the effect has run, since a reader needs the mounted element. The bar isn't
  // rendered before that, and the keys do nothing.
  const [reader, setReader] = useState<PdfReader>()
  const [isSearching, setSearching] = useState(false)
  // Calls the newest onError without being a dependency of the effect. Otherwise a parent that
  // passes a new function on each render would have the file opened again each time.
  const fail = useEffectEvent(onError)

  useEffect(() => {
    const opened = new PdfReader(pages.current!, address, error => {
      console.warn('A PDF file could not be read.', error)
      fail()
    })
    setReader(opened)
    // Runs before a reader for another address is made, and on unmount, so two never share the
    // element.
    return () => opened.dispose()
  }, [address])

  const pressed = (event: KeyboardEvent) => {
    if (!reader || event.altKey || !hasCommand(event)) return
    // '=' is there because on many keyboards it is '+' without Shift. A key that isn't listed
    // gives undefined and goes on its way untouched.
    const action = {
      '+': () => reader.zoom(1),
      '=': () => reader.zoom(1),
      '-': () => reader.zoom(-1),
      '0': () => reader.fit(),
      f: () => {
        setSearching(true)
        // With the search open already, this selects the old query for typing over. Otherwise the
        // field isn't there yet, and its autoFocus takes over once it is.
        search.current?.select()
      },
    }[event.key]
    if (!action) return
    // Reached for the listed keys alone: neither the platform's own action for the key nor a
    // handler further out follows.
    event.preventDefault()
    event.stopPropagation()
    action()
  }

  return (
    <section
      aria-label={title}
      className="relative flex min-h-0 flex-1 flex-col bg-muted"
      onKeyDown={pressed}
    >
      {reader && (
        <PdfBar isSearching={isSearching} reader={reader} search={search} onSearchingChange={setSearching} />
      )}
      {/* The kit scrolls the first thing around a page that seems to scroll. Where all pages fit, that is this and not the text around. */}
      <div className="relative min-h-0 flex-1 overflow-clip after:absolute after:top-full after:h-px after:w-px">
        <div
          ref={pages}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
          tabIndex={0}
          className="pdf-pages focus-ring-inset absolute inset-0 overflow-auto"
          onWheel={event => {
            // Chromium reports a pinch on a trackpad as a wheel event with ctrlKey set, so this
            // serves the pinch as well as Ctrl with the wheel. Turning up gives a negative deltaY
            // and zooms in.
            if (event.ctrlKey) reader?.zoom(event.deltaY < 0 ? 1 : -1)
          }}
        >
          <div className="pdfViewer" />
        </div>
      </div>
    </section>
  )
}

interface PdfBarProps {
  isSearching: boolean
  onSearchingChange: (isSearching: boolean) => void
  reader: PdfReader
  /**
   * Its `current` is null while the search field isn't rendered.
   */
  search: React.RefObject<HTMLInputElement | null>
}

function PdfBar({ isSearching, onSearchingChange, reader, search }: PdfBarProps) {
  // `scale` is a factor: 1.254 is shown as 125%.
  const { isCut, matches, page, pages, scale } = useStoreValue(reader.state)
  const [query, setQuery] = useState('')
  // The page count isn't known yet. The hooks stand above this return because they have to run in
  // the same order on every render.
  if (pages === undefined)
    return (
      <Spinner aria-label="Loading preview" className="absolute inset-0 z-10 m-auto text-muted-foreground" />
    )

  // The bar stays mounted when the search closes, so the query has to be emptied here or it would
  // be back at the next opening.
  const close = () => {
    reader.endSearch()
    setQuery('')
    onSearchingChange(false)
  }
  // PageField has the page as its key: scrolling to another page makes a new field, which drops a
  // half-typed number and shows the new one.
  return (
    <div
      aria-label="PDF"
      className="flex h-9 shrink-0 items-center gap-1 border-b bg-background px-3 text-muted-foreground text-xs"
      role="toolbar"
    >
      <PageField key={page} page={page} onChoose={number => reader.goTo(number)} />
      <span className="tabular-nums">/ {pages}</span>
      {isCut && (
        <span role="note">Only the first {MAX_PDF_PAGES.toLocaleString('en-US')} pages are shown.</span>
      )}
      <div className="flex-1" />
      {isSearching ? (
        <search className="flex items-center gap-1">
          <Input
            ref={search}
            autoFocus
            aria-label="Find in document"
            className="h-7 w-44"
            placeholder="Find in document…"
            value={query}
            onChange={({ target }) => {
              setQuery(target.value)
              // isNew goes along when the query has changed. Enter and the two arrow buttons leave
              // it out and repeat the same query.
              reader.find(target.value, { isNew: true })
            }}
            onKeyDown={event => {
              // Enter asks for the next match, Shift+Enter for the previous one.
              if (event.key === 'Enter') reader.find(query, { previous: event.shiftKey })
              if (event.key === 'Escape') close()
            }}
          />
          <output className="min-w-10 text-center tabular-nums">
            {query && `${matches.current}/${matches.total}`}
          </output>
          <Button
            aria-label="Find previous match"
            disabled={!query}
            size="icon-sm"
            variant="ghost"
            onClick={() => reader.find(query, { previous: true })}
          >
            <ChevronUpIcon />
          </Button>
          <Button
            aria-label="Find next match"
            disabled={!query}
            size="icon-sm"
            variant="ghost"
            onClick={() => reader.find(query)}
          >
            <ChevronDownIcon />
          </Button>
          <Button aria-label="Close search" size="icon-sm" variant="ghost" onClick={close}>
            <XIcon />
          </Button>
        </search>
      ) : (
        <Button
          aria-label="Find in document"
          size="icon-sm"
          title="Find in document"
          variant="ghost"
          onClick={() => onSearchingChange(true)}
        >
          <SearchIcon />
        </Button>
      )}
      <Button
        aria-label="Zoom out"
        size="icon-sm"
        title="Zoom out"
        variant="ghost"
        onClick={() => reader.zoom(-1)}
      >
        <MinusIcon />
      </Button>
      <Button
        className="h-7 min-w-12 px-1 text-xs tabular-nums"
        title="Fit the page to the window"
        variant="ghost"
        onClick={() => reader.fit()}
      >
        {Math.round(scale * 100)}%
      </Button>
      <Button
        aria-label="Zoom in"
        size="icon-sm"
        title="Zoom in"
        variant="ghost"
        onClick={() => reader.zoom(1)}
      >
        <PlusIcon />
      </Button>
    </div>
  )
}

/** Shows the page that is in view, until another number is typed. */
function PageField({ onChoose, page }: { onChoose: (page: number) => void; page: number }) {
  // Takes `page` as a first value alone; the key set in PdfBar is what brings in a later one.
  const [text, setText] = useState(`${page}`)
  return (
    <Input
      aria-label="Page"
      className="h-7 w-12 text-center tabular-nums"
      inputMode="numeric"
      value={text}
      onBlur={() => setText(`${page}`)}
      onChange={({ target }) => setText(target.value)}
      onFocus={({ target }) => target.select()}
      onKeyDown={event => {
        // '12' is handed on as the number 12, which PdfBar gives to the reader's goTo.
        if (event.key === 'Enter') onChoose(Number(text))
        // Escape and leaving the field both bring back the page in view, so a typed number counts
        // by Enter alone.
        if (event.key === 'Escape') setText(`${page}`)
      }}
    />
  )
}
