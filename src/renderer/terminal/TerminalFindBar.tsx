import { useEffect, useRef, useState } from 'react'
import { FindBar } from '../surface/FindBar.tsx'
import type { SearchResult, TerminalSearch } from './terminal-search.ts'

/** Letters that are typed in one go don't wait for a search of a hundred thousand lines each. */
const SEARCH_AFTER_MS = 80

export interface TerminalFindBarProps {
  /** Another number each time that the user asks for the bar. */
  request: number
  search: TerminalSearch
  onClose: () => void
}

/** Finds a text in a terminal, from its end upwards: what matters was written last. */
export function TerminalFindBar({ onClose, request, search }: TerminalFindBarProps) {
  const [query, setQuery] = useState('')
  const [result, setResult] = useState<SearchResult>({ count: 0, index: 0 })
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(
    () => () => {
      clearTimeout(waiting.current)
      search.end()
    },
    [search],
  )
  const find = (text: string) => {
    waiting.current = undefined
    setResult(search.find(text))
  }
  const step = (by: 1 | -1) => {
    if (!waiting.current) {
      setResult(search.step(by))
      return
    }
    clearTimeout(waiting.current)
    find(query)
  }
  return (
    <FindBar
      {...result}
      fromEnd
      label="Find in terminal"
      query={query}
      request={request}
      onClose={onClose}
      onQuery={text => {
        setQuery(text)
        clearTimeout(waiting.current)
        waiting.current = setTimeout(() => find(text), SEARCH_AFTER_MS)
      }}
      onStep={step}
    />
  )
}
