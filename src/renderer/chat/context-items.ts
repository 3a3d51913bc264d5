/*
 * Carries context items along three ways. For the agent they become a numbered block in front of
 * the prompt, which stripPromptContext takes off again to get back the user's words. For the
 * stored message they are cut down to short references. For a running turn, a snapshot of the
 * items it started with decides whether a further message may join it.
 */
import type { AgentDriverId } from '../../shared/agent-drivers.ts'
import type { ContextReference } from '../../shared/conversation.ts'
import type { ChatMessageMetadata, ContextItem } from './types.ts'

/** How the context of a turn reaches the agent, the stored message and the running turn. */

const CONTEXT_TAG = /<(\/?workspace-context)>/g
/**
 * Written by composePromptText and searched for by stripPromptContext, so both have to use this
 * one text.
 */
export const CODEX_REQUEST_HEADING = '## My request for Codex:'

/** What stands between the tags comes from titles and pages: none of it may end the block. */
export function composeWorkspaceContextBlock(items: readonly ContextItem[]): string {
  if (items.length === 0) return ''
  // Only the angle brackets of the two tags are escaped. This also lets stripPromptContext stop at
  // the first closing tag, which is then the block's own.
  const clean = (text: string) => text.replace(CONTEXT_TAG, '&lt;$1&gt;')
  const entries = items.map(({ label, text }, index) => `${index + 1}. ${clean(label)}\n${clean(text)}`)
  return ['<workspace-context>', ...entries, '</workspace-context>', ''].join('\n')
}

export function composePromptText(
  contextItems: readonly ContextItem[],
  driverId: AgentDriverId,
  promptText: string,
): string {
  // Without items the block is empty, and then the heading is left out as well: the prompt goes
  // out unchanged.
  const context = composeWorkspaceContextBlock(contextItems)
  const heading = context && driverId === 'codex' ? `${CODEX_REQUEST_HEADING}\n` : ''
  return context + heading + promptText
}

/** The user's own words in a sent prompt. */
export function stripPromptContext(prompt: string): string {
  const text = prompt.replace(/<workspace-context>[\s\S]*?<\/workspace-context>\s*/g, '')
  const heading = text.lastIndexOf(CODEX_REQUEST_HEADING)
  return heading === -1 ? text : text.slice(heading + CODEX_REQUEST_HEADING.length).trimStart()
}

export function contextItemDisplayLabel({ displayLabel, kind, label }: ContextItem): string {
  if (displayLabel) return displayLabel
  // Only these kinds lose a prefix: "File: a.md" becomes "a.md" for a file, while another kind
  // keeps it.
  const hasPrefix = kind === 'active-tab' || kind === 'file' || kind === 'group' || kind === 'task'
  return hasPrefix ? label.replace(/^(?:Active tab|File|Group|Task):\s*/, '') : label
}

const MAX_LABEL_LENGTH = 500
const MAX_DETAIL_LENGTH = 2048

/**
 * The detail is the first of page location, file path and reference text that is there. An empty
 * label becomes "Context", and both texts are cut to their longest length.
 */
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

/**
 * The order matters: a directory is tested before files, so that an item of kind "file" with the
 * directory type becomes a folder.
 */
function referenceKind({ kind, mimeType, tabKind }: ContextItem): ContextReference['kind'] {
  if (kind === 'group') return 'group'
  if (tabKind === 'browser') return 'browser'
  if (mimeType === 'inode/directory') return 'folder'
  return kind === 'file' || tabKind === 'document' ? 'file' : 'resource'
}

/** What a sent message keeps of its context, for its chips. */
export function userMessageReferenceMetadata(items: readonly ContextItem[]): ChatMessageMetadata {
  // Selections from a page are left out here because they have a list of their own below.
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
  // Each item is copied, so that fields set on the original later don't change what the run is
  // compared with.
  return new Map(items.filter(isSteerable).map(item => [item.id, { ...item }]))
}

/**
 * A file counts only while it is the current context, not when it was added otherwise.
 */
function isSteerable({ isCurrentContext, kind }: ContextItem): boolean {
  return kind === 'active-tab' || kind === 'group' || (kind === 'file' && isCurrentContext === true)
}

/**
 * The id finds the item, and these fields must then be strictly equal. A tab that has moved to
 * another page keeps its id but no longer matches.
 */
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
  // Without a snapshot nothing may be steered, not even a message without context. With one, an
  // empty list passes.
  if (!snapshot) return false
  return items.every(item => {
    const known = snapshot.get(item.id)
    return known && isSteerable(item) && COMPARED_FIELDS.every(field => item[field] === known[field])
  })
}
