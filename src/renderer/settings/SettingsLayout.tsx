/*
 * Lays out Settings as a navigation column beside the page of the current category. The layout
 * owns the category and the search text: the column shows either the grouped categories or the
 * search results, and a click in either sets the category, which selects the page. The pages come
 * from SETTINGS_PAGES, with a placeholder for a category that has none. Leaving is up to the
 * caller through onBack.
 */
import { ArrowLeftIcon, SearchIcon, XIcon } from 'lucide-react'
import { useEffect, useId, useMemo, useRef, useState } from 'react'
import { Button } from '../controls/button.tsx'
import { cn } from '../controls/cn.ts'
import { Input } from '../controls/input.tsx'
import { InputGroup, InputGroupAddon } from '../controls/input-group.tsx'
import { Spinner } from '../controls/spinner.tsx'
import { useSidebarStyle } from '../sidebar/sidebar-appearance.ts'
import {
  sidebarColorsClass,
  sidebarMutedClass,
  sidebarRowClass,
  sidebarRowSelectedClass,
} from '../sidebar/sidebar-row.ts'
import { sidebarLook } from '../sidebar/sidebar-theme.ts'
import { SidebarIconSlot } from '../sidebar/TasksSectionControls.tsx'
import { useProjects } from '../workspace/projects-store.ts'
import { searchText } from './keyboard-shortcuts.ts'
import { SettingsPlaceholderPage } from './SettingsPlaceholderPage.tsx'
import {
  SETTINGS_NAVIGATION,
  type SettingsCategory,
  type SettingsCategoryId,
  type SettingsGroup,
} from './settings-navigation.ts'
import { SETTINGS_PAGES } from './settings-pages.ts'
import { type SettingsSearchResult, searchSettings } from './settings-search.ts'

const DEFAULT_SIDEBAR_WIDTH = 250

/** The column lines up with the one of the workspace, whose place it takes. */
function readWorkspaceSidebarWidth(): number {
  // Needs the workspace to be in the document still, as it is when Settings lies over it. Without
  // the element the width becomes NaN.
  const sidebar = document.querySelector<HTMLElement>('[data-slot=workspace-sidebar]')
  const width = Number(sidebar?.dataset.panelWidth)
  // NaN and 0 both fail the first test, so a missing or empty attribute gives 250; isFinite keeps
  // out "Infinity". An attribute of "312" gives 312.
  return width > 0 && Number.isFinite(width) ? width : DEFAULT_SIDEBAR_WIDTH
}

export interface SettingsLayoutProps {
  initialCategory?: SettingsCategoryId
  onBack: () => void
}

/** The pages of Settings, with the column in which they are listed and found. */
export function SettingsLayout({ initialCategory = 'general', onBack }: SettingsLayoutProps) {
  // The prop only seeds the state. If it changes while Settings is open, the page doesn't follow.
  const [categoryId, setCategoryId] = useState(initialCategory)
  // Measured once, on the first render, and then kept, so the column holds its width for as long
  // as Settings is open.
  const [width] = useState(readWorkspaceSidebarWidth)
  const [query, setQuery] = useState('')
  // Undefined means that nothing is being searched for and brings up the groups. A search without
  // hits gives an empty array instead, which is truthy, so the column stays empty rather than
  // falling back to the groups.
  const results = useMemo(() => (searchText(query) === '' ? undefined : searchSettings(query)), [query])
  const style = useSidebarStyle()
  // The main element is keyed by category, so choosing another one builds a new element, scrolled
  // to its top, and drops the old page's state. The ref follows along, but the focus effect runs
  // on mount only: a later choice leaves the focus in the column, where the user may go on
  // browsing. The heading must be focusable, or focus() does nothing.
  const page = useRef<HTMLElement>(null)
  // Who has come by keyboard hears where he is, and goes on from there.
  useEffect(() => page.current?.querySelector('h1')?.focus(), [])

  return (
    <div className={cn(sidebarColorsClass, 'flex h-full')} style={sidebarLook(style)}>
      <nav
        aria-label="Settings"
        className="flex shrink-0 flex-col"
        data-dez-theme-dark={style.themeIsDark || undefined}
        style={{ width }}
      >
        <div className="draglayer flex h-(--workspace-header-height) shrink-0 items-center px-2 pl-[calc(var(--window-lights-end)+0.5rem)]">
          <button
            type="button"
            className={cn(sidebarRowClass, 'w-auto')}
            data-settings-back=""
            onClick={onBack}
          >
            <SidebarIconSlot compact>
              <ArrowLeftIcon />
            </SidebarIconSlot>
            Back to app
          </button>
        </div>
        <SearchField query={query} onChange={setQuery} />
        <div className="min-h-0 flex-1 overflow-y-auto px-2 pb-3">
          {results
            ? results.map(result => (
                <SearchResult
                  key={result.category.id}
                  isCurrent={result.category.id === categoryId}
                  result={result}
                  onSelect={setCategoryId}
                />
              ))
            : SETTINGS_NAVIGATION.map(group => (
                <CategoryGroup
                  key={group.label}
                  current={categoryId}
                  group={group}
                  onSelect={setCategoryId}
                />
              ))}
        </div>
      </nav>
      <div className="flex min-w-0 flex-1 flex-col py-1.5 pr-1.5">
        <div className="flex min-h-0 flex-1 flex-col overflow-hidden rounded-lg bg-background text-foreground shadow-raised ring-1 ring-border/70">
          <div
            className="draglayer h-[calc(var(--workspace-header-height)-0.375rem)] shrink-0"
            data-testid="settings-titlebar-drag-region"
          />
          {/* Another page begins at its top. */}
          <main
            key={categoryId}
            ref={page}
            className="@container min-h-0 flex-1 overflow-y-auto px-4 [scrollbar-gutter:stable] pt-2 pb-12 sm:px-8"
          >
            <div className="mx-auto max-w-2xl">
              <CategoryPage id={categoryId} />
            </div>
          </main>
        </div>
      </div>
    </div>
  )
}

function CategoryPage({ id }: { id: SettingsCategoryId }) {
  // The capital letter matters: JSX would take a lowercase name for an HTML element.
  const Page = SETTINGS_PAGES[id]
  if (Page) return <Page />
  // The categories are nested in groups, so they are flattened before the search. An id in no
  // group gives undefined, which is passed on to the placeholder.
  const category = SETTINGS_NAVIGATION.flatMap(group => group.items).find(item => item.id === id)
  return <SettingsPlaceholderPage category={category} />
}

/**
 * While this field holds text, Escape pressed in it doesn't leave Settings, because takesEscape in
 * SettingsPage.tsx looks at the value of the input.
 */
function SearchField({ onChange, query }: { onChange: (query: string) => void; query: string }) {
  const field = useRef<HTMLInputElement>(null)
  return (
    <div className="shrink-0 px-2 pt-0.5 pb-2.5">
      <InputGroup className="bg-background/70">
        <InputGroupAddon className="pr-0.5 pl-2.25">
          <SearchIcon aria-hidden />
        </InputGroupAddon>
        <Input
          ref={field}
          aria-label="Search settings"
          className="[&::-webkit-search-cancel-button]:hidden"
          placeholder="Search"
          type="search"
          value={query}
          onChange={event => onChange(event.target.value)}
        />
        {query !== '' && (
          <InputGroupAddon align="inline-end">
            <Button
              aria-label="Clear settings search"
              size="icon-xs"
              variant="ghost"
              onClick={() => {
                // Emptying the query removes this very button, and the focus would be lost with
                // it. It is moved to the field, ready for the next search.
                onChange('')
                field.current?.focus()
              }}
            >
              <XIcon />
            </Button>
          </InputGroupAddon>
        )}
      </InputGroup>
    </div>
  )
}

interface SelectionProps {
  onSelect: (id: SettingsCategoryId) => void
}

function CategoryGroup({
  current,
  group,
  onSelect,
}: SelectionProps & { current: SettingsCategoryId; group: SettingsGroup }) {
  // Names the list by its visible heading, so a screen reader announces the group along with its
  // categories.
  const labelId = useId()
  return (
    <section className="mb-3">
      <h2 className={cn(sidebarMutedClass, 'flex h-7 items-center px-2 text-xs')} id={labelId}>
        {group.label}
      </h2>
      <ul aria-labelledby={labelId} className="flex flex-col gap-(--dez-sidebar-row-gap)">
        {group.items.map(category => (
          <li key={category.id}>
            <CategoryButton category={category} isCurrent={category.id === current} onSelect={onSelect} />
          </li>
        ))}
      </ul>
    </section>
  )
}

function CategoryButton({
  category: { icon: Icon, id, label },
  isCurrent,
  onSelect,
}: SelectionProps & { category: SettingsCategory; isCurrent: boolean }) {
  // The hook stands to the left of && so that it runs on every render whatever the id. Undefined
  // projects count as still loading and lock the workspace category alone, with a spinner and
  // another label; an empty list of projects doesn't.
  const isLoading = useProjects() === undefined && id === 'workspace'
  return (
    <button
      type="button"
      aria-current={isCurrent ? 'page' : undefined}
      className={cn(sidebarRowClass, isCurrent && sidebarRowSelectedClass, 'disabled:opacity-60')}
      disabled={isLoading}
      onClick={() => onSelect(id)}
    >
      <SidebarIconSlot compact>{isLoading ? <Spinner /> : <Icon />}</SidebarIconSlot>
      <span className="truncate">{isLoading ? 'Loading workspace…' : label}</span>
    </button>
  )
}

/**
 * One category with the entries that matched in it. Clicking an entry opens the page of its
 * category and doesn't scroll to the entry, so only the category button is ever marked as current.
 * The entry texts are React keys and must not repeat within a result.
 */
function SearchResult({
  isCurrent,
  onSelect,
  result: { category, entries },
}: SelectionProps & { isCurrent: boolean; result: SettingsSearchResult }) {
  return (
    <div className="mb-2 flex flex-col gap-(--dez-sidebar-row-gap)">
      <CategoryButton category={category} isCurrent={isCurrent} onSelect={onSelect} />
      {entries.map(entry => (
        <button
          key={entry}
          type="button"
          className={cn(sidebarRowClass, sidebarMutedClass, 'h-7 font-normal text-xs')}
          title={entry}
          onClick={() => onSelect(category.id)}
        >
          <span className="truncate pl-7">{entry}</span>
        </button>
      ))}
    </div>
  )
}
