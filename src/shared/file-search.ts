import { sortTreeEntries } from './entry-names.ts'
import { ancestorDirectoryPaths, lastPathSegment, withoutTrailingSeparators } from './file-paths.ts'
import { displayNameWithoutExtension } from './file-types.ts'
import type { WorkspaceTreeEntry } from './workspace-tree.ts'

/** How lists of Tasks and files are searched by what the user types. */

/** Full-width letters, capitals and either kind of slash make no difference. */
export function normalizeGlobalSearchText(text: string): string {
  return text.normalize('NFKC').toLowerCase().replaceAll('\\', '/')
}

export interface SearchText {
  detail?: string
  title: string
}

function matchScore(title: string, detail: string, query: string, terms: string[]): number | undefined {
  if (!terms.every(term => title.includes(term) || detail.includes(term))) return undefined
  if (title === query) return 4
  if (title.startsWith(query)) return 3
  if (title.includes(query)) return 2
  return terms.every(term => title.includes(term)) ? 1 : 0
}

/** The items in which every word of the query occurs, best first; equally good ones keep their order. */
export function rankSearchMatches<Item>(
  items: readonly Item[],
  query: string,
  searchText: (item: Item) => SearchText,
): Item[] {
  const wanted = normalizeGlobalSearchText(query).trim()
  if (wanted === '') return [...items]
  const terms = wanted.split(/\s+/)
  const matches = items.flatMap(item => {
    const { detail = '', title } = searchText(item)
    const score = matchScore(
      normalizeGlobalSearchText(title),
      normalizeGlobalSearchText(detail),
      wanted,
      terms,
    )
    return score === undefined ? [] : [{ item, score }]
  })
  return matches.sort((a, b) => b.score - a.score).map(({ item }) => item)
}

/** The path inside the project folder; for a file outside of it the bare name. */
export function relativeFilePathLabel(filePath: string, rootPath: string): string {
  const root = `${withoutTrailingSeparators(rootPath).replaceAll('\\', '/')}/`
  const path = filePath.replaceAll('\\', '/')
  return path.startsWith(root) ? path.slice(root.length) : path.slice(path.lastIndexOf('/') + 1)
}

/** Without a project folder, files are found by their own name alone. */
export function searchWorkspaceFiles(
  entries: readonly WorkspaceTreeEntry[],
  query: string,
  workspacePath?: string,
): WorkspaceTreeEntry[] {
  return rankSearchMatches(entries, query, entry => ({
    title: displayNameWithoutExtension(entry.name, entry.fileType),
    detail: workspacePath === undefined ? entry.name : relativeFilePathLabel(entry.path, workspacePath),
  }))
}

/** Puts a flat list of files back into their folders. Files outside the root are left out. */
export function buildFileTreeFromPaths(
  files: readonly WorkspaceTreeEntry[],
  rootPath: string,
): WorkspaceTreeEntry {
  const path = withoutTrailingSeparators(rootPath)
  const root: WorkspaceTreeEntry = { kind: 'directory', name: lastPathSegment(rootPath), path }
  const contents = new Map<string, WorkspaceTreeEntry[]>([[path, []]])
  for (const file of files) {
    if (!file.path.startsWith(path) || !/^[\\/]/.test(file.path.slice(path.length))) continue
    let siblings = contents.get(path)!
    for (const folder of ancestorDirectoryPaths(path, file.path)) {
      let inside = contents.get(folder)
      if (!inside) {
        inside = []
        contents.set(folder, inside)
        siblings.push({ kind: 'directory', name: lastPathSegment(folder), path: folder })
      }
      siblings = inside
    }
    siblings.push(file)
  }
  const withContents = (entry: WorkspaceTreeEntry): WorkspaceTreeEntry =>
    entry.kind === 'file'
      ? entry
      : { ...entry, children: sortTreeEntries(contents.get(entry.path) ?? []).map(withContents) }
  return withContents(root)
}
