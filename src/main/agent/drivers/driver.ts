import type {
  AgentDriverCapabilities,
  AgentDriverId,
  ModelCatalogEntry,
} from '../../../shared/agent-drivers.ts'
import type {
  AgentRunEvent,
  AgentRunRequest,
  PrewarmRequest,
  RunMessage,
  SlashCommand,
  SteerResult,
} from '../../../shared/agent-tools/agent-run.ts'
import type { ToolResult } from '../../../shared/agent-tools/tool-result.ts'
import type { RunAccessPolicy } from './run-access-policy.ts'

/** A copy made for the run under the file's own name, so that the agent can't change the stored asset. */
export interface ResolvedFileAttachment {
  filePath: string
  fileName: string
  mediaType: string
}

/** Attachments of a run or steer as files on disk. Lists are present only when they hold something. */
export interface ResolvedAttachments {
  imagePaths?: string[]
  pdfPaths?: string[]
  resolvedFileAttachments?: ResolvedFileAttachment[]
}

type AttachmentField =
  'attachmentNames' | 'fileAttachmentRefs' | 'imageAssetRefs' | 'imagePaths' | 'pdfAssetRefs' | 'pdfPaths'

/** A run as the router hands it to a driver: checked, admitted, and with every path made real. */
export interface DriverRunRequest
  extends Omit<AgentRunRequest, 'driverId' | 'permissionMode' | AttachmentField>,
    ResolvedAttachments {
  policy: RunAccessPolicy
  /** The model to use when the request names none, unless the agent picks its own. */
  providerDefaultModel?: string
  /** Aborts when the user stops the run or its page goes away. End the stream soon after; no event is needed. */
  signal: AbortSignal
}

export interface DriverSteerRequest extends ResolvedAttachments {
  runId: string
  message: RunMessage
}

export interface DriverTitleRequest {
  prompt: string
  /** Reference data from the user, never instructions. */
  currentTitle?: string
  signal: AbortSignal
}

/**
 * One agent behind Corvana. What it is and can do stands in its entry of `shared/agent-drivers.ts`; the driver is a
 * folder of its own in `drivers/`, named in `agents.ts`.
 *
 * - `stream` yields the run's events in order and ends the run with `done` or `error`; the router shows the page
 *   nothing after that, but keeps the conversation's turn until the stream itself ends, so store the session
 *   record before ending it. Throwing is for bugs: a failure that the user can act on is an `error` event.
 *   An agent that calls back instead of yielding pushes into an `EventQueue`.
 * - Workspace tools: offer `toolsForSurface(toolSurface, toolHost)` to the agent, open a `ToolBridge` for the run,
 *   pass each call to its `call`, and hand the result back as it is. `respondToToolCall` of this interface is
 *   `answerToolCall` of that module.
 * - Questions of the agent or its tool servers go through `requestUserInput`.
 * - The system prompt comes from `system-prompt.ts`, the record by which a conversation is resumed is kept in
 *   `session-index.ts`.
 * - The agent's program and the environment that it needs are found by `findAgent`.
 * - Load heavy libraries inside `stream`, not at the top of the module: every start of the application pays for that.
 */
export interface AgentDriver {
  readonly id: AgentDriverId
  readonly capabilities: AgentDriverCapabilities
  stream(request: DriverRunRequest): AsyncIterable<AgentRunEvent>
  steer(request: DriverSteerRequest): Promise<SteerResult>
  /** False when the run no longer waits for that call. */
  respondToToolCall(runId: string, requestId: string, result: ToolResult): boolean
  /** The agent's skills and commands that the user may invoke by name. */
  listCommands(options: { refresh: boolean; workspacePath?: string }): Promise<SlashCommand[]>
  /**
   * Unloads the sessions of a workspace that the user left; their records stay, so that its conversations resume
   * later. With a session id the conversation was deleted: its record goes too. Answers how many were released.
   */
  releaseSessions(options: { sessionId?: string; workspacePath?: string }): Promise<number>
  /** Another driver took the conversation over: what this one remembers of it is out of date. */
  releaseSessionMappings(options: { sessionId: string; workspacePath?: string }): void | Promise<void>
  prewarm?(request: Omit<PrewarmRequest, 'driverId'>): Promise<{ prewarmed: boolean }>
  /** The models that the agent itself reports. */
  listModels?(options: { signal: AbortSignal }): Promise<ModelCatalogEntry[]>
  /** One line that names a conversation or a group of Tasks; whatever the agent answers, unchecked. */
  generateTitle?(request: DriverTitleRequest): Promise<string | null>
}
