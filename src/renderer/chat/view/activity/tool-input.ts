/*
 * Reads titles and file paths out of tool inputs whose shape differs from agent to agent. An input
 * first becomes a list of candidate records, the outer one before those it wraps, and the readers
 * then try known keys on them in a fixed order. Titles fall back to a set text for the kind, while
 * paths are gathered from every candidate. Relative paths are joined to the workspace in a
 * separate step, so the gathered ones are still as the agent wrote them.
 */
import { withoutTrailingSeparators } from '../../../../shared/file-paths.ts'
import { isRecord } from '../../../../shared/unknown-values.ts'
import type { ToolPart } from '../../messages/types.ts'
import { type ActivityKind, normalizedToolName } from './activity-kind.ts'

/** What a tool call is about, found in its input: every agent names things in its own way. */

type Fields = Readonly<Record<string, unknown>>

/**
 * Text that holds no record is kept under `value`: `ls -la` gives `{ value: 'ls -la' }`, and so
 * does JSON such as `42`. Several title key lists name `value` for this reason.
 */
function parseFields(value: unknown): Fields | undefined {
  if (typeof value !== 'string') return isRecord(value) ? value : undefined
  try {
    const parsed: unknown = JSON.parse(value)
    if (isRecord(parsed)) return parsed
  } catch {
    // Plain text is the one value of such a call.
  }
  return { value }
}

/** The input itself, then what some agents wrap it in. */
export function toolInputCandidates(value: unknown): Fields[] {
  // Wrappers are looked up in the outer record only, so one inside another isn't opened.
  const fields = parseFields(value)
  if (!fields) return []
  const wrapped = ['arguments', 'input', 'request'].map(key => parseFields(fields[key]))
  return [fields, ...wrapped.filter(inner => inner !== undefined)]
}

/**
 * The order of `keys` decides, not that of the record. Blank text is passed over, but `0` and
 * `false` count and come back as text.
 */
function firstValue(fields: Fields, keys: readonly string[]): string | undefined {
  for (const key of keys) {
    const value = fields[key]
    if (typeof value === 'string' && value.trim()) return value.trim()
    if (typeof value === 'number' || typeof value === 'boolean') return String(value)
  }
  return undefined
}

const FILE_KEYS = ['file_path', 'filePath', 'path', 'target_file', 'targetFile']
const FILE_LIST_KEYS = ['file_paths', 'filePaths', 'paths']

/**
 * Earlier keys win. `list` has none, so such a call gets its title only from `part.title`.
 */
const TITLE_KEYS: Record<ActivityKind, readonly string[]> = {
  canvas: ['action', 'operation', 'type', 'name'],
  command: ['command', 'cmd', 'script', 'value'],
  edit: [...FILE_KEYS, 'cwd', 'value'],
  list: [],
  process: ['message', 'status', 'name'],
  read: [...FILE_KEYS, 'cwd', 'value'],
  search: ['query', 'pattern', 'search_query', 'q'],
  task: ['title', 'task', 'step', 'name'],
  tool: ['name', 'title', 'label', 'description', 'value'],
  web: ['url', 'href', 'ref_id', 'location'],
  write: [...FILE_KEYS, 'cwd', 'value'],
}

export function toolActivityTitle(part: ToolPart, kind: ActivityKind): string | undefined {
  if (part.title?.trim()) return part.title.trim()
  const candidates = toolInputCandidates(part.input)
  // Added last, so a query in the input wins over one that only the result names.
  if (kind === 'search' && part.state === 'output-available') {
    candidates.push(...toolInputCandidates(part.output))
  }
  const values = (read: (fields: Fields) => string | undefined) =>
    candidates.map(read).find(value => value !== undefined)
  // `search_query` may be a text or a list: a text is caught by the title keys, a list only by
  // `joinedQueries`.
  return (
    values(fields => firstValue(fields, TITLE_KEYS[kind])) ??
    (kind === 'search' ? values(joinedQueries) : undefined)
  )
}

/**
 * The first list that yields a query wins; `[{ q: 'a' }, 'b']` gives `a · b`.
 */
function joinedQueries(fields: Fields): string | undefined {
  for (const list of [fields.queries, fields.search_query]) {
    const queries = Array.isArray(list) ? list.flatMap(queryOf) : []
    if (queries.length > 0) return queries.join(' · ')
  }
  return undefined
}

function queryOf(entry: unknown): string[] {
  // `query` is read only when `q` is null or undefined; a blank `q` drops the entry.
  const query = typeof entry === 'string' ? entry : isRecord(entry) ? (entry.q ?? entry.query) : undefined
  return typeof query === 'string' && query.trim() ? [query.trim()] : []
}

const FALLBACK_TARGETS: Partial<Record<ActivityKind, string>> = {
  command: 'Command unavailable',
  read: 'Files',
  search: 'the web',
  web: 'Page unavailable',
}

export function toolActivityTarget(part: ToolPart, kind: ActivityKind): string {
  return toolActivityTitle(part, kind) ?? FALLBACK_TARGETS[kind] ?? 'Activity'
}

/** The files that a call reads or changes, each once. */
export function toolPartFilePaths(part: ToolPart, kind: ActivityKind): string[] {
  if (kind !== 'edit' && kind !== 'read' && kind !== 'write') return []
  // These count as `read`, but their path names a folder, which must not be counted as a file.
  if (kind === 'read' && /^ls$|listfolder/.test(normalizedToolName(part))) return []
  // `flatMap` opens the lists and keeps a lone text under a list key as one path. Values that
  // aren't text drop out below, where repeats are compared as trimmed text: `a.ts` and `./a.ts`
  // stay two.
  const paths = toolInputCandidates(part.input).flatMap(fields => [
    ...FILE_KEYS.map(key => fields[key]),
    ...FILE_LIST_KEYS.flatMap(key => fields[key]),
    ...(Array.isArray(fields.changes) ? fields.changes.map(change => change?.path) : []),
  ])
  return [...new Set(paths.flatMap(path => (typeof path === 'string' && path.trim() ? [path.trim()] : [])))]
}

/** Undefined where the path can't be trusted to mean one place in the project. */
export function resolveToolPath(target: string, workspacePath: string | undefined): string | undefined {
  // Matches `..` only as a whole segment, so `a..b` passes. It comes first, so an absolute path
  // with such a segment is refused too.
  if (/(?:^|[\\/])\.\.(?:[\\/]|$)/.test(target)) return undefined
  if (/^(?:\/|\\\\|[a-z]:[\\/])/i.test(target)) return target
  if (workspacePath === undefined) return undefined
  // `/work` and `./src/a.ts` give `/work/src/a.ts`.
  const separator = workspacePath.includes('\\') ? '\\' : '/'
  return withoutTrailingSeparators(workspacePath) + separator + target.replace(/^\.[\\/]/, '')
}
