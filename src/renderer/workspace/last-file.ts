import { isPathInsideRoot } from '../../shared/file-paths.ts'
import { keptValue } from '../base/kept-value.ts'
import { type CanvasSearch, parseCanvasSearch } from './canvas-search.ts'

/*
 * The file that was last looked at in each project, which is open again after a restart. This machine keeps it: the
 * folder may come from a stranger, whose files open only when somebody asks for them.
 */

const MOST_PROJECTS = 50

const keptSearches = keptValue<Readonly<Record<string, CanvasSearch>>>('corvana:last-files', searchesOf, {})

function searchesOf(stored: unknown): Record<string, CanvasSearch> | undefined {
  if (typeof stored !== 'object' || stored === null) return undefined
  return Object.fromEntries(
    Object.entries(stored).map(([projectId, search]) => [projectId, parseCanvasSearch(search ?? {})]),
  )
}

/** What shows the file, if there is one in the project's folder. */
export function lastFileSearch(projectId: string, rootPath: string): CanvasSearch | undefined {
  const search = keptSearches.read()[projectId]
  const isThere = search?.previewFilePath && isPathInsideRoot(rootPath, search.previewFilePath)
  return isThere ? search : undefined
}

/** Without a file it forgets the one before. */
export function keepLastFile(projectId: string, search: CanvasSearch): void {
  const { [projectId]: before, ...others } = keptSearches.read()
  if (before?.previewFilePath === search.previewFilePath) return
  const newest = search.previewFilePath ? [[projectId, search] as const] : []
  keptSearches.write(Object.fromEntries([...Object.entries(others), ...newest].slice(-MOST_PROJECTS)))
}
