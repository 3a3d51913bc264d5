import { type LucideIcon, SquarePlusIcon } from 'lucide-react'
import type { TabKind, WorkspaceFileType } from '../../shared/workspace-record.ts'
import { LINE_ICONS, tabKindIconColorClass } from './file-icon.ts'

/** What each kind of Task looks like and is called. */

export const SURFACE_KIND_META: Record<TabKind, LucideIcon> = {
  agent: LINE_ICONS.agent,
  browser: LINE_ICONS.browser,
  canvas: LINE_ICONS.canvas,
  'design-system': LINE_ICONS.designSystem,
  document: LINE_ICONS.document,
  'multi-table': LINE_ICONS.table,
  'new-tab': SquarePlusIcon,
  preview: LINE_ICONS.preview,
  terminal: LINE_ICONS.terminal,
}

export function isSurfaceKind(kind: string): kind is TabKind {
  return Object.hasOwn(SURFACE_KIND_META, kind)
}

export interface TabKindSidebarMeta {
  icon: LucideIcon
  colorClassName: string | undefined
  label: string
  /** Which glyph the sidebar's own icon set has for the kind. */
  sidebarIcon?: 'browser' | 'canvas' | 'database' | 'document' | 'new-tab' | 'terminal'
}

function meta(
  kind: TabKind,
  label: string,
  sidebarIcon?: TabKindSidebarMeta['sidebarIcon'],
  colorClassName = tabKindIconColorClass(kind),
): TabKindSidebarMeta {
  return { icon: SURFACE_KIND_META[kind], colorClassName, label, sidebarIcon }
}

export const TAB_KIND_SIDEBAR_META: Record<TabKind, TabKindSidebarMeta> = {
  agent: meta('agent', 'New Chat'),
  browser: meta('browser', 'Browser', 'browser', 'text-blue'),
  canvas: meta('canvas', 'New Canvas', 'canvas'),
  'design-system': meta('design-system', 'Design System'),
  document: meta('document', 'New Note', 'document'),
  'multi-table': meta('multi-table', 'New Database', 'database'),
  'new-tab': meta('new-tab', '新标签页', 'new-tab'),
  preview: meta('preview', '文件预览'),
  terminal: meta('terminal', 'New Terminal', 'terminal'),
}

/** A kind's label and the next number; notes are all "Untitled" until they are given a title. */
export function defaultTaskTitle(kind: TabKind, existingOfKind: number): string {
  return kind === 'document' ? 'Untitled' : numberedTaskTitle(kind, existingOfKind)
}

export function numberedTaskTitle(kind: TabKind, existingOfKind: number): string {
  return `${TAB_KIND_SIDEBAR_META[kind].label} ${existingOfKind + 1}`
}

export interface NewTaskMenuItem {
  kind: TabKind
  icon: LucideIcon
  label: string
}

const item = (kind: TabKind, label = TAB_KIND_SIDEBAR_META[kind].label): NewTaskMenuItem => ({
  kind,
  icon: SURFACE_KIND_META[kind],
  label,
})
const chat = [item('agent')]
const fileBacked = [item('document'), item('canvas'), item('multi-table')]
const tools = [item('browser', 'New Browser'), item('terminal')]

export const NEW_TASK_MENU_ITEMS = {
  all: [...chat, ...fileBacked, ...tools],
  content: [...chat, ...fileBacked],
  chat,
  fileBacked,
  tools,
  files: [
    { fileType: 'document', icon: LINE_ICONS.document, label: 'New Note' },
    { fileType: 'canvas', icon: LINE_ICONS.canvas, label: 'New Canvas' },
    { fileType: 'table', icon: LINE_ICONS.table, label: 'New Database' },
  ] satisfies { fileType: WorkspaceFileType; icon: LucideIcon; label: string }[],
}

/** The title that a group gets before anyone knows what it is about. */
export const NEW_TASK_GROUP_TITLE = 'New Task group'
