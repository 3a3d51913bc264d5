import { isTaskKind } from '../../../../shared/tasks/task-kinds.ts'
import { membersOf } from '../../../../shared/unknown-values.ts'
import type { TabKind } from '../../../../shared/workspace-record.ts'
import { TASK_KIND_LOOKS } from '../../../icons/task-kinds.ts'
import type { ToolPart } from '../../messages/types.ts'

/** A Task that a tool call has made. */
export interface CreatedTaskReceipt {
  id: string
  kind: TabKind
  title: string
}

/** The kinds that have another name here. */
const PLACE_NAMES: { readonly [Kind in TabKind]?: string } = {
  'design-system': 'Design system',
  document: 'Document',
}

/** Where a Task is found, for the line under its name. */
export function taskPlace(kind: TabKind): string {
  return `Tasks / ${PLACE_NAMES[kind] ?? TASK_KIND_LOOKS[kind].name}`
}

const CREATING_TOOLS = ['task_create', 'workspace_create_container']
const NEVER_CREATED: readonly string[] = ['new-tab', 'preview']
/** Answered before the Task exists: there is nothing to open yet. */
const PLACEHOLDER_ID = 'pending-workspace-task:'

export function createdTaskReceipt({ output, state, toolName }: ToolPart): CreatedTaskReceipt | undefined {
  if (state !== 'output-available' || !CREATING_TOOLS.includes(toolName)) return undefined
  const { id, kind, title } = readOutput(output)
  if (typeof id !== 'string' || typeof kind !== 'string' || typeof title !== 'string') return undefined
  if (!id.trim() || id.startsWith(PLACEHOLDER_ID) || !title.trim()) return undefined
  if (!isTaskKind(kind) || NEVER_CREATED.includes(kind)) return undefined
  return { id: id.trim(), kind, title: title.trim() }
}

function readOutput(output: unknown): Record<string, unknown> {
  let value = output
  if (typeof value === 'string') {
    try {
      value = JSON.parse(value)
    } catch {
      return {}
    }
  }
  return membersOf(value)
}
