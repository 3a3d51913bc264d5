import { z } from 'zod'
import { AGENT_DRIVER_IDS, REASONING_EFFORTS } from './agent-drivers.ts'
import { ASSET_ID_PATTERN, ASSET_KINDS, TAB_KINDS, WORKSPACE_FILE_TYPES } from './workspace-record.ts'

/** The records of agent conversations as the chat, the agent runtime and the store share them. Unknown fields are dropped. */

export const CONVERSATION_ID_PATTERN = /^[a-zA-Z0-9][a-zA-Z0-9._-]{0,127}$/
export const MAX_BROWSER_SELECTION_REFERENCES = 8
const MEDIA_TYPE_PATTERN = /^[\w!#$&^.+-]+\/[\w!#$&^.+-]+$/

/**
 * Text of `min` to `max` characters as the page counts when it cuts: a whole emoji is one. Counting its two
 * halves would refuse a selection that was cut to the limit, and with it the whole conversation.
 */
function boundedText(min: number, max: number) {
  return z
    .string()
    .min(min)
    .superRefine((text, context) => {
      if (text.length > max && [...text].length > max) {
        context.addIssue({ code: 'too_big', origin: 'string', maximum: max, inclusive: true, input: text })
      }
    })
}

const conversationId = z.string().regex(CONVERSATION_ID_PATTERN)
const revision = z.int().min(0)
const writerId = z.string().min(1).max(128)
const assetRef = z.string().regex(ASSET_ID_PATTERN)
const mediaType = z.string().regex(MEDIA_TYPE_PATTERN)
export const attachmentFileName = z.string().trim().min(1).max(255)

/** A context chip of a sent message. */
export const ContextReferenceSchema = z.object({
  id: z.string(),
  label: boundedText(1, 500),
  detail: boundedText(0, 2048).optional(),
  kind: z.enum(['file', 'folder', 'browser', 'group', 'resource']),
  fileType: z.enum(WORKSPACE_FILE_TYPES).optional(),
  tabKind: z.enum(TAB_KINDS).optional(),
})
export type ContextReference = z.infer<typeof ContextReferenceSchema>

/** Text that the user selected on a browser page, with what is needed to find it again. */
export const BrowserSelectionReferenceSchema = z.object({
  tabId: boundedText(1, 128),
  text: boundedText(1, 12_000),
  tabTitle: boundedText(0, 500).optional(),
  pageTitle: boundedText(0, 500).optional(),
  pageLocation: boundedText(0, 2048).optional(),
  anchor: z
    .object({ prefix: boundedText(0, 160).optional(), suffix: boundedText(0, 160).optional() })
    .optional(),
  element: z
    .object({
      accessibleName: boundedText(0, 500).optional(),
      heading: boundedText(0, 500).optional(),
      href: boundedText(0, 2048).optional(),
      role: boundedText(0, 100).optional(),
      tagName: boundedText(0, 64).optional(),
    })
    .optional(),
})
export type BrowserSelectionReference = z.infer<typeof BrowserSelectionReferenceSchema>

export const ImageAttachmentRefSchema = z.object({
  assetRef,
  fileName: attachmentFileName,
  mediaType: mediaType.startsWith('image/'),
})
export type ImageAttachmentRef = z.infer<typeof ImageAttachmentRefSchema>

export const PdfAttachmentRefSchema = z.object({
  assetRef,
  fileName: attachmentFileName,
  mediaType: z.literal('application/pdf'),
})

/** Any attached file that is neither an image nor a PDF. */
export const FileAttachmentRefSchema = z.object({
  assetRef,
  fileName: attachmentFileName,
  mediaType: mediaType.refine(type => !type.startsWith('image/') && type !== 'application/pdf', {
    message: 'Images and PDFs are attached in lists of their own.',
  }),
})
export type FileAttachmentRef = z.infer<typeof FileAttachmentRefSchema>

/** A file that an agent made and that the project's asset store holds. */
export const MessageArtifactSchema = z.object({
  id: z.string().min(1),
  kind: z.enum(ASSET_KINDS),
  assetRef,
  fileName: z.string().min(1).max(255),
  mediaType,
  size: z.int().min(0),
  prompt: z.string().optional(),
})
export type MessageArtifact = z.infer<typeof MessageArtifactSchema>

export const ConversationToolCallSchema = z.object({
  toolCallId: z.string(),
  toolName: z.string(),
  title: z.string().optional(),
  input: z.unknown().optional(),
  output: z.unknown().optional(),
  errorText: z.string().optional(),
})
export type ConversationToolCall = z.infer<typeof ConversationToolCallSchema>

/** The error that ended a run, shown under its message. */
export const RUN_FAILURE_SCHEMA = z.object({
  message: z.string().min(1).max(1000),
  details: z.string().max(16_000),
})
export type RunFailure = z.infer<typeof RUN_FAILURE_SCHEMA>

/** How long the run took, and where its final answer begins in `content`. A run may leave only one of the two. */
export const MessageTrajectorySchema = z.object({
  durationMs: z.int().min(0).optional(),
  finalTextStart: z.int().min(0).optional(),
})
export type MessageTrajectory = z.infer<typeof MessageTrajectorySchema>

export const ConversationMessageSchema = z.object({
  role: z.enum(['assistant', 'user']),
  content: z.string(),
  driverId: z.enum(AGENT_DRIVER_IDS).optional(),
  model: z.string().min(1).max(128).optional(),
  reasoningEffort: z.enum(REASONING_EFFORTS).optional(),
  contextReferences: z.array(ContextReferenceSchema).optional(),
  browserSelectionReferences: z
    .array(BrowserSelectionReferenceSchema)
    .max(MAX_BROWSER_SELECTION_REFERENCES)
    .optional(),
  inputImages: z.array(ImageAttachmentRefSchema).optional(),
  inputPdfs: z.array(PdfAttachmentRefSchema).optional(),
  inputFiles: z.array(FileAttachmentRefSchema).optional(),
  artifacts: z.array(MessageArtifactSchema).optional(),
  toolCalls: z.array(ConversationToolCallSchema).optional(),
  runFailure: RUN_FAILURE_SCHEMA.optional(),
  /** Sent into a turn that was already running. */
  steered: z.boolean().optional(),
  trajectory: MessageTrajectorySchema.optional(),
  scheduledTaskContext: z.string().optional(),
})
export type ConversationMessage = z.infer<typeof ConversationMessageSchema>

/** Where an archived agent Task stood, so that it can be restored there. */
export const ArchivedAgentTabSchema = z.object({
  groupId: z.string().min(1).optional(),
  index: z.int().min(0),
  zone: z.enum(['pinned', 'regular']).optional(),
  tab: z.object({
    id: z.string().min(1),
    kind: z.literal('agent'),
    title: z.string().min(1),
    agentDriverId: z.enum(AGENT_DRIVER_IDS).optional(),
    agentInitialPrompt: z.string().optional(),
    createdAt: z.string().optional(),
    pinned: z.boolean().optional(),
    projectId: z.string().min(1).optional(),
  }),
})
export type ArchivedAgentTab = z.infer<typeof ArchivedAgentTabSchema>

export const AgentConversationSchema = z.object({
  id: conversationId,
  title: z.string().min(1),
  createdAt: z.string(),
  updatedAt: z.string(),
  messages: z.array(ConversationMessageSchema),
  /** Raised by every writer; together with `revisionWriterId` it tells whether a save is based on what is stored. */
  revision: revision.optional(),
  revisionWriterId: writerId.optional(),
  archivedAt: z.iso.datetime({ offset: true }).optional(),
  archivedWorkspace: ArchivedAgentTabSchema.optional(),
  /** Set on a recovery copy: the conversation whose save was refused. */
  recoveredFrom: conversationId.optional(),
  /** The Task, Task group or file that the conversation belongs to. */
  scopeId: z.string().min(1).max(512).optional(),
  unread: z.boolean().optional(),
  /** What is unread ended in a failure, or was cut off. */
  hasFailed: z.boolean().optional(),
})
export type AgentConversation = z.infer<typeof AgentConversationSchema>
/** All but the messages, of which there may be megabytes: for lists, and for the page that has just saved them. */
export const ConversationSummarySchema = AgentConversationSchema.omit({ messages: true })
export type SavedConversation = z.infer<typeof ConversationSummarySchema>

/** The revision that a writer last read, and who wrote it. */
export const ConversationBaseRevisionSchema = z.object({ revision, writerId: writerId.optional() })
export type ConversationBaseRevision = z.infer<typeof ConversationBaseRevisionSchema>

export const CONVERSATION_REF_SCHEMA = z.object({ id: conversationId, projectPath: z.string().min(1) })
export type ConversationRef = z.infer<typeof CONVERSATION_REF_SCHEMA>

export const CONVERSATION_REMOVE_SCHEMA = CONVERSATION_REF_SCHEMA.extend({
  baseRevision: ConversationBaseRevisionSchema.optional(),
})
export type ConversationRemoveRequest = z.infer<typeof CONVERSATION_REMOVE_SCHEMA>

export const CONVERSATION_SAVE_SCHEMA = z.object({
  projectPath: z.string().min(1),
  conversation: AgentConversationSchema.extend({
    revision,
    revisionWriterId: writerId,
    updatedAt: z.string().refine(time => Number.isFinite(Date.parse(time)), {
      message: 'Timestamp must be a parsable date.',
    }),
  }),
  baseRevision: ConversationBaseRevisionSchema.optional(),
})
export type ConversationSaveRequest = z.infer<typeof CONVERSATION_SAVE_SCHEMA>
