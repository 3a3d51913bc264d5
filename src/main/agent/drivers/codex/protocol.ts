/**
 * The part of the Codex app server's protocol that Corvana uses, as `codex app-server generate-ts --experimental` tells
 * it. Fields that are never read are left out.
 */

export type RequestId = string | number

/**
 * A plain object and no `Error`, which is how `failureEvent` tells a failed turn from a failed
 * client.
 */
export interface CodexError {
  message: string
  additionalDetails?: string | null
  /**
   * Either the bare name of the kind or an object whose first key is that name. `{
   * httpConnectionFailed: { httpStatusCode: 401 } }` is read as `unauthorized`, because the status
   * outweighs the key.
   */
  codexErrorInfo?: string | Record<string, unknown> | null
}

/**
 * `text_elements` is typed as an empty tuple, so nothing but `[]` compiles. A run sends one text
 * first and then an entry for each image.
 */
export type CodexUserInput =
  { type: 'text'; text: string; text_elements: [] } | { type: 'localImage'; path: string }

/**
 * Sent with `thread/start` alone. The session record keeps a digest of the whole list, so a
 * changed description, schema or order is enough to make the next message start a new thread.
 */
export interface DynamicToolSpec {
  type: 'function'
  name: string
  description: string
  inputSchema: unknown
}

interface NativeItem {
  id: string
  status?: 'inProgress' | 'completed' | 'failed' | 'declined'
}

/**
 * Checking `type` narrows to the fields of that kind. A run keeps the ids of started
 * `commandExecution` items, to find the commands it has to end when the user stops it.
 */
export type ThreadItem =
  | { type: 'agentMessage'; id: string; text: string }
  | { type: 'reasoning'; id: string; summary?: string[]; content?: string[] }
  | (NativeItem & {
      type: 'commandExecution'
      command: string
      cwd?: string
      aggregatedOutput?: string | null
      exitCode?: number | null
    })
  | (NativeItem & { type: 'fileChange'; changes: { path: string; kind: unknown }[] })
  | (NativeItem & {
      type: 'mcpToolCall'
      server: string
      tool: string
      arguments: unknown
      result?: { content?: unknown[]; structuredContent?: unknown } | null
      error?: { message: string } | null
    })
  | { type: 'webSearch'; id: string; query?: string; action?: unknown }
  | { type: 'imageView'; id: string; path: string }
  | {
      type: 'imageGeneration'
      id: string
      status: string
      revisedPrompt?: string | null
      savedPath?: string
      result?: string
      failure?: { type: string } | null
    }
  /** A call of one of our own tools, which also comes as a request. */
  | { type: 'dynamicToolCall'; id: string }
  | { type: 'userMessage'; id: string }

export interface TokenUsage {
  totalTokens: number
  inputTokens: number
  cachedInputTokens: number
  cacheWriteInputTokens?: number
  outputTokens: number
  reasoningOutputTokens: number
}

export interface CodexTurn {
  id: string
  status: 'completed' | 'interrupted' | 'failed' | 'inProgress'
  /**
   * Can be missing although the turn did not complete; the run then supplies a general message of
   * its own.
   */
  error?: CodexError | null
}

interface RateLimitWindow {
  usedPercent: number
  resetsAt?: number | null
}

interface InTurn {
  threadId: string
  turnId: string
}
type Delta = InTurn & { itemId: string; delta: string }

/**
 * Maps each method to its params. `CodexNotification` is derived from it, so a new entry here is
 * enough to extend the union.
 */
interface NotificationParams {
  'turn/started': { threadId: string; turn: CodexTurn }
  'turn/completed': { threadId: string; turn: CodexTurn }
  'item/started': InTurn & { item: ThreadItem }
  'item/completed': InTurn & { item: ThreadItem }
  'item/agentMessage/delta': Delta
  'item/reasoning/textDelta': Delta
  'item/reasoning/summaryTextDelta': Delta
  'item/reasoning/summaryPartAdded': InTurn & { itemId: string; summaryIndex: number }
  'thread/tokenUsage/updated': InTurn & {
    tokenUsage: { last: TokenUsage; total: TokenUsage; modelContextWindow?: number | null }
  }
  'account/rateLimits/updated': {
    /**
     * These params carry no `threadId`, so the thread check in a run's `#hear` lets them through
     * to each subscribed run.
     */
    rateLimits: { primary?: RateLimitWindow | null; secondary?: RateLimitWindow | null }
  }
  error: InTurn & { error: CodexError; willRetry: boolean }
}
export type CodexNotification = {
  /**
   * Indexing the mapped type by its own keys turns it into a union, in which `method` decides the
   * type of `params`. The absent `id` sets a notification apart from a request.
   */
  [Method in keyof NotificationParams]: { method: Method; params: NotificationParams[Method]; id?: undefined }
}[keyof NotificationParams]

export interface UserInputQuestion {
  id: string
  header: string
  question: string
  /** The user may write an answer that is none of the options. */
  isOther: boolean
  options: { label: string; description: string }[] | null
}

interface RequestParams {
  'item/tool/call': InTurn & { callId: string; tool: string; arguments: unknown }
  'item/tool/requestUserInput': InTurn & { questions: UserInputQuestion[] }
  'mcpServer/elicitation/request': {
    /**
     * A run answers only when this is its own thread. There is no `turnId` here, unlike in the
     * other requests.
     */
    threadId: string
    serverName: string
    mode: string
    message?: string
    requestedSchema?: unknown
    url?: string
    _meta?: unknown
  }
  'item/commandExecution/requestApproval': InTurn
  'item/fileChange/requestApproval': InTurn
  'item/permissions/requestApproval': InTurn & { permissions: unknown }
}
/** What the agent asks of us; each waits for its answer. */
export type CodexRequest = {
  [Method in keyof RequestParams]: { method: Method; params: RequestParams[Method]; id: RequestId }
}[keyof RequestParams]

/** One line of the agent's output, of which only the frame is known. */
export interface CodexMessage {
  /**
   * Together with `method` it marks a request that waits for an answer; a notification has a
   * `method` and no `id`.
   */
  id?: RequestId
  method?: string
  params?: unknown
  result?: unknown
  error?: { message?: string; code?: number; additionalDetails?: string }
}

/**
 * The answer to both `thread/start` and `thread/resume`.
 */
export interface ThreadResponse {
  thread: { id: string }
}

/** A command that goes on after the call that began it. */
export interface BackgroundTerminal {
  /**
   * Equals the id of the `commandExecution` item that began the command, whereas ending it takes
   * the `processId`.
   */
  itemId: string
  processId: string
}

export interface CodexModel {
  id: string
  model: string
  displayName: string
  description?: string
  hidden?: boolean
  isDefault?: boolean
  supportedReasoningEfforts?: { reasoningEffort: string; description?: string }[]
  defaultReasoningEffort?: string
}

export interface CodexSkill {
  name: string
  description?: string
  shortDescription?: string
  scope: string
  enabled?: boolean
}
