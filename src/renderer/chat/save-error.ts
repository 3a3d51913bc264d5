import {
  CONVERSATION_SAVE_ERROR_MESSAGES,
  CONVERSATION_SAVE_STAGES,
  type ConversationSaveFailure,
  type ConversationValidationIssue,
  conversationValidationIssues,
} from '../../shared/conversation-save-error.ts'
import { membersOf } from '../../shared/unknown-values.ts'
import { toast } from '../controls/toast.tsx'

/** Tells the user why a conversation wasn't saved, with details for whoever helps them. */

const CODES = ['BAD_REQUEST', 'CONFLICT', 'INTERNAL_SERVER_ERROR']
const DIAGNOSTIC_ID = /^[0-9a-f-]{36}$/
const FALLBACK = 'The conversation could not be saved. Try again.'
const RECOVERED =
  'The saved conversation changed since it was loaded. Your unsaved messages were saved as a separate Recovered copy in chat History. Reopen that copy to continue.'

export interface SaveErrorDetails {
  operation: 'conversations.save'
  code: string
  reason: ConversationSaveFailure | 'unknown'
  stage?: string
  diagnosticId?: string
  validationIssues?: ConversationValidationIssue[]
}

function dataOf(error: unknown): Record<string, unknown> {
  return membersOf((error as { data?: unknown } | null | undefined)?.data)
}

/** Only what is known to hold nothing of the user's. */
export function saveErrorDetails(error: unknown): SaveErrorDetails {
  const { diagnosticId, reason, stage, validationIssues } = dataOf(error)
  const code = (error as { code?: unknown } | null | undefined)?.code
  return {
    operation: 'conversations.save',
    code: CODES.find(known => known === code) ?? 'UNKNOWN',
    reason: isSaveFailure(reason) ? reason : 'unknown',
    stage: CONVERSATION_SAVE_STAGES.find(known => known === stage),
    diagnosticId:
      typeof diagnosticId === 'string' && DIAGNOSTIC_ID.test(diagnosticId) ? diagnosticId : undefined,
    validationIssues: Array.isArray(validationIssues) ? readIssues(validationIssues) : undefined,
  }
}

function isSaveFailure(reason: unknown): reason is ConversationSaveFailure {
  return typeof reason === 'string' && Object.hasOwn(CONVERSATION_SAVE_ERROR_MESSAGES, reason)
}

function readIssues(issues: readonly unknown[]): ConversationValidationIssue[] {
  const withPath = issues.filter(
    (issue): issue is { path: string } => typeof (issue as { path?: unknown } | null)?.path === 'string',
  )
  return conversationValidationIssues(
    withPath.map(issue => ({
      ...issue,
      path: issue.path.split('.').map(piece => (/^\d+$/.test(piece) ? Number(piece) : piece)),
    })),
  )
}

/** The same words would be refused again for what they hold, or because somebody else has written meanwhile. */
export function mayBeSavedLater(error: unknown): boolean {
  const { code, reason } = saveErrorDetails(error)
  return code !== 'BAD_REQUEST' && !['conflict', 'newer-version', 'validation'].includes(reason)
}

/** Somebody else has written meanwhile, and what was refused stands in a copy. */
export const isKeptAsCopy = (error: unknown): boolean => dataOf(error).recoverySaved === true

const SHOWN_ISSUES = 3

export function saveErrorText(error: unknown, fallback = FALLBACK): string {
  const { code, reason, validationIssues = [] } = saveErrorDetails(error)
  if (reason === 'conflict' && isKeptAsCopy(error)) return RECOVERED
  if (reason === 'unknown') {
    return code === 'BAD_REQUEST' ? CONVERSATION_SAVE_ERROR_MESSAGES.validation : fallback
  }
  const issues = reason === 'validation' ? validationIssues.slice(0, SHOWN_ISSUES).map(issueText) : []
  return [CONVERSATION_SAVE_ERROR_MESSAGES[reason], issues.join('; ')].filter(Boolean).join(' ')
}

function issueText({ code, maximum, minimum, path }: ConversationValidationIssue): string {
  const most = maximum === undefined ? '' : ` (max ${maximum})`
  const least = minimum === undefined ? '' : ` (min ${minimum})`
  return `${path}: ${code}${most}${least}`
}

const TOAST_ID = 'conversation-persistence'

/** Counts what the user has seen and done, so that a late answer of the clipboard replaces nothing newer. */
let latest = 0

export function reportConversationSaveError(
  error: unknown,
  {
    descriptionPrefix = '',
    fallback,
    title = "Conversation wasn't saved",
  }: { descriptionPrefix?: string; fallback?: string; title?: string } = {},
): void {
  const description = descriptionPrefix + saveErrorText(error, fallback)
  const details = JSON.stringify(saveErrorDetails(error), null, 2)
  const show = (shownTitle: string) => {
    latest += 1
    toast.error(shownTitle, {
      action: { label: 'Copy error details', onClick: event => void copy(event) },
      closeButton: true,
      description,
      duration: 12_000,
      id: TOAST_ID,
      position: 'top-right',
    })
  }
  const copy = async (event: { preventDefault(): void }) => {
    // The toast stays: its next text tells how the copying went.
    event.preventDefault()
    latest += 1
    const click = latest
    const isCopied = await navigator.clipboard.writeText(details).then(
      () => true,
      () => false,
    )
    if (click !== latest) return
    if (!isCopied) return show('Could not copy error details. Try again.')
    toast.success('Error details copied', {
      action: undefined,
      description: undefined,
      duration: 4000,
      id: TOAST_ID,
    })
  }
  show(title)
}
