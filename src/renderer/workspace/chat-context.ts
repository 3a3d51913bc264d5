import {
  activeTabContextItem,
  type ContextItem,
  fileContextItem,
  groupContextItem,
  readScopedContextItem,
  removeScopedContextItem,
  type ScopedContextChange,
  type ScopedContextItems,
  setScopedContextItem,
  taskContextItem,
  taskContextTitle,
} from '../../shared/chat-context/index.ts'
import { groupOfTask } from '../../shared/tasks/task-groups.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import type { TaskGroup } from '../../shared/workspace-record.ts'
import { type ChatView, contextScopeOfView } from './chat-scopes.ts'

/** What the chat in view hands to its agent along with the words. */

export type SelectionKind = 'browser' | 'document' | 'multiTable'

/** What the user, and the surfaces, have made of it. Every change makes a new one. */
export interface ChatContextState {
  /** What is in view, but was removed. */
  dismissed: readonly string[]
  /** Members of the group that were mentioned, by the chat that it was done in. */
  mentions: ReadonlyMap<string, readonly string[]>
  canvasItems: readonly ContextItem[]
  selections: Readonly<Record<SelectionKind, ScopedContextItems>>
}

const NO_SELECTIONS: ScopedContextItems = new Map()

export const EMPTY_CHAT_CONTEXT: ChatContextState = {
  dismissed: [],
  mentions: new Map(),
  canvasItems: [],
  selections: { browser: NO_SELECTIONS, document: NO_SELECTIONS, multiTable: NO_SELECTIONS },
}

export interface ChatContext {
  contextItems: readonly ContextItem[]
  /** What can be mentioned, also what is in the context already. */
  contextMentionItems: readonly ContextItem[]
}

/** `activeTabTitle`: as it is being typed. */
export function chatContextOf(view: ChatView, state: ChatContextState, activeTabTitle?: string): ChatContext {
  const { canvasItems, dismissed, mentions, selections } = state
  const mentioned = mentions.get(chatInView(view) ?? '') ?? []
  const members = mentionableTasks(view)
  const scope = contextScopeOfView(view)
  const selected = [selections.browser, selections.document, selections.multiTable]
  const items = [
    ...itemsInView(view, activeTabTitle).filter(({ id }) => !dismissed.includes(id)),
    ...members.filter(({ id }) => mentioned.includes(id)),
    ...canvasItems,
    ...selected.flatMap(held => readScopedContextItem(held, scope) ?? []),
  ]
  return {
    contextItems: [...new Map(items.map(item => [item.id, item])).values()],
    contextMentionItems: [...groupItems(view), ...members],
  }
}

/** What is in the context without anybody's doing. */
function itemsInView(view: ChatView, activeTabTitle?: string): ContextItem[] {
  const { activeTab, selectedFile } = view
  return [
    ...(activeTab && activeTab.kind !== 'agent'
      ? [activeTabContextItem(activeTab, activeTabTitle ?? taskContextTitle(activeTab))]
      : []),
    ...groupItems(view),
    ...(selectedFile ? [fileContextItem(selectedFile, true)] : []),
  ]
}

function groupInView({ activeGroup, activeTab, workspaceGroups }: ChatView): TaskGroup | undefined {
  return activeGroup ?? (activeTab ? groupOfTask(workspaceGroups, activeTab.id) : undefined)
}

function groupItems(view: ChatView): ContextItem[] {
  const group = groupInView(view)
  return group ? [groupContextItem(group, view.workspaceTabs)] : []
}

function mentionableTasks(view: ChatView): ContextItem[] {
  const others = groupInView(view)?.tabIds.filter(id => id !== view.activeTab?.id) ?? []
  return others.flatMap(id => findTask(view.workspaceTabs, id) ?? []).map(taskContextItem)
}

/** A chat that is a Task itself has its own mentions; the one beside a page belongs to the page's scope. */
function chatInView(view: ChatView): string | undefined {
  return view.activeTab?.kind === 'agent' ? view.activeTab.id : contextScopeOfView(view)
}

/** What was removed is back once something else was in view. Answers the same object when nothing was. */
export function endDismissals(state: ChatContextState, view: ChatView): ChatContextState {
  if (state.dismissed.length === 0) return state
  const shown = itemsInView(view).map(({ id }) => id)
  const dismissed = state.dismissed.filter(id => shown.includes(id))
  return dismissed.length === state.dismissed.length ? state : { ...state, dismissed }
}

export function mentionInContext(state: ChatContextState, view: ChatView, itemId: string): ChatContextState {
  if (state.dismissed.includes(itemId)) {
    return { ...state, dismissed: state.dismissed.filter(id => id !== itemId) }
  }
  const chat = chatInView(view)
  const isTask = mentionableTasks(view).some(({ id }) => id === itemId)
  if (chat === undefined || !isTask) return state
  const mentioned = new Set(state.mentions.get(chat)).add(itemId)
  return { ...state, mentions: new Map(state.mentions).set(chat, [...mentioned]) }
}

export function removeFromContext(state: ChatContextState, view: ChatView, itemId: string): ChatContextState {
  if (itemsInView(view).some(({ id }) => id === itemId)) {
    return { ...state, dismissed: [...state.dismissed, itemId] }
  }
  const chat = chatInView(view)
  const mentioned = (chat !== undefined && state.mentions.get(chat)) || []
  if (chat !== undefined && mentioned.includes(itemId)) {
    const rest = mentioned.filter(id => id !== itemId)
    return { ...state, mentions: new Map(state.mentions).set(chat, rest) }
  }
  const { browser, document, multiTable } = state.selections
  return {
    ...state,
    selections: {
      browser: removeScopedContextItem(browser, itemId),
      document: removeScopedContextItem(document, itemId),
      multiTable: removeScopedContextItem(multiTable, itemId),
    },
  }
}

/** Answers the same object when nothing about the selection changed. */
export function selectInContext(
  state: ChatContextState,
  kind: SelectionKind,
  change: ScopedContextChange,
): ChatContextState {
  const held = setScopedContextItem(state.selections[kind], change)
  if (held === state.selections[kind]) return state
  return { ...state, selections: { ...state.selections, [kind]: held } }
}
