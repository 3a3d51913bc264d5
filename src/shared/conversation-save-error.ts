/** Why a conversation was not saved, as the store reports it and the chat explains it. */

export const CONVERSATION_SAVE_ERROR_MESSAGES = {
  validation: 'The conversation contains data that could not be saved. Keep it open and try again.',
  'project-missing':
    'The workspace folder was moved or is unavailable. Choose its new location with New workspace, or restore the folder and retry. Keep this chat open.',
  conflict:
    'The saved conversation changed since it was loaded. Keep this chat open to preserve unsaved changes.',
  'newer-version':
    'This conversation was saved by a newer version of Corvana, so this one cannot save it. Copy what you still need, then update Corvana.',
  'project-unregistered':
    'The workspace project is no longer registered. Reopen the workspace and try again.',
  'disk-full': 'There is not enough disk space to save this conversation. Free some space and try again.',
  permission: 'Corvana cannot write to this workspace. Check its folder permissions and try again.',
  'asset-index': "The conversation's attachment index could not be saved. Try again.",
  'conversation-write': 'The conversation file could not be saved. Try again.',
  'project-lookup': 'The workspace project could not be read. Reopen the workspace and try again.',
} as const
/**
 * Taken from the keys of the messages, so no reason can exist without a sentence to show for it.
 */
export type ConversationSaveFailure = keyof typeof CONVERSATION_SAVE_ERROR_MESSAGES

/**
 * Where a save had got to, as opposed to why it failed. Some names occur in both lists, but
 * `disk-full`, for one, is a reason and not a stage.
 */
export const CONVERSATION_SAVE_STAGES = [
  'input-validation',
  'project-lookup',
  'asset-index',
  'conversation-write',
] as const
export type ConversationSaveStage = (typeof CONVERSATION_SAVE_STAGES)[number]

/** What the error of a failed save carries beside its sentence. */
export interface ConversationSaveErrorData {
  reason: ConversationSaveFailure
  stage: ConversationSaveStage
  /** The refused messages were kept as a second conversation. */
  recoverySaved?: true
  /** Also stands in the log. */
  diagnosticId?: string
  validationIssues?: ConversationValidationIssue[]
}

/**
 * Built to be loggable: the path is masked, the code comes from a fixed list and the bounds are
 * plain numbers, so no refused value is quoted.
 */
export interface ConversationValidationIssue {
  path: string
  code: string
  minimum?: number
  maximum?: number
}

const MAX_ISSUES = 10
const MAX_PATH_ELEMENTS = 16

/**
 * A code outside this set is reported as `invalid`, so that no unexpected text gets through by way
 * of the code.
 */
const ISSUE_CODES = new Set([
  'invalid_type',
  'too_big',
  'too_small',
  'invalid_format',
  'invalid_value',
  'custom',
  'unrecognized_keys',
  'invalid_union',
  'not_multiple_of',
])

/** The names that may be logged. Any other name in a path may be something that the user wrote. */
export const CONVERSATION_LOG_KEYS: ReadonlySet<string> = new Set(
  `accessibleName agentDriverId agentInitialPrompt anchor archivedAt archivedWorkspace artifacts assetRef
  baseRevision browserSelectionReferences content contextReferences conversation createdAt detail driverId
  durationMs element errorText fileName finalTextStart groupId hasFailed heading href id index input inputFiles
  inputImages inputPdfs kind label mediaType message messages model output pageLocation pageTitle pinned
  prefix projectId projectPath prompt reasoningEffort recoveredFrom revision revisionWriterId role scopeId
  size steered suffix tab tabId tabTitle tagName text title toolCallId toolCalls toolName trajectory unread
  updatedAt writerId zone`.split(/\s+/),
)

/** What may be told of a refused conversation without quoting it. */
export function conversationValidationIssues(issues: readonly unknown[]): ConversationValidationIssue[] {
  // Cuts before mapping, so at most ten issues are looked at however many there are. Each must be
  // an object, since destructuring null or undefined throws.
  return issues.slice(0, MAX_ISSUES).map(issue => {
    const { path, code, minimum, maximum } = issue as Record<string, unknown>
    return {
      path: safePath(path),
      code: typeof code === 'string' && ISSUE_CODES.has(code) ? code : 'invalid',
      ...(isFiniteNumber(minimum) && { minimum }),
      ...(isFiniteNumber(maximum) && { maximum }),
    }
  })
}

/**
 * Keeps the shape of a path while hiding unknown names: `['messages', 3, 'content']` becomes
 * `messages.3.content`, and `['messages', 0, 'toolCalls', 2, 'input', 'my key']` becomes
 * `messages.0.toolCalls.2.input.?`. An empty path gives an empty string.
 */
function safePath(path: unknown): string {
  if (!Array.isArray(path)) return '?'
  // Array positions pass as whole numbers from zero up. Negative numbers, fractions and symbols
  // become `?`, as do names that aren't listed.
  const isSafe = (element: unknown) =>
    typeof element === 'string'
      ? CONVERSATION_LOG_KEYS.has(element)
      : Number.isInteger(element) && (element as number) >= 0
  // A path of more than 16 elements is cut without a mark, so its last part may not be the field
  // that was refused.
  return path
    .slice(0, MAX_PATH_ELEMENTS)
    .map(element => (isSafe(element) ? element : '?'))
    .join('.')
}

/**
 * Drops NaN and the infinities, which JSON would write as null. A bound of 0 is kept, because the
 * spread tests this result and not the number itself.
 */
function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value)
}
