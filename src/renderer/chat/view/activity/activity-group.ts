import type { ToolPart } from '../../messages/types.ts'
import {
  ACTIVITY_LABELS,
  type ActivityKind,
  isStoppedCall,
  isToolPartActive,
  toolActivityKind,
} from './activity-kind.ts'
import { resolveToolPath, toolPartFilePaths } from './tool-input.ts'

/** One line of an open group: a call, or the files that it names. */
export interface ActivityRow {
  part: ToolPart
  kind: ActivityKind
  files: readonly string[]
}

export interface ActivityGroup {
  /** Undefined when the calls do different things. */
  kind: ActivityKind | undefined
  rows: readonly ActivityRow[]
  isActive: boolean
  /** "Read 3 files", or "Reading 3 files" while one is read. */
  summary: string
  /** "File reads · 3 files", which stays calm while calls come and go. */
  runningSummary: string
}

/** A run of tool calls as it is told to the user. A file that is read again and again counts once. */
export function describeActivity(
  parts: readonly ToolPart[],
  workspacePath: string | undefined,
): ActivityGroup {
  const rows = withoutRepeatedReads(
    parts.map(part => {
      const kind = toolActivityKind(part)
      return { part, kind, files: toolPartFilePaths(part, kind) }
    }),
    workspacePath,
  )
  const kinds = new Set(parts.map(toolActivityKind))
  const [first] = kinds
  const kind = kinds.size === 1 ? first : undefined
  const isActive = parts.some(isToolPartActive)
  const count = kind === 'read' ? sum(rows, row => Math.max(1, row.files.length)) : rows.length
  return {
    kind,
    rows,
    isActive,
    summary: parts.every(isStoppedCall)
      ? `Stopped ${counted(kind ?? 'tool', rows.length)}`
      : kind
        ? kindSummary(kind, count, isActive)
        : mixedSummary(parts, isActive),
    runningSummary: kind
      ? `${ACTIVITY_LABELS[kind].group} · ${counted(kind, count)}`
      : `Activity · ${counted('tool', rows.length)}`,
  }
}

/** The latest call that reads a file tells of it; a read that is left without files goes. */
function withoutRepeatedReads(rows: ActivityRow[], workspacePath: string | undefined): ActivityRow[] {
  const placeOf = (file: string) => resolveToolPath(file, workspacePath) ?? file
  const reads = rows.filter(row => row.kind === 'read' && row.files.length > 0)
  const latest = new Map(reads.flatMap(row => row.files.map(file => [placeOf(file), row])))
  return rows.flatMap(row => {
    if (!reads.includes(row)) return [row]
    const places = new Set<string>()
    const files = row.files.filter(file => {
      const place = placeOf(file)
      const isRepeated = latest.get(place) !== row || places.has(place)
      places.add(place)
      return !isRepeated
    })
    return files.length > 0 ? [{ ...row, files }] : []
  })
}

const sum = <Item>(items: readonly Item[], value: (item: Item) => number) =>
  items.reduce((total, item) => total + value(item), 0)

function counted(kind: ActivityKind, count: number): string {
  const { item, items } = ACTIVITY_LABELS[kind]
  return `${count} ${count === 1 ? item : items}`
}

function kindSummary(kind: ActivityKind, count: number, isActive: boolean): string {
  const { complete, pending } = ACTIVITY_LABELS[kind]
  return `${isActive ? pending : complete} ${counted(kind, count)}`
}

function mixedSummary(parts: readonly ToolPart[], isActive: boolean): string {
  if (isActive) return `Calling ${counted('tool', parts.length)}`
  const texts = parts.map(part => {
    const { complete, items } = ACTIVITY_LABELS[toolActivityKind(part)]
    return `${complete} ${items}`
  })
  return [...new Set(texts)].join(' · ')
}
