import {
  AGENT_DRIVER_IDS,
  AGENT_DRIVERS,
  type AgentDriverId,
  type AgentModelCatalog,
  DEFAULT_REASONING_EFFORT,
  type DriverStatus,
  defaultCatalogModel,
  MODEL_ID_PATTERN,
  type ModelCatalogEntry,
  needsProgram,
  REASONING_EFFORTS,
  type ReasoningEffort,
} from '../../shared/agent-drivers.ts'
import { trimmedText } from '../../shared/unknown-values.ts'
import { keptText, keptValue } from '../base/kept-value.ts'
import { onWindowEvent, sendWindowEvent } from '../base/window-events.ts'

/** Which agent, model and effort a message goes to: the choices there are, the one remembered and the one that holds. */

/** One row of the agent menu. */
export interface AgentDriverOption {
  id: AgentDriverId
  name: string
  description: string
  installed: boolean
  loginRequired: boolean
  updateRequired: boolean
  /** What this machine says of it, once it has answered. */
  status?: DriverStatus
}

export const AGENT_DRIVER_OPTIONS: readonly AgentDriverOption[] = AGENT_DRIVER_IDS.map(id => ({
  id,
  name: AGENT_DRIVERS[id].name,
  description: AGENT_DRIVERS[id].description,
  installed: true,
  loginRequired: false,
  updateRequired: false,
}))

export function isAgentDriverId(id: unknown): id is AgentDriverId {
  return (AGENT_DRIVER_IDS as readonly unknown[]).includes(id)
}

export function isReasoningEffort(effort: unknown): effort is ReasoningEffort {
  return (REASONING_EFFORTS as readonly unknown[]).includes(effort)
}

export function mergeDriverStatus(
  option: AgentDriverOption,
  status: DriverStatus | undefined,
): AgentDriverOption {
  // An agent without a program has a service, without which every message to it would fail.
  const isUsable = needsProgram(option.id) || status?.isConfigured !== false
  const installed = (status?.installed ?? option.installed) && isUsable
  return {
    ...option,
    installed,
    loginRequired: installed && status?.loggedIn === false,
    updateRequired: installed && status?.updateRequired === true,
    ...(status && { status }),
  }
}

/** The driver itself, unless it isn't installed and another one is. */
export function fallbackInstalledDriver(
  driverId: AgentDriverId,
  options: readonly AgentDriverOption[],
): AgentDriverId {
  const isMissing = options.some(option => option.id === driverId && !option.installed)
  return (isMissing && options.find(option => option.installed)?.id) || driverId
}

// What the user chose, for all chats of this machine. Storage may be off or full: the choice then holds for a while.

export type ModelSelection = { readonly [driverId: string]: string }

function modelSelectionOf(stored: unknown): ModelSelection | undefined {
  if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return undefined
  return Object.fromEntries(
    Object.entries(stored).flatMap(([driverId, model]) => {
      const id = trimmedText(model)
      return MODEL_ID_PATTERN.test(id) ? [[driverId, id]] : []
    }),
  )
}

const modelSelection = keptValue('corvana:agent-model-selection', modelSelectionOf, {})
const reasoningEffort = keptText(
  'corvana:codex-reasoning-effort-selection',
  stored => (isReasoningEffort(stored) ? stored : undefined),
  DEFAULT_REASONING_EFFORT,
)
const defaultDriver = keptText<AgentDriverId | undefined>(
  'corvana:agent-default-driver',
  stored => (isAgentDriverId(stored) ? stored : undefined),
  undefined,
)

const tellSelection = () => queueMicrotask(() => sendWindowEvent('corvana:agent-model-selection-change'))

export const readModelSelectionByDriver = (): ModelSelection => modelSelection.read()

export function writeModelSelectionByDriver(selection: ModelSelection): void {
  modelSelection.write(selection)
  tellSelection()
}

/** One effort for all agents. */
export function readCodexReasoningEffort(): ReasoningEffort {
  return reasoningEffort.read()
}

export function writeCodexReasoningEffort(effort: ReasoningEffort): void {
  if (effort === readCodexReasoningEffort()) return
  reasoningEffort.write(effort)
  tellSelection()
}

export function readDefaultAgentDriver(): AgentDriverId | undefined {
  return defaultDriver.read()
}

/** For new chats, also in those that are open and have nothing said yet. */
export function writeDefaultAgentDriver(driverId: AgentDriverId): void {
  defaultDriver.write(driverId)
  sendWindowEvent('corvana:agent-default-driver-change', driverId)
}

export function onDefaultDriverChange(listener: (driverId: AgentDriverId) => void): () => void {
  return onWindowEvent('corvana:agent-default-driver-change', driverId => {
    if (isAgentDriverId(driverId)) listener(driverId)
  })
}

// Models and their efforts.

/** By its id, or by the one alias that stands for it at the moment. */
export function findCatalogModel(
  models: readonly ModelCatalogEntry[],
  id: string | undefined,
): ModelCatalogEntry | undefined {
  if (id === undefined) return undefined
  const aliases = models.filter(model => model.resolvedModel === id)
  return models.find(model => model.id === id) ?? (aliases.length === 1 ? aliases[0] : undefined)
}

/** Without an id, the model that the agent takes by itself. */
export function findSelectedModel(
  catalogs: readonly AgentModelCatalog[],
  driverId: AgentDriverId,
  modelId?: string,
): ModelCatalogEntry | undefined {
  const models = catalogs.find(catalog => catalog.driverId === driverId)?.models ?? []
  return modelId === undefined ? defaultCatalogModel(models) : findCatalogModel(models, modelId)
}

export function modelDisplayLabel(
  catalogs: readonly AgentModelCatalog[],
  driverId: AgentDriverId,
  modelId?: string,
): string {
  return findSelectedModel(catalogs, driverId, modelId)?.displayName ?? modelId ?? 'Select model'
}

export interface EffortOption {
  id: ReasoningEffort
  label: string
  /** How many of the five signal bars are solid. */
  strength: number
}

export const REASONING_EFFORT_OPTIONS: readonly EffortOption[] = [
  { id: 'low', label: 'Low', strength: 1 },
  { id: 'medium', label: 'Medium', strength: 2 },
  { id: 'high', label: 'High', strength: 3 },
  { id: 'xhigh', label: 'Extra High', strength: 4 },
  { id: 'max', label: 'Maximum', strength: 5 },
  { id: 'ultra', label: 'Ultra', strength: 5 },
]

export function effortOptionsForModel(
  model: ModelCatalogEntry | undefined,
  driverId: AgentDriverId,
): readonly EffortOption[] {
  const listed = model?.reasoningEfforts
  const offered = listed?.length
    ? listed.map(({ id }) => id)
    : (AGENT_DRIVERS[driverId].effort?.unlisted ?? [])
  return offered.flatMap(id => REASONING_EFFORT_OPTIONS.find(option => option.id === id) ?? [])
}

/** The effort to go on with after a change to this model. Undefined: the current one holds. */
export function effortAfterModelChange(
  model: ModelCatalogEntry,
  driverId: AgentDriverId,
  current: ReasoningEffort = DEFAULT_REASONING_EFFORT,
): ReasoningEffort | undefined {
  const offered = effortOptionsForModel(model, driverId).map(option => option.id)
  if (offered.includes(current)) return undefined
  const preferred = model.defaultReasoningEffort
  return preferred && offered.includes(preferred) ? preferred : (offered[0] ?? DEFAULT_REASONING_EFFORT)
}

/**
 * The effort that a run is sent with. Without a `requested` one the user's stored choice counts; null asks for none.
 */
export function resolveReasoningEffort(
  driverId: AgentDriverId,
  requested: ReasoningEffort | null | undefined,
  stored: ReasoningEffort,
  model: ModelCatalogEntry | undefined,
): ReasoningEffort | undefined {
  const { effort: rule } = AGENT_DRIVERS[driverId]
  if (!rule) return undefined
  const known = (effort: ReasoningEffort) => (rule.known.includes(effort) ? effort : DEFAULT_REASONING_EFFORT)
  if (requested) return known(requested)
  if (requested === null) return rule.unlisted && DEFAULT_REASONING_EFFORT
  const listed = model?.reasoningEfforts?.map(({ id }) => id) ?? []
  if (listed.length === 0) return rule.unlisted && known(stored)
  return listed.includes(known(stored))
    ? known(stored)
    : known(model?.defaultReasoningEffort ?? DEFAULT_REASONING_EFFORT)
}

export type AvailabilityBadge =
  | { kind: 'available' }
  | { kind: 'blocked'; label: 'Not installed' | 'Setup required' | 'Sign in required' | 'Update required' }
  | { kind: 'unverified'; label: 'Showing defaults' }

export function driverAvailabilityBadge(
  catalog: AgentModelCatalog | undefined,
  { installed, loginRequired, status, updateRequired }: AgentDriverOption,
): AvailabilityBadge {
  // It may be there, but have no service to work with.
  if (!installed) return { kind: 'blocked', label: status?.installed ? 'Setup required' : 'Not installed' }
  if (updateRequired) return { kind: 'blocked', label: 'Update required' }
  if (loginRequired) return { kind: 'blocked', label: 'Sign in required' }
  if (catalog?.source === 'builtin') return { kind: 'unverified', label: 'Showing defaults' }
  return { kind: 'available' }
}
