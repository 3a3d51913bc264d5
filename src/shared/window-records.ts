import { z } from 'zod'
import { PROGRAM_AGENT_IDS } from './agent-drivers.ts'
import { DRAFTABLE_KINDS, WORKSPACE_FILE_TYPES } from './tasks/task-kinds.ts'

/**
 * The records that travel in window messages. The main process parses what a page sends with these schemas; the
 * bridge script and the pages use only their types.
 */

const text = (max: number) => z.string().max(max)
const name = (max: number) => z.string().min(1).max(max)

export const commandDialogOptionsSchema = z
  .array(z.object({ kind: z.string(), label: z.string(), description: z.string() }))
  .max(20)
export type CommandDialogOption = z.infer<typeof commandDialogOptionsSchema>[number]

export const globalTabSearchPayloadSchema = z.object({
  tabs: z
    .array(
      z.object({
        id: text(256),
        kind: text(64),
        title: text(512),
        detail: text(512).optional(),
        fileName: text(512).optional(),
        fileType: z.enum(WORKSPACE_FILE_TYPES).optional(),
        faviconUrl: text(2048)
          .regex(/^https?:/i)
          .optional(),
      }),
    )
    .max(500),
  files: z.array(z.object({ id: text(256), path: text(512), title: text(512) })).max(500),
  isFileSearchLoading: z.boolean(),
  /** What the lists answer. The user may have typed on since. */
  query: text(512).optional(),
})
export type GlobalTabSearchPayload = z.infer<typeof globalTabSearchPayloadSchema>

export const globalTabSearchSelectionSchema = z.object({
  itemType: z.enum(['file', 'group', 'tab']),
  id: name(256),
})
export type GlobalTabSearchSelection = z.infer<typeof globalTabSearchSelectionSchema>

export const IMAGE_PREVIEW_MAX_BYTES = 157_286_400

export const imagePreviewSourceSchema = z.object({
  kind: z.enum(['attachment', 'screenshot']),
  filename: text(512),
  // A data address holds a third more characters than the image has bytes.
  url: name(209_719_296).regex(/^(?:blob|data|corvana-asset):/i),
})
export type ImagePreviewSource = z.infer<typeof imagePreviewSourceSchema>
export interface ImagePreviewRequest {
  request: ImagePreviewSource
  requestId: number
}

export const imagePreviewDownloadSchema = z.object({
  action: z.literal('download'),
  requestId: z.int().positive(),
  bytes: z
    .instanceof(Uint8Array)
    .refine(bytes => bytes.byteLength >= 1 && bytes.byteLength <= IMAGE_PREVIEW_MAX_BYTES)
    .optional(),
  mediaType: text(100).optional(),
})
export type ImagePreviewDownload = z.infer<typeof imagePreviewDownloadSchema>

export const newWorkspaceDialogResultSchema = z.object({ rootPath: name(4096), name: text(255).optional() })
export type NewWorkspaceDialogResult = z.infer<typeof newWorkspaceDialogResultSchema>

export const importFileDialogRequestSchema = z.object({
  projectId: z.string().min(1),
  groupId: z.string().optional(),
  groupTitle: z.string().optional(),
})
export type ImportFileDialogRequest = z.infer<typeof importFileDialogRequestSchema>

export const importFileDialogChoiceSchema = z.discriminatedUnion('kind', [
  // Whatever is no text among the paths is dropped, not refused.
  z.object({ kind: z.literal('workspace-file'), filePaths: z.array(z.unknown()) }),
  z.object({
    kind: z.literal('external'),
    files: z.array(z.object({ fileName: z.string(), filePath: z.string() })).min(1),
  }),
])
/** What the Import file page hands the bridge script, which looks up the paths of picked files. */
export type ImportFileDialogChoice<PageFile> =
  { kind: 'workspace-file'; filePaths: string[] } | { kind: 'external'; files: PageFile[] }
export type ImportFileDialogResult = { groupId?: string; projectId: string } & (
  | { kind: 'workspace-file'; filePaths: string[] }
  | { kind: 'external'; selectionToken: string }
)

const saveToFilesTarget = { projectId: z.string().min(1), tabId: z.string().min(1), title: z.string() }
export const saveToFilesRequestSchema = z.discriminatedUnion('fileType', [
  z.object({
    fileType: z.enum(WORKSPACE_FILE_TYPES),
    fileName: z.string().optional(),
    ...saveToFilesTarget,
  }),
  z.object({ fileType: z.literal('session-asset'), fileName: z.string().min(1), ...saveToFilesTarget }),
])
export type SaveToFilesRequest = z.infer<typeof saveToFilesRequestSchema>
export interface SaveToFilesResult {
  filePath: string
  projectId: string
  tabId: string
}

/** It comes by itself: for an agent, or because something was found out. What the user types then is no answer. */
const isUnasked = z.boolean().optional()

export const workspaceCloseDialogRequestSchema = z.looseObject({
  kind: z.enum([
    'agent-archive',
    'clear-all',
    'directory',
    'file',
    'file-tab',
    'group',
    'session-draft',
    'terminal',
  ]),
  title: text(512),
  count: z.int().min(2).optional(),
  isUnasked,
  tabKind: z.enum(DRAFTABLE_KINDS).optional(),
})
export type WorkspaceCloseDialogRequest = z.infer<typeof workspaceCloseDialogRequestSchema>
export const workspaceCloseDialogAnswerSchema = z.enum(['cancel', 'delete'])
export type WorkspaceCloseDialogAnswer = z.infer<typeof workspaceCloseDialogAnswerSchema>

const ownerId = name(128)
export const agentReadinessDialogRequestSchema = z.object({
  ownerId,
  driverId: z.enum(PROGRAM_AGENT_IDS),
  state: z.enum([
    'checking',
    'notInstalled',
    'upgradeRequired',
    'loginRequired',
    'loggingIn',
    'checkFailed',
    'ready',
  ]),
  detail: text(512).optional(),
  link: text(2048).optional(),
  version: text(128).optional(),
  canConfigure: z.boolean(),
  isUnasked,
})
export type AgentReadinessDialogRequest = z.infer<typeof agentReadinessDialogRequestSchema>
export const agentReadinessDialogActionSchema = z.object({
  ownerId,
  action: z.enum(['dismiss', 'refresh', 'login', 'cancel', 'configure', 'openSetupGuide']),
})
export type AgentReadinessDialogAction = z.infer<typeof agentReadinessDialogActionSchema>

const contentPixels = z.number().min(0).max(10_000)
/** `entry` belongs to the page: the sidebar row, Task or file that the menu is about. */
export const workspaceContextMenuOpenSchema = z.object({
  entry: z.unknown(),
  x: contentPixels,
  y: contentPixels,
})
export type WorkspaceContextMenuOpen = z.infer<typeof workspaceContextMenuOpenSchema>
export interface WorkspaceContextMenuRequest {
  anchorX: number
  anchorY: number
  entry: unknown
  requestId: number
}
export interface WorkspaceContextMenuAction {
  action: unknown
  entry: unknown
}

export const RECENTLY_CLOSED_LIMIT = 20
export const recentlyClosedTasksSchema = z
  .array(z.object({ id: z.string().min(1), title: z.string().min(1) }))
  .max(RECENTLY_CLOSED_LIMIT)
export type RecentlyClosedTask = z.infer<typeof recentlyClosedTasksSchema>[number]

/** A page reports the height that its content wants; the main process fits the window to it. */
export const dialogHeightSchema = z.number().positive().max(10_000)

export type WorkspaceShortcut =
  | 'new-chat'
  | 'close-active-tab'
  | 'focus-browser-address'
  | 'reload-active-browser'
  | 'reopen-closed-tab'
  | 'next-tab'
  | 'previous-tab'
  /** Pressed in a web page. In the main window's own page the sidebar hears the keys itself. */
  | 'toggle-sidebar'
  | `select-tab-${1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9}`

/** What the Edit menu asks of the main window's page, whose surfaces keep histories that the platform doesn't know. */
export type EditCommand = 'redo' | 'undo'

/** Layout of the native macOS window buttons, in pixels; the page leaves room for them. */
export interface MacWindowControls {
  clusterWidth: number
  inset: number
  lightDiameter: number
  lightGap: number
  toggleGap: number
  toggleTop: number
  trafficLightTop: number
}
