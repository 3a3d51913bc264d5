import { useDeferredValue, useEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { rankSearchMatches } from '../../shared/file-search.ts'
import { isTaskKind } from '../../shared/tasks/task-kinds.ts'
import type { GlobalTabSearchPayload, GlobalTabSearchSelection } from '../../shared/window-records.ts'
import { cn } from '../controls/cn.ts'
import {
  Command,
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
} from '../controls/command.tsx'
import { Skeleton } from '../controls/skeleton.tsx'
import { FileIcon } from '../icons/FileIcon.tsx'
import { TabIcon } from '../icons/TabIcon.tsx'
import { closing, unanswered, useEarlyKeys, useTransparentPage } from './window-page.ts'

const { browser } = window

const NOTHING: GlobalTabSearchPayload = { files: [], isFileSearchLoading: false, tabs: [] }

function close() {
  unanswered(closing(browser.closeGlobalTabSearch()))
}

/** The search over Tasks and files. The main window finds them; this one keeps what still fits while the user types. */
export function GlobalTabSearchWindow() {
  useTransparentPage()
  useEarlyKeys()
  const [found, setFound] = useState(NOTHING)
  const [query, setQuery] = useState('')
  const [opening, setOpening] = useState(0)
  const field = useRef<HTMLInputElement>(null)
  /** The row that the user went to. Until then the best one is marked, whichever that is by now. */
  const [goneTo, setGoneTo] = useState('')
  const isMoving = useRef(false)
  /** Enter came before the best match for what was typed was known. */
  const [isAwaited, setAwaited] = useState(false)

  useEffect(() => {
    let isNew = true
    const stops = [
      browser.onGlobalTabSearchOpen(payload => {
        isMoving.current = false
        // What is typed next must find the new field.
        flushSync(() => {
          setFound(payload)
          // A window that was just made may have got a letter before this.
          if (!isNew) setQuery('')
          setGoneTo('')
          setAwaited(false)
          setOpening(count => count + 1)
        })
        isNew = false
        field.current?.focus()
      }),
      browser.onGlobalTabSearchUpdate(setFound),
    ]
    browser.globalTabSearchContentReady()
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !event.isComposing) close()
    }
    // It closes with that. The next time it opens, the old text would show for a moment.
    const forget = () => setQuery('')
    document.addEventListener('keydown', closeOnEscape)
    window.addEventListener('blur', forget)
    return () => {
      window.removeEventListener('blur', forget)
      for (const stop of stops) stop()
      document.removeEventListener('keydown', closeOnEscape)
    }
  }, [])

  function search(text: string) {
    isMoving.current = false
    setGoneTo('')
    setAwaited(false)
    setQuery(text)
    browser
      .updateGlobalTabSearchQuery(text)
      .catch(error => console.warn('Failed to update global search query.', error))
  }

  // Typing goes before drawing what was found: there may be hundreds.
  const wanted = useDeferredValue(query)
  const tasks = useMemo(
    () =>
      rankSearchMatches(found.tabs, wanted, hit => hit).filter(
        ({ kind }) => kind === 'group' || isTaskKind(kind),
      ),
    [found.tabs, wanted],
  )
  // These may still answer an earlier text.
  const files = useMemo(
    () => rankSearchMatches(found.files, wanted, ({ path, title }) => ({ detail: path, title })),
    [found.files, wanted],
  )
  const rows: Row[] = [
    ...tasks.map(({ id, kind }) => taskRow(id, kind)),
    ...files.map(({ id, path }) => fileRow(id, path)),
  ]
  const marked = rows.find(({ value }) => value === goneTo) ?? rows[0]
  const isLoading = found.isFileSearchLoading
  const isAnswered = !isLoading && (found.query ?? query) === query
  const isEmpty = isAnswered && rows.length === 0
  // Tasks stand before files, so that the first of them is the best match whatever files there are.
  const isKnown = marked?.value === goneTo || (wanted === query && (isAnswered || tasks.length > 0))

  useEffect(() => {
    if (!isAwaited || !isKnown) return
    setAwaited(false)
    if (marked) choose(marked)
  })

  return (
    <div aria-label="Global search" aria-modal className="fixed inset-0" role="dialog">
      <button
        type="button"
        aria-label="Close global tab search"
        className="absolute inset-0 size-full cursor-default rounded-[inherit] bg-scrim"
        tabIndex={-1}
        onClick={close}
      />
      <Command
        // The first row is marked again, and the list begins at its top.
        key={opening}
        label="Search tasks or files"
        shouldFilter={false}
        value={marked?.value ?? ''}
        className="absolute top-[min(19vh,150px)] left-1/2 h-auto max-h-[min(448px,calc(100vh-80px))] w-[min(600px,calc(100vw-32px))] -translate-x-1/2 rounded-xl border shadow-floating"
        onKeyDownCapture={event => {
          isMoving.current = true
          if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
          event.preventDefault()
          event.stopPropagation()
          setAwaited(true)
        }}
        onPointerMoveCapture={() => {
          isMoving.current = true
        }}
        // The kit also marks rows by itself, of the list as it was before the last letter.
        onValueChange={value => isMoving.current && setGoneTo(value)}
      >
        <CommandInput
          ref={field}
          autoFocus
          aria-label="Search tasks or files"
          maxLength={512}
          placeholder="Search tasks or files…"
          value={query}
          onValueChange={search}
        />
        <CommandList className="h-[min(360px,calc(100vh-168px),var(--cmdk-list-height))] max-h-none transition-[height] duration-300 motion-reduce:transition-none">
          {isEmpty && <CommandEmpty>No matching tasks or files</CommandEmpty>}
          {tasks.length > 0 && (
            <CommandGroup heading="Tasks">
              {tasks.map(hit => (
                <Hit
                  key={`${hit.kind} ${hit.id}`}
                  detail={hit.detail}
                  icon={<TabIcon tab={hit} />}
                  row={taskRow(hit.id, hit.kind)}
                  title={hit.title}
                />
              ))}
            </CommandGroup>
          )}
          {(isLoading || files.length > 0) && (
            <CommandGroup heading="Files">
              {isLoading
                ? PLACEHOLDERS.map(key => <PlaceholderRow key={key} />)
                : files.map(file => (
                    <Hit
                      key={file.path}
                      detail={file.path}
                      icon={<FileIcon className="size-4" name={file.path} />}
                      row={fileRow(file.id, file.path)}
                      title={file.title}
                    />
                  ))}
            </CommandGroup>
          )}
        </CommandList>
        <div
          aria-hidden
          className="flex shrink-0 items-center gap-1 border-t px-3 py-1.5 text-muted-foreground text-xs"
        >
          <Key>↑</Key>
          <Key>↓</Key>
          <span className="mr-auto">to navigate</span>
          <Key>↵</Key>
          <span className="mr-3">to open</span>
          <Key>esc</Key>
          <span>to close</span>
        </div>
      </Command>
    </div>
  )
}

interface Row {
  selection: GlobalTabSearchSelection
  value: string
}

function taskRow(id: string, kind: string): Row {
  const itemType = kind === 'group' ? 'group' : 'tab'
  return { selection: { id, itemType }, value: `${itemType} ${id}`.trim() }
}

/** A file keeps its row when it is found again under another id. */
function fileRow(id: string, path: string): Row {
  return { selection: { id, itemType: 'file' }, value: `file ${path}`.trim() }
}

function choose({ selection }: Row): void {
  unanswered(closing(browser.selectGlobalTabSearch(selection)))
}

function Key({ children }: { children: string }) {
  return <kbd className="rounded-sm border bg-muted px-1 font-sans text-2xs">{children}</kbd>
}

interface HitProps {
  detail?: string
  icon: React.ReactNode
  row: Row
  title: string
}

function Hit({ detail, icon, row, title }: HitProps) {
  return (
    <CommandItem
      className="group/hit h-9 [contain-intrinsic-height:36px] [content-visibility:auto]"
      value={row.value}
      onSelect={() => choose(row)}
    >
      <span aria-hidden className="flex size-4 shrink-0 items-center justify-center">
        {icon}
      </span>
      <span
        // Room for the other text is only left where there is one.
        className={cn('min-w-0 truncate', detail && 'min-[480px]:max-w-[70%] min-[480px]:shrink-0')}
        dir="auto"
        title={title}
      >
        {title}
      </span>
      {detail && (
        <span className="min-w-0 truncate text-muted-foreground text-xs max-[480px]:hidden" title={detail}>
          {detail}
        </span>
      )}
      <span
        aria-hidden
        className="ml-auto pl-2 text-muted-foreground opacity-0 group-data-[selected=true]/hit:opacity-100 max-[480px]:hidden"
      >
        ↵
      </span>
    </CommandItem>
  )
}

const PLACEHOLDERS = ['one', 'two', 'three', 'four']

function PlaceholderRow() {
  return (
    <div aria-hidden className="flex h-9 items-center gap-2 px-2" data-search-placeholder="">
      <Skeleton className="size-4" />
      <Skeleton className="h-3 w-24" />
      <Skeleton className="h-3 w-48" />
    </div>
  )
}
