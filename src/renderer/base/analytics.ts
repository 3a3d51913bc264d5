import type { AgentDriverId } from '../../shared/agent-drivers.ts'
import type { RendererAnalyticsEvent } from '../../shared/analytics-events.ts'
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
type PropertiesOf<Name extends RendererAnalyticsEvent['event']> = Extract<
  RendererAnalyticsEvent,
  { event: Name }
>['properties']

let send: (event: RendererAnalyticsEvent) => unknown = () => undefined

/** Until a collector is there, events go nowhere. */
export function provideAnalyticsCollector(collector: (event: RendererAnalyticsEvent) => unknown): void {
  send = collector
}

export function trackEvent(event: RendererAnalyticsEvent): void {
  try {
    Promise.resolve(send(event)).catch(() => undefined)
  } catch {
    // Nobody who uses the application should notice that it couldn't be measured.
  }
}

type ReportedKind = PropertiesOf<'Tab Created'>['kind']

function isReported(kind: TabKind): kind is ReportedKind {
  return kind !== 'new-tab'
}

type Underscored<Name extends string> = Name extends `${infer Before}-${infer After}`
  ? `${Before}_${After}`
  : Name
const reportedName = <Name extends string>(name: Name) => name.replaceAll('-', '_') as Underscored<Name>
const surfaceOf = (kind: ReportedKind): PropertiesOf<'Surface Used'>['surface'] => `tab_${reportedName(kind)}`

export type ContentObject = PropertiesOf<'Content Edited'>['object_kind']

export function contentObjectOf(kind: TabKind): ContentObject | undefined {
  return isDraftableKind(kind) || kind === 'design-system' ? reportedName(kind) : undefined
}

/** A file that is shown without a Task of its own is known by its path. */
const reportedId = (id: string) => (/[\\/]/.test(id) ? fileObjectId(id.replace(/^preview:/, '')) : id)

export function trackSurfaceUsed(surface: PropertiesOf<'Surface Used'>['surface']): void {
  trackEvent({ event: 'Surface Used', properties: { surface }, throttle_key: surface })
}

export function trackTaskSurfaceUsed(kind: TabKind): void {
  if (isReported(kind)) trackSurfaceUsed(surfaceOf(kind))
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
  objectKind: PropertiesOf<'Content Created'>['object_kind'],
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
  const properties = { error_kind: errorKindOf(error), surface: surfaceOf(kind) }
  trackEvent({ event: 'Surface Open Failed', properties })
}

export function trackContentActionFailed(
  action: PropertiesOf<'Content Action Failed'>['action'],
  objectKind: ContentObject,
  error: unknown,
): void {
  const properties = { action, error_kind: errorKindOf(error), object_kind: objectKind }
  trackEvent({ event: 'Content Action Failed', properties })
}

type ToolCall = PropertiesOf<'Agent Tool Called'>

/** Starts the clock of a tool call; the answered function stops it. */
export function trackAgentToolCall(call: {
  driverId: AgentDriverId
  runId: string
  toolName: string
  toolSurface: ToolCall['tool_surface']
}): (status: ToolCall['status']) => void {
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

export type TaskCreationSource = NonNullable<PropertiesOf<'Tab Created'>['source']>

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

export function trackResourceCreatedByAgent(kind: TabKind, runId: string | undefined): void {
  if (!isReported(kind) || !runId) return
  trackEvent({ event: 'Resource Created By Agent', properties: { kind, run_id: runId } })
}

export function trackMessageCopied(runId?: string): void {
  trackEvent({ event: 'Message Copied', properties: runId ? { run_id: runId } : {} })
}

export function trackConversationRegenerated(run: {
  driverId: AgentDriverId
  model?: string
  runId: string
}): void {
  const properties = { driver_id: run.driverId, run_id: run.runId }
  trackEvent({
    event: 'Conversation Regenerated',
    properties: run.model ? { ...properties, model: run.model } : properties,
  })
}

export function trackModelSelected(driverId: AgentDriverId, model: string): void {
  trackEvent({ event: 'Model Selected', properties: { driver_id: driverId, model } })
}

export function trackAgentSelected(driverId: AgentDriverId): void {
  trackEvent({ event: 'Agent Selected', properties: { driver_id: driverId } })
}

export function trackWebSearchPerformed(sourceIds: readonly string[]): void {
  const ids = [...new Set(sourceIds.map(id => id.trim()))].filter(Boolean).slice(0, 20)
  if (ids.length > 0) trackEvent({ event: 'Web Search Performed', properties: { source_ids: ids } })
}

type CanvasShape = PropertiesOf<'Canvas Shape Created'>['shape']

/** Each has to be named: whoever adds one to the list of the main process is told here. */
const CANVAS_SHAPES: Readonly<Record<CanvasShape, true>> = {
  arrow: true,
  blocknote: true,
  bookmark: true,
  'dom-component': true,
  draw: true,
  embed: true,
  'flow-node': true,
  frame: true,
  geo: true,
  group: true,
  highlight: true,
  image: true,
  line: true,
  'mind-elixir': true,
  'multi-table': true,
  note: true,
  other: true,
  text: true,
  video: true,
}

export function trackCanvasShapeCreated(type: string): void {
  const shape = Object.hasOwn(CANVAS_SHAPES, type) ? (type as CanvasShape) : 'other'
  trackEvent({ event: 'Canvas Shape Created', properties: { shape } })
}
