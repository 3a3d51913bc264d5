import { useEffect, useState } from 'react'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { useFileIndex } from '../files/file-index.ts'
import { matchingFiles } from './suggestions.ts'

const PAUSE_MS = 80
const NONE: readonly WorkspaceTreeEntry[] = []

/** The project's files that fit the query, a moment after the last key. None for another query than the given one. */
export function useFileMatches(query: string, workspacePath: string): readonly WorkspaceTreeEntry[] {
  const files = useFileIndex(workspacePath, query !== '')
  const [found, setFound] = useState({ files: NONE, query: '' })
  useEffect(() => {
    if (query === '' || !files) return
    const timer = setTimeout(() => setFound({ files: matchingFiles(files, query), query }), PAUSE_MS)
    return () => clearTimeout(timer)
  }, [files, query])
  return found.query === query ? found.files : NONE
}
