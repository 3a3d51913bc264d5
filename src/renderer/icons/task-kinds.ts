import { type LucideIcon, SquarePlusIcon } from 'lucide-react'
import { type CreatableKind, DRAFTABLE_KINDS, TASK_KINDS, TOOL_KINDS } from '../../shared/tasks/task-kinds.ts'
import type { TabKind } from '../../shared/workspace-record.ts'
import { LINE_ICONS } from './line-icons.ts'

/** What a kind of Task looks like and is called. What it can do is in `shared/tasks/task-kinds.ts`. */
export interface TaskKindLook {
  icon: LucideIcon
  name: string
  /** A new one is called this and a number. */
  newTitle: string
  /** In lists the file that it shows, or may come to show, gives the icon. */
  isNamedLikeFile?: true
}

export const TASK_KIND_LOOKS: Record<TabKind, TaskKindLook> = {
  agent: { icon: LINE_ICONS.agent, name: 'Chat', newTitle: 'New Chat' },
  document: { icon: LINE_ICONS.document, name: 'Note', newTitle: 'New Note' },
  canvas: { icon: LINE_ICONS.canvas, name: 'Canvas', newTitle: 'New Canvas' },
  'multi-table': { icon: LINE_ICONS.table, name: 'Database', newTitle: 'New Database' },
  browser: { icon: LINE_ICONS.browser, name: 'Browser', newTitle: 'Browser' },
  terminal: { icon: LINE_ICONS.terminal, name: 'Terminal', newTitle: 'New Terminal' },
  'design-system': { icon: LINE_ICONS.designSystem, name: 'Design System', newTitle: 'Design System' },
  preview: { icon: LINE_ICONS.preview, name: 'File Preview', newTitle: '文件预览', isNamedLikeFile: true },
  'new-tab': { icon: SquarePlusIcon, name: 'New Tab', newTitle: '新标签页', isNamedLikeFile: true },
}

/** A kind's title and the next number; notes are all "Untitled" until they are given a title. */
export function defaultTaskTitle(kind: TabKind, existingOfKind: number): string {
  return kind === 'document' ? 'Untitled' : numberedTaskTitle(kind, existingOfKind)
}

export function numberedTaskTitle(kind: TabKind, existingOfKind: number): string {
  return `${TASK_KIND_LOOKS[kind].newTitle} ${existingOfKind + 1}`
}

export interface NewTaskMenuItem {
  kind: CreatableKind
  icon: LucideIcon
  label: string
}

const item = (kind: CreatableKind): NewTaskMenuItem => ({
  kind,
  icon: TASK_KIND_LOOKS[kind].icon,
  label: TASK_KINDS[kind].createLabel!,
})
const chat = [item('agent')]
const fileBacked = DRAFTABLE_KINDS.map(item)

export const NEW_TASK_MENU_ITEMS = {
  content: [...chat, ...fileBacked],
  chat,
  fileBacked,
  tools: TOOL_KINDS.map(item),
  files: DRAFTABLE_KINDS.map(kind => ({ ...item(kind), fileType: TASK_KINDS[kind].file!.type })),
}

/** The title that a group gets before anyone knows what it is about. */
export const NEW_TASK_GROUP_TITLE = 'New Task group'
