import { useState } from 'react'
import {
  allSearchSources,
  defaultSearchSourceIds,
  removeCustomSearchSource,
  saveDefaultSearchSources,
  type WebSearchSource,
} from '../tasks/web-search-sources.ts'

const FALLBACK = ['google']

const orFallback = (ids: readonly string[]) => (ids.length > 0 ? ids : FALLBACK)

/** The names of the first two sources, and how many more there are. */
export function sourcesLabel(sources: readonly WebSearchSource[], ids: readonly string[]): string {
  const labels = ids.flatMap(id => sources.find(source => source.id === id)?.label ?? [])
  if (labels.length === 0) return 'Google'
  const more = labels.length > 2 ? ` +${labels.length - 2}` : ''
  return labels.slice(0, 2).join('、') + more
}

export const isSameChoice = (a: readonly string[], b: readonly string[]): boolean =>
  a.length === b.length && a.every(id => b.includes(id))

/** Where a search goes now, and where it goes the next time. */
export function useWebSources() {
  const [sources, setSources] = useState(allSearchSources)
  const [saved, setSaved] = useState<readonly string[]>(defaultSearchSourceIds)
  const [chosen, setChosen] = useState(saved)

  return {
    chosen,
    sources,
    isDefault: isSameChoice(chosen, saved),
    add(source: WebSearchSource) {
      setSources(allSearchSources())
      setChosen([...chosen, source.id])
    },
    remove(id: string) {
      removeCustomSearchSource(id)
      setSources(allSearchSources())
      const without = (ids: readonly string[]) => orFallback(ids.filter(other => other !== id))
      setChosen(without(chosen))
      setSaved(without(saved))
      saveDefaultSearchSources(without(saved))
    },
    saveAsDefault() {
      saveDefaultSearchSources(chosen)
      setSaved(chosen)
    },
    /** One always stays chosen. */
    toggle(id: string) {
      if (!chosen.includes(id)) setChosen([...chosen, id])
      else if (chosen.length > 1) setChosen(chosen.filter(other => other !== id))
    },
  }
}

export type WebSources = ReturnType<typeof useWebSources>
