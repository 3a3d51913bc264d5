/*
 * Describes the analytics events that a page can send, as strict schemas from which the TypeScript
 * type is derived. An event is picked by its name, then its properties are checked against that
 * event's own shape, mostly with closed lists, identifiers and durations. `toolSurface` repeats
 * the values of `TOOL_SURFACES` by hand: a surface added there but not here makes its 'Agent Tool
 * Called' events fail.
 */
import { z } from 'zod'
import { AGENT_DRIVER_IDS } from './agent-drivers.ts'

/** The only values that an event's fields may have: what isn't on a list could be something that the user wrote. */
export const ANALYTICS_ENUMS = {
  tabKind: ['agent', 'browser', 'canvas', 'design-system', 'document', 'multi-table', 'preview', 'terminal'],
  tabSource: ['agent_tool', 'command_dialog', 'link', 'new_tab_launcher', 'task'],
  surface: [
    'sidebar_home',
    'sidebar_files',
    'chat_dock',
    'command_dialog',
    'global_search',
    'new_task',
    'tab_agent',
    'tab_document',
    'tab_canvas',
    'tab_multi_table',
    'tab_design_system',
    'tab_browser',
    'tab_terminal',
    'tab_preview',
  ],
  editedKind: [
    'asset',
    'canvas',
    'conversation',
    'design_system',
    'document',
    'file',
    'group',
    'multi_table',
  ],
  createdKind: ['asset', 'conversation', 'file', 'group', 'task'],
  origin: ['agent', 'user'],
  deletionOrigin: ['auto', 'user'],
  editKind: ['content', 'metadata'],
  tool: ['browser', 'terminal'],
  actionKind: ['execute', 'navigate'],
  contentAction: ['export', 'import', 'upload'],
  toolCallStatus: ['cancelled', 'completed', 'failed'],
  toolSurface: [
    'blocknote',
    'browser',
    'canvas',
    'design',
    'mindmap',
    'multitable',
    'workspace',
    'group',
    'none',
  ],
  restoredAs: ['group', 'tab'],
  shape: [
    'arrow',
    'blocknote',
    'bookmark',
    'dom-component',
    'draw',
    'embed',
    'flow-node',
    'frame',
    'geo',
    'group',
    'highlight',
    'image',
    'line',
    'mind-elixir',
    'multi-table',
    'note',
    'other',
    'text',
    'video',
  ],
} as const

/**
 * The type parameter carries the name of the list through, so that each field is inferred as the
 * union of its own values and not of all lists together.
 */
const one = <Name extends keyof typeof ANALYTICS_ENUMS>(name: Name) => z.enum(ANALYTICS_ENUMS[name])
/** No path of the user's can be one. */
const id = z
  .string()
  .min(1)
  .max(120)
  .regex(/^[^\\/]*$/)
/** Names of models may hold a slash. */
const model = z.string().min(1).max(120)
/**
 * Zero and fractions such as 12.5 pass; negative numbers, NaN and Infinity don't.
 */
const milliseconds = z.number().finite().nonnegative()
const driver = z.enum(AGENT_DRIVER_IDS)

/**
 * Both levels are strict, so an unknown key fails the whole event instead of being dropped. 'Task
 * Created' has an empty shape and thus accepts only `properties: {}`. A new property has to be
 * added to the shape here before a page sends it.
 */
const event = <Name extends string, Shape extends z.ZodRawShape>(name: Name, shape: Shape) =>
  z.strictObject({ event: z.literal(name), properties: z.strictObject(shape) })
/**
 * The key stands beside `event` and `properties`, not among the properties. Events built with
 * `event` alone are refused when they carry one.
 */
const repeatedEvent = <Name extends string, Shape extends z.ZodRawShape>(name: Name, shape: Shape) =>
  event(name, shape).extend({ throttle_key: z.string().min(1).max(4000).optional() })

/** What pages may report, and nothing besides. */
export const RendererAnalyticsEventSchema = z.discriminatedUnion('event', [
  event('Tab Created', { in_group: z.boolean(), kind: one('tabKind'), source: one('tabSource').optional() }),
  repeatedEvent('Surface Used', { surface: one('surface') }),
  repeatedEvent('Content Edited', {
    edit_kind: one('editKind'),
    object_id: id,
    object_kind: one('editedKind'),
    origin: one('origin'),
    run_id: id.optional(),
  }),
  event('Content Created', {
    object_id: id.optional(),
    object_kind: one('createdKind'),
    origin: one('origin'),
  }),
  event('Content Deleted', {
    object_id: id.optional(),
    object_kind: one('editedKind'),
    origin: one('deletionOrigin'),
  }),
  event('Tool Action', { action_kind: one('actionKind'), tool: one('tool') }),
  event('Surface Open Failed', { error_kind: id, surface: one('surface') }),
  event('Content Action Failed', {
    action: one('contentAction'),
    error_kind: id,
    object_kind: one('editedKind'),
  }),
  event('Agent Tool Called', {
    driver_id: driver,
    duration_ms: milliseconds,
    run_id: id,
    status: one('toolCallStatus'),
    tool_name: id,
    tool_surface: one('toolSurface'),
  }),
  event('Task Created', {}),
  event('Tab Closed', { kind: one('tabKind'), lifetime_ms: milliseconds }),
  event('Closed Tab Restored', { kind: one('tabKind'), restored_as: one('restoredAs') }),
  event('Resource Created By Agent', { kind: one('tabKind'), run_id: id }),
  event('Message Copied', { run_id: id.optional() }),
  event('Conversation Regenerated', { driver_id: driver, model: model.optional(), run_id: id }),
  event('Model Selected', { driver_id: driver, model }),
  event('Agent Selected', { driver_id: driver }),
  event('Web Search Performed', { source_ids: z.array(z.string().min(1).max(60)).min(1).max(20) }),
  event('Canvas Shape Created', { shape: one('shape') }),
])

/**
 * Checking `event` narrows `properties` to the shape of that event.
 */
export type RendererAnalyticsEvent = z.infer<typeof RendererAnalyticsEventSchema>
