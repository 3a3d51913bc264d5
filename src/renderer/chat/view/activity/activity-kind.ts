/*
 * Sorts tool calls into a fixed set of kinds and holds the words each kind is told with. A name is
 * stripped down, then tried against an ordered list of patterns; the call's output and the tool's
 * own definition can still change the result. Two separate checks tell from the error text and the
 * state whether a call was stopped or still runs.
 */
import { getToolDefinition } from '../../../../shared/agent-tools/index.ts'
import { NOT_CHANGED_YET } from '../../../surface/agent-reads.ts'
import type { ToolPart } from '../../messages/types.ts'
import { EARLY_ENDS } from '../../run/run-events.ts'

/** What a tool call does, told from its name: every agent has its own tools. */
export type ActivityKind =
  'canvas' | 'command' | 'edit' | 'list' | 'process' | 'read' | 'search' | 'task' | 'tool' | 'web' | 'write'

/** The first that fits counts: `task_search` searches, `workspace_write_file` writes. */
const KIND_PATTERNS: readonly [RegExp, ActivityKind][] = [
  [/codexrun/, 'process'],
  [/canvas|whiteboard/, 'canvas'],
  [/bash|execcommand|shell|terminal/, 'command'],
  [/write/, 'write'],
  [/edit|filechange|patch/, 'edit'],
  [/^ls$|listfolder|read/, 'read'],
  [/list$/, 'list'],
  [/glob|grep|search/, 'search'],
  [/browser|web/, 'web'],
  [/task|todo/, 'task'],
]

/**
 * `workspace_write_file` becomes `workspacewritefile`, so the patterns need no capitals or
 * separators. A name without Latin letters or digits becomes empty and ends as `tool`.
 */
export function normalizedToolName({ toolName }: Pick<ToolPart, 'toolName'>): string {
  return toolName.toLowerCase().replace(/[^a-z0-9]+/g, '')
}

/** What has only read, or was only told what stands there, has updated and written nothing. */
export function toolActivityKind(part: Pick<ToolPart, 'output' | 'toolName'>): ActivityKind {
  const name = normalizedToolName(part)
  const kind = KIND_PATTERNS.find(([pattern]) => pattern.test(name))?.[1] ?? 'tool'
  // Comes before the canvas check and overrides the pattern: with this output a write counts as
  // `read`, and every other kind, `edit` included, as `tool`.
  if (part.output === NOT_CHANGED_YET) return kind === 'write' ? 'read' : 'tool'
  // The definition is looked up by the raw name, not the normalized one. Without a definition the
  // call stays `canvas`.
  return kind === 'canvas' && getToolDefinition(part.toolName)?.annotations.readOnlyHint ? 'tool' : kind
}

/**
 * `item` goes with a count of exactly one, `items` with any other, zero included.
 */
interface ActivityLabels {
  pending: string
  complete: string
  item: string
  items: string
  group: string
}

/**
 * All five are plain strings, so a swapped pair would pass the type check.
 */
const labels = (pending: string, complete: string, item: string, items: string, group: string) => ({
  pending,
  complete,
  item,
  items,
  group,
})

export const ACTIVITY_LABELS: Record<ActivityKind, ActivityLabels> = {
  canvas: labels('Updating', 'Updated', 'canvas action', 'canvas actions', 'Canvas'),
  command: labels('Running', 'Ran', 'command', 'commands', 'Commands'),
  edit: labels('Editing', 'Edited', 'file', 'files', 'File edits'),
  list: labels('Reading', 'Read', 'list', 'lists', 'Lists'),
  process: labels('Processing', 'Finished', 'task', 'tasks', 'Processing'),
  read: labels('Reading', 'Read', 'file', 'files', 'File reads'),
  search: labels('Searching', 'Searched', 'query', 'queries', 'Search'),
  task: labels('Updating', 'Updated', 'task', 'tasks', 'Tasks'),
  tool: labels('Calling', 'Called', 'tool', 'tools', 'Tools'),
  web: labels('Browsing', 'Visited', 'page', 'pages', 'Web'),
  write: labels('Writing', 'Wrote', 'file', 'files', 'File writes'),
}

/** Cut off by the user, with the answer that it was for. */
export function isStoppedCall({ errorText }: Pick<ToolPart, 'errorText'>): boolean {
  return EARLY_ENDS.some(({ toolCall }) => toolCall === errorText)
}

export function isToolPartActive({ state }: Pick<ToolPart, 'state'>): boolean {
  return state === 'input-available'
}
