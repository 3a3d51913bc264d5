import type { TabKind } from '../../shared/workspace-record.ts'

const LABELS: Record<TabKind, string> = {
  agent: 'Chat',
  browser: 'Browser',
  canvas: 'Canvas',
  'design-system': 'Design System',
  document: 'Note',
  'multi-table': 'Database',
  'new-tab': 'New Tab',
  preview: 'File Preview',
  terminal: 'Terminal',
}

/** What a Task is called in a list of results. */
export function taskKindLabel(kind: TabKind): string {
  return LABELS[kind] ?? 'Task'
}
