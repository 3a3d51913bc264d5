import { z } from 'zod'
import { AGENT_DRIVER_IDS, REASONING_EFFORTS } from './agent-drivers.ts'
import { TAB_KINDS, type TabKind, WORKSPACE_FILE_TYPES, type WorkspaceFileType } from './tasks/task-kinds.ts'
import { isTerminalLayout, type TerminalLayout, terminalLayoutSessionIds } from './terminal-layout.ts'

/** The records of one project as they cross the RPC channel. Unknown fields are dropped, not refused. */

export { TAB_KINDS, type TabKind, WORKSPACE_FILE_TYPES, type WorkspaceFileType }

export const ASSET_ID_PATTERN = /^sha256-[0-9a-f]{64}$/
export const ASSET_KINDS = ['image', 'video', 'audio', 'file'] as const
/** The largest asset that a page handles as a whole. Larger files travel by path. */
export const MAX_ASSET_BYTES = 150 * 1024 * 1024

export const SessionAssetSchema = z.object({
  assetRef: z.string().regex(ASSET_ID_PATTERN),
  fileName: z.string().min(1).max(255),
  kind: z.enum(ASSET_KINDS),
  mediaType: z.string().min(1),
  size: z.int().min(0),
})
export type SessionAsset = z.infer<typeof SessionAssetSchema>

const isoDateTime = z.iso.datetime({ offset: true })

/** The fields that only Tasks of one kind have. */
const FIELDS_OF_ONE_KIND = {
  browserPageTitle: 'browser',
  browserTitleMode: 'browser',
  terminalLayout: 'terminal',
} as const

const StorableTabSchema = z
  .object({
    id: z.string().min(1),
    kind: z.enum(TAB_KINDS),
    title: z.string(),
    projectId: z.string().optional(),
    filePath: z.string().optional(),
    fileType: z.enum(WORKSPACE_FILE_TYPES).optional(),
    sessionAsset: SessionAssetSchema.optional(),
    browserPageTitle: z.string().max(320).optional(),
    browserTitleMode: z.enum(['auto', 'custom']).optional(),
    terminalLayout: z.custom<TerminalLayout>(isTerminalLayout, 'Invalid terminal layout.').optional(),
    agentDriverId: z.enum(AGENT_DRIVER_IDS).optional(),
    agentInitialPrompt: z.string().optional(),
    agentInitialModel: z.string().max(128).optional(),
    agentInitialReasoningEffort: z.enum(REASONING_EFFORTS).optional(),
    scheduledTaskId: z.uuid().optional(),
    createdAt: isoDateTime.optional(),
    faviconUrl: z.url().optional(),
    url: z.string().optional(),
    pinned: z.boolean().optional(),
    status: z.enum(['exited', 'running']).optional(),
  })
  .superRefine((tab, context) => {
    for (const [field, kind] of Object.entries(FIELDS_OF_ONE_KIND)) {
      if (tab.kind === kind || tab[field as keyof typeof FIELDS_OF_ONE_KIND] === undefined) continue
      context.addIssue({ code: 'custom', message: `Only ${kind} Tasks have this field.`, path: [field] })
    }
  })

/** One Task. Fields of single kinds are optional here, so that code can spread and compare any Task. */
export interface WorkspaceTab extends z.infer<typeof StorableTabSchema> {
  /** Changes with every navigation of the page. Never stored: it means nothing after a restart. */
  browserPageReadIdentity?: string
}

export const WorkspaceTabSchema: z.ZodType<WorkspaceTab, WorkspaceTab> = StorableTabSchema

export const GROUP_ICON_NAMES = [
  'folder',
  'document',
  'book',
  'discussion',
  'code',
  'chart',
  'globe',
  'calendar',
  'sparkles',
  'design',
  'image',
  'layers',
] as const
export const GROUP_ICON_COLORS = [
  'violet',
  'blue',
  'cyan',
  'green',
  'amber',
  'orange',
  'rose',
  'slate',
] as const

export const GroupIconSchema = z.object({ name: z.enum(GROUP_ICON_NAMES), color: z.enum(GROUP_ICON_COLORS) })
export type GroupIcon = z.infer<typeof GroupIconSchema>

export const TaskGroupSchema = z.object({
  id: z.string().min(1),
  title: z.string(),
  tabIds: z.array(z.string().min(1)),
  projectId: z.string().min(1).optional(),
  createdAt: isoDateTime.optional(),
  pinned: z.boolean().optional(),
  icon: GroupIconSchema.optional(),
  reservedForAgentTabId: z.string().min(1).optional(),
  labelState: z.enum(['pending', 'generated', 'manual']).optional(),
  labelResourceIds: z.array(z.string().min(1)).optional(),
  labelSessionKey: z.string().optional(),
  labelBrowserTitleKey: z.string().optional(),
  labelCheckedAt: z.number().min(0).optional(),
})
export type TaskGroup = z.infer<typeof TaskGroupSchema>

export const ClosedDraftSchema: z.ZodType<ClosedDraft, ClosedDraft> = z
  .object({
    closedAt: isoDateTime,
    expiresAt: isoDateTime,
    groupId: z.string().optional(),
    tab: WorkspaceTabSchema.optional(),
    groupSnapshot: TaskGroupSchema.optional(),
    tabs: z.array(WorkspaceTabSchema).optional(),
  })
  .refine(
    draft => draft.tab !== undefined || (draft.groupSnapshot !== undefined && draft.tabs !== undefined),
    {
      message: 'A closed history item must contain a tab or a group snapshot.',
    },
  )
/** A closed Task (`tab`, in `groupId` if it was grouped) or a closed group (`groupSnapshot` with `tabs`). */
export interface ClosedDraft {
  closedAt: string
  expiresAt: string
  groupId?: string
  tab?: WorkspaceTab
  groupSnapshot?: TaskGroup
  tabs?: WorkspaceTab[]
}

export const WorkspaceRecordSchema: z.ZodType<WorkspaceRecord, WorkspaceRecord> = z.object({
  schemaVersion: z.literal(1),
  activeTabId: z.string().nullable(),
  activeGroupId: z.string().min(1).optional(),
  tabs: z.array(WorkspaceTabSchema).optional(),
  groups: z.array(TaskGroupSchema).optional(),
  closedDrafts: z.array(ClosedDraftSchema).optional(),
  layout: z.record(z.string(), z.unknown()),
})
export interface WorkspaceRecord {
  schemaVersion: 1
  activeTabId: string | null
  activeGroupId?: string
  tabs?: WorkspaceTab[]
  groups?: TaskGroup[]
  closedDrafts?: ClosedDraft[]
  /** Owned by the page: sidebar section, Task order, pinned files. */
  layout: Record<string, unknown>
}

export const ProjectRecordSchema = z.object({
  id: z.string().min(1),
  title: z.string(),
  customName: z.string().nullable().optional(),
  workspacePath: z.string().optional(),
  lastOpenedAt: z.string().optional(),
  updatedAt: z.string().optional(),
  previewUpdatedAt: z.string().optional(),
  previewUrl: z.string().optional(),
  /** The folder lies in the application's own folder under the user's documents. */
  managed: z.boolean().optional(),
  available: z.boolean().optional(),
  unavailableReason: z.literal('permission-denied').optional(),
})
export type ProjectRecord = z.infer<typeof ProjectRecordSchema>

/** The Tasks that a closed draft would bring back. */
export function closedDraftTabs(draft: ClosedDraft): WorkspaceTab[] {
  return draft.tabs ?? (draft.tab ? [draft.tab] : [])
}

/** The drafts after a change of their Tasks. */
export function changeClosedTasks(
  drafts: readonly ClosedDraft[],
  change: (tabs: WorkspaceTab[]) => WorkspaceTab[],
): ClosedDraft[] {
  return drafts.map(draft => {
    const tabs = change(closedDraftTabs(draft))
    return draft.tabs ? { ...draft, tabs } : { ...draft, tab: tabs[0] }
  })
}

export function closedDraftKey(draft: ClosedDraft): string | undefined {
  return draft.groupSnapshot ? `group:${draft.groupSnapshot.id}` : draft.tab?.id
}

/** The ids of all shells that these Tasks own. They are global to the process, so no two may be equal. */
export function terminalSessionIds(tabs: readonly WorkspaceTab[]): string[] {
  return tabs
    .filter(tab => tab.kind === 'terminal')
    .flatMap(tab => (tab.terminalLayout ? terminalLayoutSessionIds(tab.terminalLayout) : [tab.id]))
}
