/*
 * Builds the suggestion rows from a query, the workspace's tabs and a list of files. The files are
 * matched and cut beforehand by matchingFiles, so suggestionsFor only wraps them, while it filters
 * the tabs itself.
 */
import { normalizeGlobalSearchText, searchWorkspaceFiles } from '../../shared/file-search.ts'
import { sortTasksNewestFirst } from '../../shared/tasks/task-model.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { parseTypedAddress } from './typed-address.ts'

/**
 * Tasks and files are cut separately: with a site and the web search, a list can reach 1 + 1 + 8 +
 * 8 = 18 rows.
 */
export const NEW_TASK_MAX_SUGGESTIONS = 8

export type Suggestion =
  | { kind: 'file'; file: WorkspaceTreeEntry }
  | { kind: 'search' }
  | { kind: 'site'; address: string }
  | { kind: 'task'; tab: WorkspaceTab }

/** A Task is also found by its kind. */
function matchingTasks(tabs: readonly WorkspaceTab[], query: string): WorkspaceTab[] {
  // Each term must occur, in any order and even inside a word: "canvas plan" finds a canvas titled
  // "My plan".
  const terms = normalizeGlobalSearchText(query).split(/\s+/)
  // Sorting comes before the cut, so the newest matches are the ones kept.
  return sortTasksNewestFirst(tabs)
    .filter(({ id, kind, title }) => {
      const text = normalizeGlobalSearchText(`${title} ${kind} ${id}`)
      return terms.every(term => text.includes(term))
    })
    .slice(0, NEW_TASK_MAX_SUGGESTIONS)
}

export function matchingFiles(files: readonly WorkspaceTreeEntry[], query: string): WorkspaceTreeEntry[] {
  return searchWorkspaceFiles(files, query).slice(0, NEW_TASK_MAX_SUGGESTIONS)
}

/** The rows under the search field, in their order: what Enter takes stands first. */
export function suggestionsFor(
  query: string,
  tabs: readonly WorkspaceTab[],
  files: readonly WorkspaceTreeEntry[],
): Suggestion[] {
  if (query === '') return []
  const address = parseTypedAddress(query)
  return [
    ...(address ? [{ address, kind: 'site' as const }] : []),
    { kind: 'search' },
    ...matchingTasks(tabs, query).map(tab => ({ kind: 'task' as const, tab })),
    ...files.map(file => ({ file, kind: 'file' as const })),
  ]
}
