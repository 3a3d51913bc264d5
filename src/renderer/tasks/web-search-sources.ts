import { keptValue } from '../base/kept-value.ts'

/** Where a web search goes: nine built-in engines, and sources that the user adds by an address with a gap. */

export interface WebSearchSource {
  id: string
  label: string
  /** The address of the results page for a query as typed. */
  url: (query: string) => string
  isCustom?: true
}

interface CustomWebSearchSource {
  id: string
  label: string
  urlTemplate: string
}

export const SEARCH_QUERY_PLACEHOLDER = '{{query}}'
export const WEB_SEARCH_STORAGE_KEYS = {
  custom: 'corvana:custom-web-search-sources',
  defaults: 'corvana:web-search-default-sources',
} as const

const DEFAULT_SOURCE_ID = 'google'
const CUSTOM_ID_PREFIX = 'custom-'
const MAX_LABEL_LENGTH = 48
const MAX_TITLE_LENGTH = 48

function builtIn(id: string, label: string, address: string): WebSearchSource {
  return { id, label, url: query => address + encodeURIComponent(query.trim()) }
}

export const WEB_SEARCH_SOURCES: readonly WebSearchSource[] = [
  builtIn('google', 'Google', 'https://www.google.com/search?q='),
  builtIn('youtube', 'YouTube', 'https://www.youtube.com/results?search_query='),
  {
    id: 'x',
    label: 'X',
    url: query => `https://x.com/search?q=${encodeURIComponent(query.trim())}&src=typed_query`,
  },
  builtIn('xiaohongshu', 'Xiaohongshu', 'https://www.xiaohongshu.com/search_result?keyword='),
  builtIn('zhihu', 'Zhihu', 'https://www.zhihu.com/search?type=content&q='),
  builtIn('bing', 'Bing', 'https://www.bing.com/search?q='),
  builtIn('duckduckgo', 'DuckDuckGo', 'https://duckduckgo.com/?q='),
  builtIn('baidu', 'Baidu', 'https://www.baidu.com/s?wd='),
  builtIn('yahoo', 'Yahoo', 'https://search.yahoo.com/search?p='),
]

const keptList = (key: string) =>
  keptValue<readonly unknown[]>(key, stored => (Array.isArray(stored) ? stored : undefined), [])
const keptCustomSources = keptList(WEB_SEARCH_STORAGE_KEYS.custom)
const keptDefaults = keptList(WEB_SEARCH_STORAGE_KEYS.defaults)

function isValidSearchUrlTemplate(template: string): boolean {
  const url = URL.parse(template.replaceAll(SEARCH_QUERY_PLACEHOLDER, 'query'))
  return url?.protocol === 'http:' || url?.protocol === 'https:'
}

function isValidLabel(label: string): boolean {
  const length = label.trim().length
  return length >= 1 && length <= MAX_LABEL_LENGTH
}

function isCustomSource(value: unknown): value is CustomWebSearchSource {
  if (typeof value !== 'object' || value === null) return false
  const { id, label, urlTemplate } = value as Record<string, unknown>
  return (
    typeof id === 'string' &&
    id.startsWith(CUSTOM_ID_PREFIX) &&
    typeof label === 'string' &&
    isValidLabel(label) &&
    typeof urlTemplate === 'string' &&
    urlTemplate.includes(SEARCH_QUERY_PLACEHOLDER) &&
    isValidSearchUrlTemplate(urlTemplate)
  )
}

function readCustomSources(): CustomWebSearchSource[] {
  return keptCustomSources.read().filter(isCustomSource)
}

function customSource({ id, label, urlTemplate }: CustomWebSearchSource): WebSearchSource {
  const url = (query: string) =>
    urlTemplate.replaceAll(SEARCH_QUERY_PLACEHOLDER, () => encodeURIComponent(query.trim()))
  return { id, label, url, isCustom: true }
}

export function allSearchSources(): WebSearchSource[] {
  return [...WEB_SEARCH_SOURCES, ...readCustomSources().map(customSource)]
}

function sourcesById(): Map<string, WebSearchSource> {
  return new Map(allSearchSources().map(source => [source.id, source]))
}

export function isKnownSearchSource(id: string): boolean {
  return sourcesById().has(id)
}

/** Undefined when the label or the address can't be used. */
export function addCustomSearchSource(label: string, urlTemplate: string): WebSearchSource | undefined {
  const record = {
    id: `${CUSTOM_ID_PREFIX}${Date.now()}-${Math.random().toString(36).slice(2, 8)}`,
    label: label.trim().replace(/\s+/g, ' '),
    urlTemplate: urlTemplate.trim(),
  }
  if (!isCustomSource(record)) return undefined
  keptCustomSources.write([...readCustomSources(), record])
  return customSource(record)
}

export function removeCustomSearchSource(id: string): void {
  if (!id.startsWith(CUSTOM_ID_PREFIX)) return
  keptCustomSources.write(readCustomSources().filter(source => source.id !== id))
}

function knownSources(ids: readonly unknown[]): WebSearchSource[] {
  const sources = sourcesById()
  return [...new Set(ids)].flatMap(id => (typeof id === 'string' ? (sources.get(id) ?? []) : []))
}

export function readDefaultSearchSources(): string[] | undefined {
  const known = knownSources(keptDefaults.read())
  return known.length > 0 ? known.map(source => source.id) : undefined
}

export function defaultSearchSourceIds(): string[] {
  return readDefaultSearchSources() ?? [DEFAULT_SOURCE_ID]
}

export function saveDefaultSearchSources(ids: readonly string[]): void {
  const known = knownSources(ids).map(source => source.id)
  if (known.length > 0) keptDefaults.write(known)
}

/** The results pages to open, one a source. */
export function searchUrlsForQuery(
  query: string,
  ids: readonly string[],
): { id: string; label: string; url: string }[] {
  if (!query.trim()) return []
  const known = knownSources(ids)
  const sources = known.length > 0 ? known : knownSources([DEFAULT_SOURCE_ID])
  return sources.map(({ id, label, url }) => ({ id, label, url: url(query) }))
}

/** The title of the group that the results of several sources form. */
export function searchTabTitle(query: string): string {
  const text = query.trim().replace(/\s+/g, ' ')
  return text ? `${text.slice(0, MAX_TITLE_LENGTH)} · Search` : 'New Search'
}

/** Where a browser Task starts that was given no address. */
export const DEFAULT_BROWSER_HOME_URL = 'https://www.google.com/'
