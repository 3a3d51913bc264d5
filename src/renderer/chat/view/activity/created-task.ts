import type { TabKind } from '../../../../shared/workspace-record.ts'
import type { ToolPart } from '../../messages/types.ts'

/** A Task that a tool call has made. */
export interface CreatedTaskReceipt {
  id: string
  kind: TabKind
  title: string
}

/** Where each kind of Task is found, for the line under its name. */
export const TAB_KIND_BREADCRUMBS: Record<TabKind, string> = {
  agent: 'Tasks / Chat',
  browser: 'Tasks / Browser',
  canvas: 'Tasks / Canvas',
  'design-system': 'Tasks / Design system',
  document: 'Tasks / Document',
  'multi-table': 'Tasks / Database',
  'new-tab': 'Tasks / New tab',
  preview: 'Tasks / File',
  terminal: 'Tasks / Terminal',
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
  if (!(kind in TAB_KIND_BREADCRUMBS) || NEVER_CREATED.includes(kind)) return undefined
  return { id: id.trim(), kind: kind as TabKind, title: title.trim() }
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
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
}
