import { z } from 'zod'
import {
  AGENT_DRIVER_IDS,
  AGENT_DRIVERS,
  KEY_AGENT_IDS,
  MODEL_ID_PATTERN,
  REASONING_EFFORTS,
} from '../agent-drivers.ts'
import {
  attachmentFileName,
  FileAttachmentRefSchema,
  type MessageArtifact,
  type RunFailure,
} from '../conversation.ts'
import { utf8ByteLength } from '../utf8.ts'
import { ASSET_ID_PATTERN } from '../workspace-record.ts'
import { type ElicitationForm, UserInputAnswerSchema } from './elicitation-form.ts'
import { ToolResultSchema } from './tool-result.ts'
import { isSurfaceSupported, TOOL_HOSTS, TOOL_SURFACES } from './tool-surfaces.ts'

/** What a page may ask of the agents, and the events that a run sends back. */

export const RUN_REQUEST_LIMITS = {
  messages: 512,
  messageLength: 1_048_576,
  historyBytes: 10_485_760,
  sessionIdLength: 512,
  attachments: 8,
} as const

/** The page shows the message of an issue that carries this reason; any other refusal reads as a general failure. */
export const HISTORY_TOO_LARGE = 'conversation_history_too_large'
const historyTooLarge = { reason: HISTORY_TOO_LARGE }

export const PROMPT_PROFILES = [
  'agent-tab',
  'blocknote',
  'canvas',
  'design',
  'flow-node-component',
  'flow-node-text',
  'mindmap',
  'multitable',
] as const
export type PromptProfile = (typeof PROMPT_PROFILES)[number]

export const RUN_PERMISSION_MODE = 'full'
export type RunPermissionMode = typeof RUN_PERMISSION_MODE

const driverId = z.enum(AGENT_DRIVER_IDS)
const runId = z.uuid()
const requestId = z.string().min(1).max(512)
const sessionId = z.string().min(1).max(RUN_REQUEST_LIMITS.sessionIdLength)
const workspacePath = z.string().optional()
const assetRefs = z.array(z.string().regex(ASSET_ID_PATTERN)).max(RUN_REQUEST_LIMITS.attachments).optional()
const fileAttachmentRefs = z.array(FileAttachmentRefSchema).max(RUN_REQUEST_LIMITS.attachments).optional()
const attachmentRefs = {
  imageAssetRefs: assetRefs,
  pdfAssetRefs: assetRefs,
  fileAttachmentRefs,
  /** What the user calls the images and PDFs, by asset: the agent finds them under these names. */
  attachmentNames: z.record(z.string(), attachmentFileName).optional(),
}

export const RunMessageSchema = z.object({
  role: z.enum(['assistant', 'user']),
  content: z.string().refine(content => content.length <= RUN_REQUEST_LIMITS.messageLength, {
    message:
      'A message of this conversation is too long for the Agent. Start a new conversation to continue.',
    params: historyTooLarge,
  }),
})
export type RunMessage = z.infer<typeof RunMessageSchema>

const runSetup = {
  driverId,
  model: z.string().trim().regex(MODEL_ID_PATTERN).optional(),
  permissionMode: z.literal(RUN_PERMISSION_MODE),
  promptProfile: z.enum(PROMPT_PROFILES).default('canvas'),
  reasoningEffort: z.enum(REASONING_EFFORTS).optional(),
  toolHost: z.enum(TOOL_HOSTS).default('canvas'),
  toolSurface: z.enum(TOOL_SURFACES).default('canvas'),
  workspacePath,
}

type RunSetup = z.output<z.ZodObject<typeof runSetup>>
type Issue = (message: string, path: PropertyKey[], params?: Record<string, unknown>) => void

function checkRunSetup(setup: RunSetup, issue: Issue): void {
  if (!isSurfaceSupported(setup.toolHost, setup.toolSurface)) {
    issue(`${setup.toolHost} does not support the ${setup.toolSurface} tool surface.`, ['toolSurface'])
  }
  const { effort, name } = AGENT_DRIVERS[setup.driverId]
  if (effort && setup.reasoningEffort && !effort.known.includes(setup.reasoningEffort)) {
    issue(`This reasoning effort is not supported by the ${name}.`, ['reasoningEffort'])
  }
}

/** The sentence for texts that together exceed what one turn may carry. */
function historySizeIssue(contents: string[]): string | undefined {
  const limit = RUN_REQUEST_LIMITS.historyBytes
  const bytes = contents.reduce((sum, content) => sum + utf8ByteLength(content), 0)
  if (bytes <= limit) return undefined
  const mebibytes = (count: number) => `${(count / 1_048_576).toFixed(2)} MiB`
  return `Conversation history exceeds the per-turn limit (${mebibytes(bytes)} / ${mebibytes(limit)}; ${bytes} / ${limit} bytes). Start a new conversation to continue.`
}

export const AgentRunRequestSchema = z
  .object({
    ...runSetup,
    messages: z
      .array(RunMessageSchema)
      .min(1)
      .refine(messages => messages.length <= RUN_REQUEST_LIMITS.messages, {
        message: `Conversation history exceeds the per-turn limit of ${RUN_REQUEST_LIMITS.messages} messages. Start a new conversation to continue.`,
        params: historyTooLarge,
        abort: true,
      }),
    runId,
    session: z.object({ id: sessionId, reset: z.boolean().default(false) }).optional(),
    /** Whether the page can show the questions of an agent. */
    supportsUserInput: z.boolean().optional(),
    imagePaths: z.array(z.string().min(1)).max(RUN_REQUEST_LIMITS.attachments).optional(),
    pdfPaths: z.array(z.string().min(1)).optional(),
    ...attachmentRefs,
  })
  .superRefine((request, context) => {
    const issue: Issue = (message, path, params) =>
      context.addIssue({ code: 'custom', message, path, params })

    const tooLarge = historySizeIssue(request.messages.map(message => message.content))
    if (tooLarge) issue(tooLarge, ['messages'], historyTooLarge)

    checkRunSetup(request, issue)

    const last = request.messages.length - 1
    const latest = request.messages[last]
    if (latest?.role !== 'user') {
      issue('The latest conversation message must be a user message.', ['messages', last, 'role'])
    } else if (latest.content.trim() === '') {
      issue('The latest user message must not be empty.', ['messages', last, 'content'])
    }

    const attached = [
      request.imagePaths,
      request.imageAssetRefs,
      request.pdfPaths,
      request.pdfAssetRefs,
      request.fileAttachmentRefs,
    ].some(list => list && list.length > 0)
    const { attachments, effort, name } = AGENT_DRIVERS[request.driverId]
    if ((!effort && request.reasoningEffort) || (attachments?.mediaTypes.length === 0 && attached)) {
      issue(
        `${name} accepts text and Corvana workspace tools; attachments and reasoning presets are unavailable.`,
        ['driverId'],
      )
    }
  })
/** What a page sends to `agent.stream`: fields with defaults may be left out. */
export type AgentStreamRequest = z.input<typeof AgentRunRequestSchema>
/** The same request once it is checked. */
export type AgentRunRequest = z.output<typeof AgentRunRequestSchema>

export const PrewarmRequestSchema = z
  .object({
    ...runSetup,
    /** The conversation in which the user is writing. */
    session: z.object({ id: sessionId }).optional(),
  })
  .superRefine((request, context) =>
    checkRunSetup(request, (message, path) => context.addIssue({ code: 'custom', message, path })),
  )
export type PrewarmRequest = z.output<typeof PrewarmRequestSchema>

export const SteerRequestSchema = z.object({
  driverId,
  runId,
  message: RunMessageSchema.superRefine((message, context) => {
    if (message.role !== 'user' || message.content.trim() === '') {
      context.addIssue({ code: 'custom', message: 'A steer message must be a non-empty user message.' })
    }
    const tooLarge = historySizeIssue([message.content])
    if (tooLarge) {
      context.addIssue({ code: 'custom', message: tooLarge, path: ['content'], params: historyTooLarge })
    }
  }),
  workspacePath,
  ...attachmentRefs,
})
export type SteerRequest = z.output<typeof SteerRequestSchema>

export interface SteerResult {
  accepted: boolean
  /** The turn is ending: send the message as the next turn instead. */
  fallback?: 'new-run'
  /** For the user: why the steer was refused. */
  reason?: string
}

export const ToolCallAnswerSchema = z.object({ driverId, runId, requestId, result: ToolResultSchema })
export type ToolCallAnswer = z.output<typeof ToolCallAnswerSchema>

export const UserInputResponseSchema = z.object({
  driverId,
  runId,
  requestId: z.uuid(),
  answer: UserInputAnswerSchema,
})
export type UserInputResponse = z.output<typeof UserInputResponseSchema>

export interface UserInputResponseResult {
  accepted: boolean
  /** For the user: why the answer was not taken. */
  reason?: string
}

export const ReleaseSessionsRequestSchema = z.object({
  driverId,
  sessionId: sessionId.optional(),
  workspacePath,
})
export const TitleRequestSchema = z.object({ driverId, prompt: z.string().min(1).max(16_384), workspacePath })
export const DriverStatusQuerySchema = z
  .object({ driverId: driverId.optional(), refresh: z.boolean().default(false) })
  .optional()
export const ModelQuerySchema = DriverStatusQuerySchema
export const ListCommandsRequestSchema = z.object({
  driverId,
  refresh: z.boolean().default(false),
  workspacePath,
})
export const DriverRequestSchema = z.object({ driverId })

const MAX_CREDENTIAL_LENGTH = 4096
const credential = z
  .string()
  .trim()
  .min(1, 'Agent credentials must not be empty.')
  .max(MAX_CREDENTIAL_LENGTH, `Agent credentials must not exceed ${MAX_CREDENTIAL_LENGTH} characters.`)
  .regex(/^[^\0-\x1f\x7f-\x9f]*$/, 'Agent credentials must not contain control characters.')
export const SetCredentialRequestSchema = z.object({ driverId: z.enum(KEY_AGENT_IDS), credential })
export const ClearCredentialRequestSchema = z.object({ driverId: z.enum(KEY_AGENT_IDS) })

const uploads = <T extends z.ZodType<string>>(mediaType: T) =>
  z
    .array(
      z.object({ contentBase64: z.string().min(1), fileName: z.string().trim().min(1).max(255), mediaType }),
    )
    .min(1)
    .max(RUN_REQUEST_LIMITS.attachments)
const uploadWorkspace = z.string().min(1)
export const ImageUploadsSchema = z.object({
  images: uploads(z.string().startsWith('image/')),
  workspacePath: uploadWorkspace,
})
export const PdfUploadsSchema = z.object({
  files: uploads(z.literal('application/pdf')),
  workspacePath: uploadWorkspace,
})
export const FileUploadsSchema = z.object({
  files: uploads(FileAttachmentRefSchema.shape.mediaType),
  workspacePath: uploadWorkspace,
})

/** Control and direction marks, which could disguise a command's name in a menu. */
const HIDDEN_CHARACTERS = /[\0-\x1f\x7f-\x9f\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g
const cleanText = (maxLength: number) =>
  z.string().transform(text => text.replace(HIDDEN_CHARACTERS, '').slice(0, maxLength))

export const SlashCommandSchema = z.object({
  name: z
    .string()
    .min(1)
    .max(256)
    .refine(name => !/[\s/$]/.test(name) && name.search(HIDDEN_CHARACTERS) === -1, {
      message: 'Command name must not contain whitespace, control, or trigger characters.',
    }),
  description: cleanText(1024).optional(),
  argumentHint: cleanText(256).optional(),
  source: z.enum(['admin', 'builtin', 'project', 'unknown', 'user']),
})
export type SlashCommand = z.output<typeof SlashCommandSchema>
export const MAX_SLASH_COMMANDS = 500

export interface CommandListing {
  commands: SlashCommand[]
  errorText?: string
}

export interface RunUsage {
  inputTokens: number
  outputTokens: number
  totalTokens: number
  cacheReadTokens?: number
  cacheWriteTokens?: number
  cachedInputTokens?: number
  costUsd?: number
  modelContextWindow?: number
  reasoningOutputTokens?: number
  model?: string
}

/** A file that an agent just made. Only the router turns it into a stored one, so pages never see this form. */
export interface ArtifactCandidate {
  id: string
  kind: MessageArtifact['kind']
  source: { type: 'base64'; data: string } | { type: 'file'; path: string }
  fileName?: string
  mediaType?: string
  prompt?: string
}

export interface AssistantTextPart {
  type: 'text' | 'reasoning'
  text: string
}

export type UserInputRequestedEvent = {
  type: 'user-input-requested'
  requestId: string
  /** Who asks: the agent or one of its tool servers. */
  serverName: string
  message: string
  form: ElicitationForm
}

/** What the agent waits for before it asks its service again. */
export type ProviderRetryReason = 'overloaded' | 'rate-limit'

/** Times are milliseconds since the epoch. */
export type AgentRunEvent =
  | { type: 'run-started'; startedAt: number; sessionStart?: 'created' | 'resumed' }
  | { type: 'turn-started'; startedAt: number }
  | { type: 'provider-first-event' }
  | { type: 'text-delta'; text: string }
  | { type: 'reasoning-delta'; text: string }
  /** The whole text so far is replaced, because the agent took back some of what it had streamed. */
  | { type: 'assistant-text-replaced'; parts: AssistantTextPart[] }
  /** The agent's own tools (shell, files, search). Catalogue tools arrive as `dynamic-tool-call`. */
  | { type: 'tool-started'; toolCallId: string; toolName: string; title?: string; input?: unknown }
  | { type: 'tool-completed'; toolCallId: string; toolName?: string; output?: unknown }
  | { type: 'tool-failed'; toolCallId: string; toolName?: string; errorText: string }
  /** A native shell command, beside its tool events, for whoever follows what runs on the machine. */
  | { type: 'command-start'; toolCallId: string; command?: string }
  | { type: 'command-end'; toolCallId: string; exitCode?: number }
  /** The page carries the call out and answers with `agent.respondToToolCall`. */
  | { type: 'dynamic-tool-call'; requestId: string; toolName: string; arguments: unknown }
  | { type: 'dynamic-tool-call-cancelled'; requestId: string; reason: string }
  | UserInputRequestedEvent
  | {
      type: 'user-input-resolved'
      requestId: string
      action: 'accept' | 'decline' | 'cancel'
      reason?: string
    }
  | { type: 'user-input-unavailable'; serverName: string; reason: string }
  | { type: 'artifact-started'; artifactId: string; kind: MessageArtifact['kind'] }
  | { type: 'artifact-candidate'; artifact: ArtifactCandidate }
  | { type: 'artifact-ready'; artifact: MessageArtifact }
  | { type: 'artifact-failed'; artifactId: string; errorText: string }
  /** The agent has begun to act on a steered message. */
  | { type: 'steer-applied' }
  /** Told beside the conversation, and not stored with it. */
  | { type: 'notice'; text: string }
  | {
      type: 'provider-retry'
      attempt: number
      retryDelayMs?: number
      maxRetries?: number
      /** Absent when the network is to blame. */
      reason?: ProviderRetryReason
    }
  | { type: 'usage'; usage: RunUsage }
  | { type: 'error'; errorText: string; failure?: RunFailure; usageLimit?: UsageLimit }
  | { type: 'done' }

/** The user's plan is used up; the reset time is in seconds since the epoch. */
export interface UsageLimit {
  resetsAt?: number
}

export function isTerminalEvent(event: AgentRunEvent): boolean {
  return event.type === 'done' || event.type === 'error'
}
