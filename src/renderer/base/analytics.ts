import { AGENT_DRIVER_IDS, type AgentDriverId } from '../../shared/agent-drivers.ts'
import { errorKindOf } from '../../shared/error-kind.ts'
import { fileObjectId } from '../../shared/file-object-id.ts'
import { isDraftableKind } from '../../shared/tasks/task-kinds.ts'
import { taskAgeMs } from '../../shared/tasks/task-model.ts'
import type { TabKind, WorkspaceTab } from '../../shared/workspace-record.ts'
import { type EditOrigin, getEditOrigin } from './edit-origin.ts'

/**
 * Product usage events. They never hold a text, path or name of the user's, and a failed one never reaches the
 * caller. Whether they are collected at all is the main process's decision.
 */
export interface AnalyticsEvent {
  event: string
  properties: Record<string, unknown>
  /** Lets the main process drop repeats. */
  throttle_key?: string
}

let send: (event: AnalyticsEvent) => unknown = () => undefined

/** Until a collector is there, events go nowhere. */
export function provideAnalyticsCollector(collector: (event: AnalyticsEvent) => unknown): void {
  send = collector
}

export function trackEvent(event: AnalyticsEvent): void {
  try {
    Promise.resolve(send(event)).catch(() => undefined)
  } catch {
    // Nobody who uses the application should notice that it couldn't be measured.
  }
}

function isReported(kind: TabKind): boolean {
  return kind !== 'new-tab'
}

const reportedName = (kind: TabKind) => kind.replaceAll('-', '_')
const surfaceName = (kind: TabKind) => `tab_${reportedName(kind)}`

export type ContentObject =
  'asset' | 'canvas' | 'conversation' | 'design_system' | 'document' | 'file' | 'group' | 'multi_table'

export function contentObjectOf(kind: TabKind): ContentObject | undefined {
  const isContent = isDraftableKind(kind) || kind === 'design-system'
  return isContent ? (reportedName(kind) as ContentObject) : undefined
}

/** A file that is shown without a Task of its own is known by its path. */
const reportedId = (id: string) => (/[\\/]/.test(id) ? fileObjectId(id.replace(/^preview:/, '')) : id)

export type AnalyticsSurface =
  'chat_dock' | 'command_dialog' | 'global_search' | 'new_task' | 'sidebar_files' | 'sidebar_home'

export function trackSurfaceUsed(surface: AnalyticsSurface): void {
  trackEvent({ event: 'Surface Used', properties: { surface }, throttle_key: surface })
}

export function trackTaskSurfaceUsed(kind: TabKind): void {
  if (!isReported(kind)) return
  const surface = surfaceName(kind)
  trackEvent({ event: 'Surface Used', properties: { surface }, throttle_key: surface })
}

export function trackContentEdited(
  objectKind: ContentObject,
  objectId: string,
  attribution: EditOrigin,
  editKind: 'content' | 'metadata' = 'content',
): void {
  trackEvent({
    event: 'Content Edited',
    properties: {
      edit_kind: editKind,
      object_id: reportedId(objectId),
      object_kind: objectKind,
      ...attribution,
    },
    throttle_key: `${attribution.origin}:${objectKind}:${objectId}`,
  })
}

/** For pinning, unpinning and retitling. */
export function trackTaskMetadataEdit(tab: WorkspaceTab): void {
  const objectKind = contentObjectOf(tab.kind)
  if (objectKind) trackContentEdited(objectKind, tab.id, getEditOrigin(), 'metadata')
}

export function trackContentCreated(
  objectKind: 'asset' | 'conversation' | 'file' | 'group' | 'task',
  { attribution = getEditOrigin(), objectId }: { attribution?: EditOrigin; objectId?: string } = {},
): void {
  const properties = { object_kind: objectKind, origin: attribution.origin }
  trackEvent({
    event: 'Content Created',
    properties: objectId ? { ...properties, object_id: reportedId(objectId) } : properties,
  })
}

export function trackContentDeleted(
  objectKind: ContentObject,
  origin: 'auto' | 'user',
  objectId?: string,
): void {
  const properties = { object_kind: objectKind, origin }
  trackEvent({
    event: 'Content Deleted',
    properties: objectId ? { ...properties, object_id: reportedId(objectId) } : properties,
  })
}

export function trackToolAction(tool: 'browser' | 'terminal', actionKind: 'execute' | 'navigate'): void {
  trackEvent({ event: 'Tool Action', properties: { action_kind: actionKind, tool } })
}

export function trackTaskOpenFailed(kind: TabKind, error: unknown): void {
  if (!isReported(kind)) return
  const properties = { error_kind: errorKindOf(error), surface: surfaceName(kind) }
  trackEvent({ event: 'Surface Open Failed', properties })
}

export function trackContentActionFailed(
  action: 'export' | 'import' | 'upload',
  objectKind: ContentObject,
  error: unknown,
): void {
  const properties = { action, error_kind: errorKindOf(error), object_kind: objectKind }
  trackEvent({ event: 'Content Action Failed', properties })
}

export type ToolCallStatus = 'cancelled' | 'completed' | 'failed'

/** Starts the clock of a tool call; the answered function stops it. */
export function trackAgentToolCall(call: {
  driverId: AgentDriverId
  runId: string
  toolName: string
  toolSurface: string
}): (status: ToolCallStatus) => void {
  const startedAt = performance.now()
  return status =>
    trackEvent({
      event: 'Agent Tool Called',
      properties: {
        driver_id: call.driverId,
        duration_ms: Math.max(0, performance.now() - startedAt),
        run_id: call.runId,
        status,
        tool_name: call.toolName,
        tool_surface: call.toolSurface,
      },
    })
}

export type TaskCreationSource = 'agent_tool' | 'command_dialog' | 'link' | 'new_tab_launcher' | 'task'

export function trackTaskCreated(kind: TabKind, inGroup: boolean, source?: TaskCreationSource): void {
  if (!isReported(kind)) return
  const properties = { in_group: inGroup, kind }
  trackEvent({ event: 'Tab Created', properties: source ? { ...properties, source } : properties })
}

export function trackTaskGroupCreated(): void {
  trackEvent({ event: 'Task Created', properties: {} })
}

export function trackTabClosed(tab: WorkspaceTab): void {
  if (!isReported(tab.kind)) return
  trackEvent({ event: 'Tab Closed', properties: { kind: tab.kind, lifetime_ms: taskAgeMs(tab) } })
}

export function trackClosedTabRestored(kind: TabKind, restoredAs: 'group' | 'tab'): void {
  if (!isReported(kind)) return
  trackEvent({ event: 'Closed Tab Restored', properties: { kind, restored_as: restoredAs } })
}

export function trackMessageCopied(runId?: string): void {
  trackEvent({ event: 'Message Copied', properties: runId ? { run_id: runId } : {} })
}

function isDriverId(id: string): id is AgentDriverId {
  return (AGENT_DRIVER_IDS as readonly string[]).includes(id)
}

export function trackConversationRegenerated(run: {
  driverId: string
  model?: string
  runId?: string
}): void {
  if (!isDriverId(run.driverId) || !run.runId) return
  const properties = { driver_id: run.driverId, run_id: run.runId }
  trackEvent({
    event: 'Conversation Regenerated',
    properties: run.model ? { ...properties, model: run.model } : properties,
  })
}

export function trackModelSelected(driverId: string, model: string): void {
  if (!isDriverId(driverId) || !model) return
  trackEvent({ event: 'Model Selected', properties: { driver_id: driverId, model } })
}

export function trackAgentSelected(driverId: string): void {
  if (isDriverId(driverId)) trackEvent({ event: 'Agent Selected', properties: { driver_id: driverId } })
}

export function trackWebSearchPerformed(sourceIds: readonly string[]): void {
  const ids = [...new Set(sourceIds.map(id => id.trim()))].filter(Boolean).slice(0, 20)
  if (ids.length > 0) trackEvent({ event: 'Web Search Performed', properties: { source_ids: ids } })
}

const CANVAS_SHAPES = new Set(
  'arrow blocknote bookmark dom-component draw embed flow-node frame geo group highlight image line mind-elixir multi-table note other text video'.split(
    ' ',
  ),
)

export function trackCanvasShapeCreated(type: string): void {
  trackEvent({
    event: 'Canvas Shape Created',
    properties: { shape: CANVAS_SHAPES.has(type) ? type : 'other' },
  })
}
