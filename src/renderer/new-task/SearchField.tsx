/*
 * Turns typed text into a list of suggestions and opens the one that is taken. The trimmed text is
 * the query; while the field has the focus and the query isn't empty, the rows are worked out on
 * each render from the query, the workspace's tabs and the matching files. Arrow keys and typing
 * move one marked index, and the row under it is what Enter opens. Opening goes through a window
 * event or a request for a browser task, after which the text is cleared.
 */
import { FileTextIcon, GlobeIcon, SearchIcon } from 'lucide-react'
import { type FormEvent, type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { relativeFilePathLabel } from '../../shared/file-search.ts'
import { displayNameWithoutExtension } from '../../shared/file-types.ts'
import { onWindowEvent, sendWindowEvent } from '../base/window-events.ts'
import { cn } from '../controls/cn.ts'
import { useMarkedOption } from '../controls/marked-option.ts'
import { menuItemClass, menuLabelClass, menuPanelClass } from '../controls/menu-look.ts'
import { FileIcon } from '../icons/FileIcon.tsx'
import { TASK_KIND_LOOKS } from '../icons/task-kinds.ts'
import { TaskIcon } from '../tasks/TaskIcon.tsx'
import { allSearchSources, searchUrlsForQuery } from '../tasks/web-search-sources.ts'
import { useWorkspace } from '../workspace/workspace-store.ts'
import { requestNewTaskResource } from './request-task.ts'
import type { NewTaskSearchScopes } from './search-scopes.ts'
import { type Suggestion, suggestionsFor } from './suggestions.ts'
import { parseTypedAddress } from './typed-address.ts'
import { useFileMatches } from './use-file-matches.ts'

const LIST_ID = 'new-task-search-suggestions'
/**
 * The rows and the scrolling effect both build the element id here, so the two can't drift apart.
 */
const rowId = (index: number) => `new-task-search-suggestion-${index}`
const MAX_TITLE_LENGTH = 48

const NO_TABS: never[] = []

export interface SearchFieldProps {
  scopes: NewTaskSearchScopes
  /** The one web search engine that is asked. */
  sourceId: string
  workspacePath: string
}

/** Opens what is typed: a site, a web search, a Task or a file. */
export function SearchField({ scopes, sourceId, workspacePath }: SearchFieldProps) {
  const field = useRef<HTMLInputElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const [text, setText] = useState('')
  const [isFocused, setFocused] = useState(false)
  // -1 means that no row is marked. This raw index may lie past the end of the list, so the code
  // below reads active instead.
  const [activeIndex, setActiveIndex] = useState(-1)
  const tabs = useWorkspace(workspace => workspace?.tabs) ?? NO_TABS
  const query = text.trim()
  const isOpen = isFocused && query !== ''
  // An empty query stands for no file search, which is the case while the list is closed or the
  // files scope is off.
  const files = useFileMatches(isOpen && scopes.files ? query : '', workspacePath)
  // An open list has at least the web search row, since suggestionsFor adds one for a query that
  // isn't empty. No rows therefore means a closed list.
  const rows = isOpen ? suggestionsFor(query, scopes.tasks ? tabs : NO_TABS, files) : []
  // A list that has become shorter keeps its last row marked.
  const active = Math.min(activeIndex, rows.length - 1)

  useEffect(
    () =>
      onWindowEvent('corvana:browser-address-focus', () => {
        field.current?.focus()
        // Text left in the field is selected so that the next key replaces it.
        field.current?.select()
      }),
    [],
  )
  useMarkedOption(
    () => field.current,
    () => list.current,
    isOpen,
  )
  useEffect(() => {
    // With 'nearest', a row that is already in view stays where it is.
    if (active >= 0) document.getElementById(rowId(active))?.scrollIntoView({ block: 'nearest' })
  }, [active])

  const clear = () => {
    setText('')
    setActiveIndex(-1)
  }
  const searchWeb = () => {
    // Just the chosen engine is passed, so one result is enough. Without a result the text stays
    // in the field.
    const [result] = searchUrlsForQuery(query, [sourceId])
    if (!result) return
    // The cut to 48 characters is for the title alone; the address is built from the whole query.
    const title = `${result.label}: ${query.slice(0, MAX_TITLE_LENGTH)}`
    requestNewTaskResource({ kind: 'browser', title, url: result.url })
    clear()
  }
  const openOrSearch = () => {
    const address = parseTypedAddress(query)
    if (!address) return searchWeb()
    // The parsed address is complete, so new URL can't throw here. The host keeps its port:
    // localhost:3000/a gives the title localhost:3000.
    requestNewTaskResource({ kind: 'browser', title: new URL(address).host, url: address })
    clear()
  }
  const choose = (suggestion: Suggestion) => {
    // A site row goes through the same path as a submitted form: the query is parsed again and
    // gives the address that the row was made from.
    if (suggestion.kind === 'site') openOrSearch()
    else if (suggestion.kind === 'search') searchWeb()
    else if (suggestion.kind === 'task')
      sendWindowEvent('corvana:workspace-open-task', { tabId: suggestion.tab.id })
    else {
      // A missing fileType is left out of the message rather than sent as undefined.
      const { fileType, name, path } = suggestion.file
      sendWindowEvent('corvana:workspace-open-file-in-new-task', {
        file: { ...(fileType && { fileType }), name, path },
      })
    }
    clear()
    // Losing the focus is what closes the list and takes the mark away.
    field.current?.blur()
  }

  const handleKey = (event: KeyboardEvent<HTMLInputElement>) => {
    // The key code is that of keys which an input method takes for itself.
    const isComposing = event.nativeEvent.isComposing || event.keyCode === 229
    // Enter that confirms composed text must not submit the form as well.
    if (event.key === 'Enter' && isComposing) event.preventDefault()
    // With the list closed, keys keep their usual effect, so Enter then submits the form.
    if (isComposing || rows.length === 0) return
    // Both arrows wrap around. With three rows, down from 2 gives 3 % 3 = 0, up from 0 gives 2,
    // and down from -1 gives 0.
    if (event.key === 'ArrowDown') setActiveIndex((active + 1) % rows.length)
    else if (event.key === 'ArrowUp') setActiveIndex(active <= 0 ? rows.length - 1 : active - 1)
    else if (event.key === 'Enter' && rows[active]) choose(rows[active])
    else if (event.key === 'Escape') field.current?.blur()
    else return
    // Reached only for a key handled above. After Enter has chosen a row, this keeps the form from
    // being submitted too; for the arrows it keeps the text cursor in place.
    event.preventDefault()
  }

  // New text marks the first row, so Enter takes it without an arrow key. Blank text has no rows
  // to mark.
  const startOver = (value: string) => setActiveIndex(value.trim() === '' ? -1 : 0)
  const submit = (event: FormEvent) => {
    event.preventDefault()
    openOrSearch()
  }
  return (
    <search className="relative min-w-0 flex-1">
      <form className="no-drag" onSubmit={submit}>
        <input
          ref={field}
          aria-autocomplete="list"
          aria-expanded={isOpen}
          aria-keyshortcuts="Meta+L Control+L"
          aria-label="Search or enter address"
          autoCapitalize="off"
          autoComplete="off"
          autoCorrect="off"
          className="h-7 w-full rounded-md border border-transparent bg-muted px-3 outline-none transition-colors duration-100 placeholder:text-muted-foreground hover:bg-accent focus:border-ring focus:bg-background"
          placeholder="Enter URL or search..."
          role="combobox"
          spellCheck={false}
          type="text"
          value={text}
          onBlur={() => {
            setFocused(false)
            setActiveIndex(-1)
          }}
          onChange={event => {
            setText(event.target.value)
            startOver(event.target.value)
          }}
          onFocus={() => {
            setFocused(true)
            // Escape and a click elsewhere leave the text in place, so coming back opens its list
            // again with the first row marked.
            startOver(text)
          }}
          onKeyDown={handleKey}
        />
      </form>
      {isOpen && (
        <div
          ref={list}
          aria-label="Suggestions"
          className={cn(menuPanelClass, 'absolute inset-x-0 top-full mt-1 max-h-72')}
          id={LIST_ID}
          role="listbox"
          // The field keeps the focus while a row is clicked.
          onMouseDown={event => event.preventDefault()}
        >
          {rows.map((row, index) => {
            // A heading stands above the first row of its kind, which works because suggestionsFor
            // keeps rows of one kind together. Index 0 has no row before it, so its kind counts as
            // new.
            const heading = rows[index - 1]?.kind !== row.kind && HEADINGS[row.kind]
            const { detail, icon, label, name } = describe(row, { query, sourceId, workspacePath })
            return (
              <div key={rowKey(row)} role="presentation">
                {heading && (
                  <div aria-hidden className={menuLabelClass}>
                    {heading}
                  </div>
                )}
                {/* biome-ignore lint/a11y/useKeyWithClickEvents: the field takes the keys */}
                {/* biome-ignore lint/a11y/useFocusableInteractive: the field keeps the focus */}
                <div
                  aria-label={name}
                  aria-selected={index === active}
                  className={cn(menuItemClass, index !== active && 'hover:bg-accent/50')}
                  data-highlighted={index === active || undefined}
                  id={rowId(index)}
                  role="option"
                  onClick={() => choose(row)}
                >
                  {icon}
                  <span className="truncate">{label}</span>
                  {detail && (
                    <span
                      className={cn(
                        'shrink-0 truncate font-normal text-muted-foreground',
                        row.kind !== 'search' && 'ml-auto max-w-[45%]',
                      )}
                    >
                      {detail}
                    </span>
                  )}
                </div>
              </div>
            )
          })}
        </div>
      )}
    </search>
  )
}

/**
 * Kinds without an entry, the site and the web search, get no heading.
 */
const HEADINGS: { [Kind in Suggestion['kind']]?: string } = { file: 'Files', task: 'Tasks' }

/**
 * A site and a web search occur at most once in a list, so their kind is enough as a key.
 */
function rowKey(row: Suggestion): string {
  if (row.kind === 'task') return row.tab.id
  return row.kind === 'file' ? row.file.path : row.kind
}

interface RowText {
  icon: ReactNode
  label: string
  detail?: string
  /** For a screen reader. */
  name: string
}

function describe(
  row: Suggestion,
  { query, sourceId, workspacePath }: { query: string; sourceId: string; workspacePath: string },
): RowText {
  if (row.kind === 'site') return { icon: <GlobeIcon />, label: query, name: `Open ${row.address}` }
  if (row.kind === 'search') {
    // An id that isn't among the sources is labelled as Google.
    const source = allSearchSources().find(({ id }) => id === sourceId)?.label ?? 'Google'
    const name = `${query} - ${source} Search`
    return { detail: `- ${source} Search`, icon: <SearchIcon />, label: query, name }
  }
  if (row.kind === 'task') {
    const { kind, title } = row.tab
    const name = `Open task ${title}`
    return { detail: TASK_KIND_LOOKS[kind].name, icon: <TaskIcon tab={row.tab} />, label: title, name }
  }
  const { fileType, name: fileName, path } = row.file
  const label = displayNameWithoutExtension(fileName, fileType)
  const icon = fileType ? (
    <FileIcon className="size-4" fileType={fileType} name={fileName} />
  ) : (
    <FileTextIcon />
  )
  return { detail: relativeFilePathLabel(path, workspacePath), icon, label, name: `Open file ${label}` }
}
