import { AGENT_DRIVERS, type AgentDriverId } from '../../../shared/agent-drivers.ts'
import {
  CODEX_REQUEST_HEADING,
  type ContextItem,
  composeWorkspaceContextBlock,
  contextItemDisplayLabel,
  hasWorkspaceFileContext,
  stripCodexRequestHeading,
} from '../../../shared/chat-context/index.ts'
import type { ContextReference } from '../../../shared/conversation.ts'
import { appendChatTextReferences, splitChatTextReferences } from './chat-text-references.ts'
import type { ChatMessage, ChatMessageMetadata } from './types.ts'

/** How the context of a turn reaches the agent, the stored message and the running turn. */

export function composePromptText(
  contextItems: readonly ContextItem[],
  driverId: AgentDriverId,
  promptText: string,
): string {
  const context = composeWorkspaceContextBlock(contextItems)
  if (!context) return promptText
  if (driverId === 'codex') return `${context}${CODEX_REQUEST_HEADING}\n${promptText}`
  if (!promptText.startsWith('/')) return context + promptText
  // A command counts only at the very beginning of a message, so its context follows.
  const { selections, text } = splitChatTextReferences(promptText)
  return appendChatTextReferences(`${text}\n\n${context.trimEnd()}`, selections)
}

const LEADING_CONTEXT = /^(?:<workspace-context>\n[\s\S]*?\n<\/workspace-context>\s*)+/
const TRAILING_CONTEXT = '\n\n<workspace-context>\n'

/** The user's own words in a sent prompt. */
export function stripPromptContext(prompt: string): string {
  const context = prompt.startsWith('/') ? prompt.lastIndexOf(TRAILING_CONTEXT) : -1
  if (context !== -1 && prompt.endsWith('\n</workspace-context>')) return prompt.slice(0, context)
  const words = prompt.replace(LEADING_CONTEXT, '')
  // Only context has the heading after it; elsewhere it is something that the user wrote.
  return words === prompt ? prompt : stripCodexRequestHeading(words)
}

const MAX_LABEL_LENGTH = 500
const MAX_DETAIL_LENGTH = 2048

function contextReferenceOf(item: ContextItem): ContextReference {
  const { browserPageLocation, filePath, fileType, id, referenceText, tabKind } = item
  return {
    id,
    kind: referenceKind(item),
    label: contextItemDisplayLabel(item).slice(0, MAX_LABEL_LENGTH) || 'Context',
    detail: (browserPageLocation ?? filePath ?? referenceText ?? '').slice(0, MAX_DETAIL_LENGTH),
    ...(fileType && { fileType }),
    ...(tabKind && { tabKind }),
  }
}

function referenceKind({ kind, mimeType, tabKind }: ContextItem): ContextReference['kind'] {
  if (kind === 'group') return 'group'
  if (tabKind === 'browser') return 'browser'
  if (mimeType === 'inode/directory') return 'folder'
  return kind === 'file' || tabKind === 'document' ? 'file' : 'resource'
}

/** What a sent message keeps of its context, for its chips. */
export function userMessageReferenceMetadata(items: readonly ContextItem[]): ChatMessageMetadata {
  const contextReferences = items.filter(item => item.kind !== 'browser-selection').map(contextReferenceOf)
  const browserSelectionReferences = items.flatMap(item => item.browserSelectionReference ?? [])
  return {
    ...(contextReferences.length > 0 && { contextReferences }),
    ...(browserSelectionReferences.length > 0 && { browserSelectionReferences }),
  }
}

export type SteerContexts = ReadonlyMap<string, ContextItem>

/** The context that a run started with and that its steered messages may name again. */
export function steerContextSnapshot(items: readonly ContextItem[]): SteerContexts {
  return new Map(items.filter(isSteerable).map(item => [item.id, { ...item }]))
}

function isSteerable({ isCurrentContext, kind }: ContextItem): boolean {
  return kind === 'active-tab' || kind === 'group' || (kind === 'file' && isCurrentContext === true)
}

const COMPARED_FIELDS = [
  'kind',
  'label',
  'text',
  'filePath',
  'browserPageLocation',
  'browserPageReadIdentity',
] as const

/** A running turn takes words, not new context. */
export function canSteerWithContext(
  items: readonly ContextItem[],
  snapshot: SteerContexts | undefined,
): boolean {
  if (!snapshot) return false
  return items.every(item => {
    const known = snapshot.get(item.id)
    return known && isSteerable(item) && COMPARED_FIELDS.every(field => item[field] === known[field])
  })
}

/** Why an agent can't work with this context, for the user. */
export function contextRefusal(
  driverId: AgentDriverId,
  items: readonly ContextItem[],
  place: 'beside' | 'task',
): string | undefined {
  const { contextFiles, name } = AGENT_DRIVERS[driverId]
  if (contextFiles !== 'none' || !items.some(({ kind }) => kind === 'file')) return undefined
  return place === 'task'
    ? refusalInTask(name)
    : `${name} cannot read workspace file paths. Remove the file context and use the workspace tools.`
}

const refusalInTask = (name: string) =>
  `${name} cannot read workspace file paths. Remove the file context or start a new conversation and use workspace tools.`

/** The same for all that was ever sent along in a conversation. */
export function conversationContextRefusal(
  driverId: AgentDriverId,
  messages: readonly ChatMessage[],
  place: 'beside' | 'task',
): string | undefined {
  const { contextFiles, name } = AGENT_DRIVERS[driverId]
  const namesFile = ({ parts, role }: ChatMessage) =>
    role === 'user' && parts.some(part => part.type === 'text' && hasWorkspaceFileContext(part.text))
  if (contextFiles !== 'none' || !messages.some(namesFile)) return undefined
  return place === 'task'
    ? refusalInTask(name)
    : `${name} cannot read workspace file paths from earlier messages. Start a new conversation to continue with workspace tools.`
}

/** For a surface that lends its tools: with the path in hand an agent would change the file below the open editor. */
export function contextWithoutCurrentFile(
  items: readonly ContextItem[],
  driverId: AgentDriverId,
): readonly ContextItem[] {
  if (AGENT_DRIVERS[driverId].contextFiles === 'all') return items
  return items.filter(({ isCurrentContext, kind }) => kind !== 'file' || !isCurrentContext)
}
