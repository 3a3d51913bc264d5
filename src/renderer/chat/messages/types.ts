import type { AgentDriverId, AgentModelCatalog, ReasoningEffort } from '../../../shared/agent-drivers.ts'
import type { ProviderRetryReason, UserInputRequestedEvent } from '../../../shared/agent-tools/agent-run.ts'
import type { UserInputAnswer } from '../../../shared/agent-tools/elicitation-form.ts'
import type { ContextItem } from '../../../shared/chat-context/index.ts'
import type {
  BrowserSelectionReference,
  ContextReference,
  MessageArtifact,
  RunFailure,
} from '../../../shared/conversation.ts'
import type { AgentDriverOption } from '../../agents/agent-choice.ts'
import type { ReadableStore } from '../../base/value-store.ts'
import type { LoadFailure } from '../load-failure.ts'
import type { RunBinding, RunWatcher } from '../run/run-binding.ts'

/** The transcript as every chat holds it, and what a chat's view sees of its controller. */

export interface TextPart {
  type: 'text' | 'reasoning'
  text: string
  state: 'streaming' | 'done'
}

/** A file of a message, stored in the project: an attachment of the user, or an artifact (with a `kind`). */
export interface FilePart {
  type: 'file'
  url: string
  mediaType: string
  filename: string
  assetRef?: string
  fileName?: string
  id?: string
  kind?: MessageArtifact['kind']
  size?: number
  prompt?: string
}

/** `input-available` means that the call is running. */
export type ToolPartState = 'input-available' | 'output-available' | 'output-error'

export interface ToolPart {
  type: 'dynamic-tool'
  toolCallId: string
  toolName: string
  title?: string
  input: unknown
  state: ToolPartState
  output?: unknown
  errorText?: string
}

/** At most one a message. */
export interface RunFailurePart {
  type: 'data-run-failure'
  data: RunFailure
}

export type ChatPart = TextPart | FilePart | ToolPart | RunFailurePart

/** How a finished run came to its answer. */
export interface Trajectory {
  durationMs?: number
  /** The answer, trimmed: the message's last text part. What stands before it is how the agent got there. */
  finalText?: string
}

export interface ChatMessageMetadata {
  driverId?: AgentDriverId
  model?: string
  reasoningEffort?: ReasoningEffort
  /** Sent into a turn that was already running. */
  steered?: boolean
  contextReferences?: ContextReference[]
  browserSelectionReferences?: BrowserSelectionReference[]
  scheduledTaskContext?: string
  trajectory?: Trajectory
}

/** Never changed in place: a message that is the same object looks the same. */
export interface ChatMessage {
  id: string
  role: 'user' | 'assistant'
  parts: readonly ChatPart[]
  metadata?: ChatMessageMetadata
  /** Milliseconds since the epoch. */
  agentGenerationStartedAt?: number
  /** Set while the agent waits before it asks its provider again. */
  providerRetryAttempt?: number
  providerRetryDelayMs?: number
  providerRetryMaxRetries?: number
  providerRetryReason?: ProviderRetryReason
  /** A caption under the message. */
  secondaryText?: string
  /** It stands around the conversation, and can't be written anew. */
  isNote?: boolean
}

export type ChatStatus = 'idle' | 'streaming' | 'error'

/** A question that an agent, or one of its tool servers, asks during a run. */
export interface UserInputCard
  extends Pick<UserInputRequestedEvent, 'form' | 'message' | 'requestId' | 'serverName'> {
  runId: string
  driverId: AgentDriverId
  /** Absent while it waits for an answer. */
  status?: UserInputAnswer['action']
  /** Why it ended without one. */
  reason?: string
}

/** What the message box hands over. */
export interface ComposedMessage {
  text: string
  files: readonly FilePart[]
}

export interface SendOptions {
  contextItems?: readonly ContextItem[]
  driverId?: AgentDriverId
  /** Null asks for the agent's own default; absent means the user's choice for this agent. */
  model?: string | null
  /** Null asks for no effort; absent means the user's choice. */
  reasoningEffort?: ReasoningEffort | null
  /** Called as soon as the conversation keeps the message itself, which is before it is known whether it can be sent. */
  onTaken?: () => void
  /** What the agent works on, where it isn't what the conversation belongs to at the time. */
  binding?: RunBinding
  watcher?: RunWatcher
  /** Asked in place of the message box's own question, which may open a dialog. */
  isAgentReady?: (driverId: AgentDriverId) => Promise<boolean>
  /** False, for what nobody typed: it is refused while a run streams, and leaves nothing when its agent doesn't take it. */
  isQueued?: boolean
}

/** Written while a run streamed; it is sent when that run has ended. */
export interface QueuedChatMessage extends ComposedMessage {
  id: string
  contextItems: readonly ContextItem[]
  driverId: AgentDriverId
  model: string | null
  reasoningEffort?: ReasoningEffort | null
  /** Missing after a restart: it is then bound when it is sent. */
  binding?: RunBinding
}

export interface QueuedChatMessageView extends QueuedChatMessage {
  /** Waits for the user, because no turn is there whose end would send it. */
  isHeld: boolean
  /** Can go into the running turn as it is. */
  steerable: boolean
}

/** What a chat's view draws. Everything that did not change since the last snapshot is the same object. */
export interface ChatSnapshot {
  readonly conversationId: string
  /** Where what is half written to it is kept: the chats of one scheduled task have that in common. */
  readonly draftPlace: string
  readonly messages: readonly ChatMessage[]
  readonly status: ChatStatus
  /** The stored conversation has been read: messages can be sent from now on. */
  readonly loaded: boolean
  readonly loadFailure?: LoadFailure
  readonly queuedMessages: readonly QueuedChatMessageView[]
  /** The running turn takes steered messages. */
  readonly canSteer: boolean
  /** What was asked last, and what still waits for an answer. */
  readonly userInputs: readonly UserInputCard[]

  readonly drivers: readonly AgentDriverOption[]
  readonly selectedDriverId: AgentDriverId
  /** The driver of the running turn, else the selected one. */
  readonly effectiveDriverId: AgentDriverId
  readonly driverSelectionDisabled: boolean
  readonly modelCatalogs: readonly AgentModelCatalog[]
  /** Of the selected driver; absent means the agent's own default. */
  readonly selectedModel?: string
  /** Absent where the selected agent or model takes none. */
  readonly reasoningEffort?: ReasoningEffort

  /** While the agents are being looked for. */
  readonly submitDisabled: boolean
  /** For the empty message box. */
  readonly placeholder: string
}

/**
 * A conversation without its view. All members can be handed around alone. No operation throws: what was refused is
 * told in a toast and answers false.
 */
export interface ChatController {
  readonly snapshot: ReadableStore<ChatSnapshot>

  /**
   * Sends, or queues while a run streams. The message shows at once; false, a moment later, means that it was refused
   * and belongs back in the message box.
   */
  readonly submit: (message: ComposedMessage, options?: SendOptions) => Promise<boolean>
  /** Has a message of the agent written anew, with what led to it; everything after it goes. */
  readonly regenerate: (messageId: string) => Promise<boolean>
  /** Called while a message is written: its agent gets ready meanwhile. */
  readonly expectMessage: () => void
  /** Sends into the running turn. */
  readonly steer: (message: ComposedMessage, options?: Pick<SendOptions, 'contextItems'>) => Promise<boolean>
  readonly stop: () => Promise<void>

  readonly steerQueued: (id: string) => Promise<void>
  /** Sends a held message, and then the others. */
  readonly sendQueued: (id: string) => Promise<void>
  readonly removeQueued: (id: string) => void
  /** Moves one queued message to the place of another. */
  readonly reorderQueued: (id: string, targetId: string) => void
  /** Hands a queued message back to the message box; it leaves the queue if `restore` answers true. */
  readonly recallQueued: (id: string, restore: (message: QueuedChatMessage) => boolean) => void

  /** Answers a question of the agent. What comes back, if anything, is why it wasn't taken. */
  readonly answerUserInput: (requestId: string, answer: UserInputAnswer) => Promise<string | undefined>

  readonly selectDriver: (driverId: string) => void
  /** Selects the model's agent, too, and another effort where the model doesn't have the current one. */
  readonly selectModel: (driverId: AgentDriverId, model: string) => void
  readonly selectReasoningEffort: (effort: ReasoningEffort) => void
  /** Looks again which agents and models there are. */
  readonly refreshAgents: () => Promise<void>
  /** Asks before each message whether its agent can run now, until the answered function is called. */
  readonly askBeforeSending: (isReady: (driverId: AgentDriverId) => Promise<boolean>) => () => void
}
