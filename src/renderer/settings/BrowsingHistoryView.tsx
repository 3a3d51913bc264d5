/*
 * Lists visited pages, narrowed by a search text, and offers to remove one page or clear them all.
 * The history itself lives with the caller: entries, query and both progress flags arrive as
 * props, and each action goes out through a callback, so a row disappears only when the caller
 * passes entries without it. Each render filters the entries anew and draws one row per match.
 * Rows are keyed by URL, so a URL must not occur twice among the entries.
 */
import { ArrowLeftIcon, XIcon } from 'lucide-react'
import type { BrowserHistoryEntry } from '../../shared/browser-records.ts'
import {
  Breadcrumb,
  BreadcrumbItem,
  BreadcrumbList,
  BreadcrumbPage,
  BreadcrumbSeparator,
} from '../controls/breadcrumb.tsx'
import { Button } from '../controls/button.tsx'
import { Card } from '../controls/card.tsx'
import { useFocusInList } from '../controls/use-focus-in-list.ts'
import { SETTINGS_CARD_CLASS, SETTINGS_LIST_CLASS, SettingsHeader } from './SettingsRow.tsx'
import { SettingsSearch } from './SettingsSearch.tsx'

export interface BrowsingHistoryViewProps {
  clearingHistory: boolean
  entries: readonly BrowserHistoryEntry[]
  loading: boolean
  query: string
  onBack: () => void
  onClearHistory: () => void
  onQueryChange: (query: string) => void
  onRemoveEntry: (url: string) => void
}

const timeFormat = new Intl.DateTimeFormat(undefined, {
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  month: 'short',
})

/**
 * Date.parse gives NaN for a text it can't read, and formatting such a date would throw a
 * RangeError during rendering. The empty string leaves the row with its host alone.
 */
const timeOf = (visitedAt: string): string =>
  Number.isNaN(Date.parse(visitedAt)) ? '' : timeFormat.format(new Date(visitedAt))

const hostOf = (url: string): string => URL.parse(url)?.host || url

function matching(entries: readonly BrowserHistoryEntry[], query: string) {
  // The query is matched as one phrase, so "foo bar" needs exactly that run of characters. A blank
  // query becomes '', which every string includes, and so lets all entries through. The line break
  // put between title and URL below keeps a match from spanning the two.
  const words = query.trim().toLowerCase()
  return entries.filter(({ title, url }) => `${title}\n${url}`.toLowerCase().includes(words))
}

/** The pages that the user has visited, to find one again or to have it forgotten. */
export function BrowsingHistoryView({
  clearingHistory,
  entries,
  loading,
  onBack,
  onClearHistory,
  onQueryChange,
  onRemoveEntry,
  query,
}: BrowsingHistoryViewProps) {
  const visible = matching(entries, query)
  const focusInList = useFocusInList<HTMLDivElement>()
  return (
    <>
      <Breadcrumb className="mb-2">
        <BreadcrumbList>
          <BreadcrumbItem>
            <Button aria-label="Back to browser settings" size="icon-sm" variant="ghost" onClick={onBack}>
              <ArrowLeftIcon />
            </Button>
            Browser
          </BreadcrumbItem>
          <BreadcrumbSeparator>/</BreadcrumbSeparator>
          <BreadcrumbItem>
            <BreadcrumbPage>History</BreadcrumbPage>
          </BreadcrumbItem>
        </BreadcrumbList>
      </Breadcrumb>
      <div {...focusInList}>
        <SettingsHeader title="History">
          <Button
            disabled={clearingHistory || entries.length === 0}
            variant="outline"
            onClick={onClearHistory}
          >
            Clear history
          </Button>
        </SettingsHeader>
        <SettingsSearch
          autoFocus
          aria-label="Search history"
          className="mb-4"
          placeholder="Search history"
          value={query}
          onChange={onQueryChange}
        />
        <section aria-label="Browsing history">
          {(loading || visible.length > 0) && (
            <Card className={SETTINGS_CARD_CLASS}>
              {loading && <p className="px-4 py-3 text-muted-foreground">Loading history…</p>}
              <ul className={SETTINGS_LIST_CLASS}>
                {visible.map(entry => (
                  <HistoryRow key={entry.url} entry={entry} onRemove={() => onRemoveEntry(entry.url)} />
                ))}
              </ul>
            </Card>
          )}
        </section>
        {query.trim() !== '' && visible.length > 0 && (
          <p className="mt-2 px-1 text-muted-foreground text-xs">
            Showing {visible.length} of {entries.length}.
          </p>
        )}
      </div>
    </>
  )
}

/**
 * A row off screen is skipped in layout and painting by content-visibility. Until it has been
 * drawn once it counts as 53px high, so a change to its padding or text sizes calls for a new
 * number there.
 */
function HistoryRow({ entry, onRemove }: { entry: BrowserHistoryEntry; onRemove: () => void }) {
  const { title, url, visitedAt } = entry
  const host = hostOf(url)
  return (
    <li className="flex items-center gap-3 px-4 py-2 [contain-intrinsic-block-size:auto_53px] [content-visibility:auto]">
      <div className="min-w-0 flex-1" title={url}>
        <p className="truncate" dir="auto">
          {title || host}
        </p>
        <p className="truncate text-muted-foreground text-xs">
          {host} · {timeOf(visitedAt)}
        </p>
      </div>
      <Button aria-label={`Remove ${title || url}`} size="icon-sm" variant="ghost" onClick={onRemove}>
        <XIcon />
      </Button>
    </li>
  )
}
