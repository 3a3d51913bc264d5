/*
 * Puts the agent services together and offers them as one object of procedures. A run goes through
 * `stream`, which hands the run stream the functions of this module as callbacks: to resolve the
 * request, store artifacts, watch events and record usage. Most other procedures that take a
 * workspace check it first, and then pass the request to the driver it names. Admission,
 * conversation turns, command listings and model catalogs exist once per process and are shared by
 * all calls.
 */
import { realpath } from 'node:fs/promises'
import {
  AGENT_DRIVER_IDS,
  AGENT_DRIVERS,
  type AgentDriverId,
  type AgentModelCatalog,
  type DriverStatus,
  defaultCatalogModel,
} from '../../shared/agent-drivers.ts'
import type {
  AgentRunEvent,
  AgentRunRequest,
  ArtifactCandidate,
  CommandListing,
  PrewarmRequest,
  SteerRequest,
  SteerResult,
  ToolCallAnswer,
  UserInputResponse,
} from '../../shared/agent-tools/agent-run.ts'
import type { MessageArtifact } from '../../shared/conversation.ts'
import type { SessionAsset } from '../../shared/workspace-record.ts'
import { userDataPath } from '../base/app-paths.ts'
import { UserError } from '../base/user-error.ts'
import { agentDriver, agentReadiness, otherAgentDrivers } from './agents.ts'
import { CommandListings } from './command-listings.ts'
import { buildRunAccessPolicy } from './drivers/run-access-policy.ts'
import { agentServices } from './drivers/services.ts'
import { closeUserInputs, respondToUserInput } from './drivers/user-input-broker.ts'
import { reportGatewayFailure } from './gateway-diagnostics.ts'
import { ModelCatalogs } from './model-catalogs.ts'
import { doubtReadiness } from './programs/readiness.ts'
import { ConversationTurns, RunAdmission } from './run-admission.ts'
import {
  checkWorkspace,
  RUN_ATTACHMENT_MESSAGES,
  resolveAttachments,
  STEER_ATTACHMENT_MESSAGES,
} from './run-preparation.ts'
import { type ResolvedRun, type RunObserver, streamAgentRun } from './run-stream.ts'
import { RunTelemetry, reportDriverStatuses } from './run-telemetry.ts'
import { RunTrace, traceDirectory } from './run-trace.ts'
import { createTitleGenerator } from './title-generator.ts'
import { appendUsageRecord } from './usage-log.ts'

/**
 * These two must be the same objects for every run: a run that brought its own would know nothing
 * of the others and could neither be held back by them nor wait for them.
 */
const admission = new RunAdmission()
const turns = new ConversationTurns()
const commandListings = new CommandListings()
export const modelCatalogs = new ModelCatalogs(agentDriver)
export const generateTitle = createTitleGenerator()

/**
 * Runs as the `resolve` step, after admission and before the conversation's turn is claimed.
 * Whatever it throws is reported as a startup failure and ends the stream by rejection, not with
 * an `error` event.
 */
async function resolveRun(request: AgentRunRequest): Promise<ResolvedRun> {
  const services = agentServices
  // Names the fields that must not reach the driver as they came. Attachments go on only in
  // resolved form and the permission mode only as a policy; the rest passes through in `run`.
  const {
    driverId,
    permissionMode,
    imagePaths,
    pdfPaths,
    imageAssetRefs,
    pdfAssetRefs,
    fileAttachmentRefs,
    attachmentNames,
    ...run
  } = request
  // The workspace comes first because the attachments are resolved against the checked path. That
  // path also replaces the one in the request, since it is spread later in the result.
  const workspacePath = await checkWorkspace(request.workspacePath, services)
  const attachments = await resolveAttachments(request, workspacePath, services, RUN_ATTACHMENT_MESSAGES)
  return {
    ...run,
    ...attachments,
    workspacePath,
    policy: buildRunAccessPolicy(permissionMode, request),
    providerDefaultModel: request.model ? undefined : await providerDefaultModel(driverId),
  }
}

/**
 * Asked only when the request names no model. The answer stays undefined if the agent picks its
 * own model, or if there is no catalog or no default in it.
 */
async function providerDefaultModel(driverId: AgentDriverId): Promise<string | undefined> {
  if (AGENT_DRIVERS[driverId].picksOwnModel) return undefined
  const [catalog] = await modelCatalogs.list({ driverId, refresh: false })
  return catalog && defaultCatalogModel(catalog.models)?.id
}

async function storeArtifact(
  artifact: ArtifactCandidate,
  workspacePath: string | undefined,
): Promise<MessageArtifact> {
  // As a `UserError`, this sentence reaches the page in the `artifact-failed` event; other errors
  // are replaced there by a general one. The run itself goes on.
  if (!workspacePath) throw new UserError('Generated media requires an active project workspace.')
  const { descriptor } = await agentServices.storeAsset({
    target: { workspacePath },
    source: artifact.source,
    fileName: artifact.fileName,
    mediaType: artifact.mediaType,
    expectedKind: artifact.kind,
  })
  // The candidate's id comes last so that it wins over one in the descriptor. It is the id under
  // which the artifact was announced as started, and the page needs it to match the two.
  return { ...descriptor, id: artifact.id, prompt: artifact.prompt }
}

/**
 * Casts doubt on an agent's readiness whenever one of its runs fails, whether by an exception or
 * by an `error` event. An exception while streaming brings both, so the call may come twice in one
 * run.
 */
class ReadinessDoubt implements RunObserver {
  constructor(private readonly request: AgentRunRequest) {}
  started(): void {}
  ended(): void {}
  failed(): void {
    doubtReadiness(this.request.driverId)
  }
  observe({ type }: AgentRunEvent): void {
    if (type === 'error') this.failed()
  }
}

function observersOf(request: AgentRunRequest): RunObserver[] {
  // Looked up for each run; without a trace folder no trace observer is made at all.
  const directory = traceDirectory()
  return [
    new RunTelemetry(request, agentServices),
    new ReadinessDoubt(request),
    ...(directory ? [new RunTrace(request, directory)] : []),
  ]
}

/** The agent router's procedures, on inputs that are checked already. */
export const agentRuntime = {
  readiness: agentReadiness,

  // Returns a generator that hasn't begun. Admission happens when the first event is asked for, so
  // a refusal rejects that request for an event and not this call.
  stream(request: AgentRunRequest, signal?: AbortSignal): AsyncGenerator<AgentRunEvent, void> {
    return streamAgentRun(request, signal, {
      admission,
      turns,
      driver: agentDriver,
      otherDrivers: otherAgentDrivers,
      observers: observersOf,
      resolve: resolveRun,
      storeArtifact,
      // The paths are worked out when something is written, not when the module is loaded.
      recordUsage: record => appendUsageRecord(userDataPath('agent-usage.json'), record),
      reportFailure: (driverId, error) =>
        reportGatewayFailure(userDataPath('logs', 'agent-gateway-diagnostics.ndjson'), driverId, error),
      closeRun: closeUserInputs,
    })
  },

  // Sends a further message into a run that is already going. It takes no admission and claims no
  // turn, because the run it joins holds both.
  async steer(request: SteerRequest): Promise<SteerResult> {
    const services = agentServices
    const workspacePath = await checkWorkspace(request.workspacePath, services)
    const attachments = await resolveAttachments(request, workspacePath, services, STEER_ATTACHMENT_MESSAGES)
    const { driverId, runId, message } = request
    const result = await agentDriver(driverId).steer({ runId, message, ...attachments })
    // Tracked whether or not the driver accepted the message, but not if a check or the driver
    // threw before.
    agentServices.track('Agent Run Steered', {
      accepted: result.accepted,
      driver_id: driverId,
      run_id: runId,
    })
    return result
  },

  respondToToolCall({ driverId, runId, requestId, result }: ToolCallAnswer): { accepted: boolean } {
    return { accepted: agentDriver(driverId).respondToToolCall(runId, requestId, result) }
  },

  // Needs no driver, as the broker keeps the questions itself; `closeRun` above ends those of a
  // run that is over.
  respondToUserInput: (response: UserInputResponse) => respondToUserInput(response),

  /** A warm agent only saves time, so a failure is no news for the page. */
  async prewarm({ driverId, ...request }: PrewarmRequest): Promise<{ prewarmed: boolean }> {
    try {
      const workspacePath = await checkWorkspace(request.workspacePath, agentServices)
      // A driver may have no `prewarm`; the result is then undefined and the answer false, as it
      // is after a failure.
      const result = await agentDriver(driverId).prewarm?.({ ...request, workspacePath })
      return { prewarmed: result?.prewarmed ?? false }
    } catch {
      return { prewarmed: false }
    }
  },

  /**
   * Comes for the workspace that was just left, which therefore needn't be the open one, or even exist any more.
   */
  async releaseSessions(request: {
    driverId: AgentDriverId
    sessionId?: string
    workspacePath?: string
  }): Promise<{ released: number }> {
    const { driverId, sessionId } = request
    // Other procedures use `checkWorkspace` here, which doesn't suit a folder that may be closed
    // or gone.
    const workspacePath = await realWorkspacePath(request.workspacePath)
    return { released: await agentDriver(driverId).releaseSessions({ sessionId, workspacePath }) }
  },

  async listCommands(request: {
    driverId: AgentDriverId
    refresh: boolean
    workspacePath?: string
  }): Promise<CommandListing> {
    const workspacePath = await checkWorkspace(request.workspacePath, agentServices)
    return commandListings.list(agentDriver(request.driverId), workspacePath, request.refresh)
  },

  listModels(query?: { driverId?: AgentDriverId; refresh: boolean }): Promise<AgentModelCatalog[]> {
    return modelCatalogs.list(query ?? { refresh: false })
  },

  async driverStatuses(query?: { refresh: boolean }): Promise<DriverStatus[]> {
    const refresh = query?.refresh ?? false
    if (refresh) modelCatalogs.forget()
    // The statuses keep the order of the driver ids. If one check rejects, the whole call does,
    // and nothing is reported.
    const statuses = await Promise.all(
      AGENT_DRIVER_IDS.map(id => agentReadiness().driverStatus(id, { refresh })),
    )
    reportDriverStatuses(statuses, agentServices)
    return statuses
  },

  async generateConversationTitle(
    request: { driverId: AgentDriverId; prompt: string; workspacePath?: string },
    signal?: AbortSignal,
  ): Promise<string | null> {
    // Called only for its rejection; the title doesn't use the path.
    await checkWorkspace(request.workspacePath, agentServices)
    // White space is folded before the cut, so the 400 characters are spent on words and not on
    // gaps: "Fix\n\n  the   bug" becomes "Fix the bug".
    const prompt = request.prompt.replace(/\s+/g, ' ').trim().slice(0, 400)
    return generateTitle({ driverId: request.driverId, prompt, signal })
  },

  async storeAttachments(
    kind: 'image' | 'pdf' | 'file',
    uploads: { contentBase64: string; fileName: string; mediaType: string }[],
    path: string,
  ): Promise<SessionAsset[]> {
    const services = agentServices
    const workspacePath = await checkWorkspace(path, services)
    // The check may pass without giving a path, but an attachment has to be stored somewhere.
    if (!workspacePath) {
      const name = { image: 'Image', pdf: 'PDF', file: 'File' }[kind]
      throw new UserError(`${name} attachments require an active project workspace.`, { code: 'BAD_REQUEST' })
    }
    const stored: SessionAsset[] = []
    // One after another, so the result has the order of the uploads. A failure rejects the call
    // and skips the rest; files stored before it aren't removed here.
    for (const { contentBase64, fileName, mediaType } of uploads) {
      // For images the kind must match too. A PNG sent as an image needs a known signature, and so
      // does a PDF; an SVG, or anything sent as a plain file, doesn't.
      const { descriptor } = await services.storeAsset({
        target: { workspacePath },
        source: { type: 'base64', data: contentBase64 },
        fileName,
        mediaType,
        expectedKind: kind === 'image' ? 'image' : undefined,
        // SVG is text, which has no signature.
        requireKnownSignature: kind !== 'file' && mediaType !== 'image/svg+xml',
      })
      // The user's own name for it; the store's is cut to what every file system takes.
      stored.push({ ...descriptor, fileName })
    }
    return stored
  },

  async setCredential(driverId: AgentDriverId, credential: string): Promise<DriverStatus> {
    // Awaited before the status is asked for, so that the answer describes the agent with its new
    // credential.
    await agentReadiness().setCredential(driverId, credential)
    return agentReadiness().driverStatus(driverId)
  },

  async clearCredential(driverId: AgentDriverId): Promise<DriverStatus> {
    await agentReadiness().clearCredential(driverId)
    return agentReadiness().driverStatus(driverId)
  },
}

/** Sessions are kept under the real path; of a folder that is gone, the path as given is all there is. */
async function realWorkspacePath(workspacePath: string | undefined): Promise<string | undefined> {
  // A blank path counts as none.
  if (!workspacePath?.trim()) return undefined
  // If `/work/link` points to `/data/app`, the answer is `/data/app`. When the path can't be
  // resolved, for whatever reason, it stays `/work/link`.
  return realpath(workspacePath).catch(() => workspacePath)
}
