import type { ToolFamily, ToolHost, ToolSurface } from '../agent-tools/tool-surfaces.ts'

/**
 * What a kind of Task is and can do, for pages and main process alike. Its icon and names are in
 * `renderer/icons/task-kinds.ts`, its component in `renderer/shell/surfaces.ts`.
 */
export interface TaskKind {
  /** What agents are told that it is. */
  agentLabel: string
  /** How menus offer a new one. Without it neither the user nor an agent makes one: it comes about in other ways. */
  createLabel?: string
  /** Its content is a draft that only the project holds, until it is saved as a file of this type. */
  file?: { extension: string; type: string }
  /** How the project stores its content: the text of a document, or JSON when left out. */
  storedAs?: 'document'
  /** Which ones can be duplicated: all, those that only the project holds, or those made of an imported file. */
  copyable?: 'always' | 'imported' | 'unsaved'
  /** Closing asks first while work would end, or unless the draft is known to be empty. A draft always asks otherwise. */
  closesUnasked?: 'when-empty' | 'when-exited'
  /** What its editor is meant to do for agents, and the families of tools that it carries out by now. */
  tools?: { carriedOut: readonly ToolFamily[]; host: ToolHost; surface: ToolSurface }
}

/** In the order in which menus offer them. */
const KINDS = {
  agent: { agentLabel: 'Agent session', createLabel: 'New Chat' },
  document: {
    agentLabel: 'Document',
    closesUnasked: 'when-empty',
    copyable: 'unsaved',
    createLabel: 'New Note',
    file: { extension: '.md', type: 'document' },
    storedAs: 'document',
    tools: { carriedOut: ['blocknote', 'multitable'], host: 'resource-tab', surface: 'blocknote' },
  },
  canvas: {
    agentLabel: 'Canvas',
    copyable: 'unsaved',
    createLabel: 'New Canvas',
    file: { extension: '.canvas', type: 'canvas' },
    tools: {
      carriedOut: ['blocknote', 'canvas', 'mindmap', 'multitable'],
      host: 'canvas',
      surface: 'canvas',
    },
  },
  'multi-table': {
    agentLabel: 'Multi-dimensional table',
    copyable: 'unsaved',
    createLabel: 'New Database',
    file: { extension: '.table', type: 'table' },
    tools: { carriedOut: ['multitable'], host: 'resource-tab', surface: 'multitable' },
  },
  browser: {
    agentLabel: 'Browser',
    copyable: 'always',
    createLabel: 'New Browser',
    tools: { carriedOut: ['browser'], host: 'canvas', surface: 'browser' },
  },
  terminal: { agentLabel: 'Terminal', closesUnasked: 'when-exited', createLabel: 'New Terminal' },
  'design-system': { agentLabel: 'Design System' },
  preview: { agentLabel: 'File preview', copyable: 'imported' },
  'new-tab': { agentLabel: 'New tab' },
} as const satisfies Record<string, TaskKind>

type Kinds = typeof KINDS
export type TabKind = keyof Kinds
type KindWith<Ability extends keyof TaskKind> = {
  [Kind in TabKind]: Kinds[Kind] extends Record<Ability, unknown> ? Kind : never
}[TabKind]
export type CreatableKind = KindWith<'createLabel'>
export type DraftableKind = KindWith<'file'>
export type WorkspaceFileType = Kinds[DraftableKind]['file']['type']

export const TASK_KINDS: Record<TabKind, TaskKind & { file?: { type: WorkspaceFileType } }> = KINDS
export const TAB_KINDS = Object.keys(KINDS) as TabKind[]

export function isTaskKind(kind: string): kind is TabKind {
  return Object.hasOwn(KINDS, kind)
}

export function isCreatableKind(kind: TabKind): kind is CreatableKind {
  return TASK_KINDS[kind].createLabel !== undefined
}

export function isDraftableKind(kind: TabKind): kind is DraftableKind {
  return TASK_KINDS[kind].file !== undefined
}

export const CREATABLE_KINDS = TAB_KINDS.filter(isCreatableKind)
export const DRAFTABLE_KINDS = TAB_KINDS.filter(isDraftableKind)
/** What can be made new beside chats and drafts. */
export const TOOL_KINDS = CREATABLE_KINDS.filter(kind => kind !== 'agent' && !isDraftableKind(kind))

export const WORKSPACE_FILE_TYPES = DRAFTABLE_KINDS.map(kind => KINDS[kind].file.type)

export function taskKindForFileType(fileType: WorkspaceFileType): DraftableKind
export function taskKindForFileType(fileType: unknown): DraftableKind | undefined
export function taskKindForFileType(fileType: unknown): DraftableKind | undefined {
  return DRAFTABLE_KINDS.find(kind => KINDS[kind].file.type === fileType)
}
