import { createContext, type ReactNode, useContext, useEffect, useState } from 'react'
import { AGENT_DRIVER_IDS } from '../../shared/agent-drivers.ts'
import { type ContextItem, taskContextTitle } from '../../shared/chat-context/index.ts'
import { disposeAll } from '../../shared/disposers.ts'
import { lastPathSegment, rebasePath } from '../../shared/file-paths.ts'
import { type ChatScopeKey, fileChatScopeKey, parseChatScopeKey } from '../../shared/tasks/chat-scope.ts'
import { findTaskGroup } from '../../shared/tasks/task-groups.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import type { TaskGroup, WorkspaceTab } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { useStoreValue, ValueStore } from '../base/value-store.ts'
import {
  onWindowEvent,
  sendWindowEvent,
  type WindowEvents,
  type WorkspaceFileRef,
} from '../base/window-events.ts'
import type { AgentBridge, ArtifactConsumer } from './agent-bridge.ts'
import {
  type ChatContext,
  type ChatContextState,
  chatContextOf,
  EMPTY_CHAT_CONTEXT,
  endDismissals,
  mentionInContext,
  removeFromContext,
  type SelectionKind,
  selectInContext,
} from './chat-context.ts'
import {
  type ChatAttachmentFile,
  type ChatView,
  chatOpenStateKey,
  chatScopeOfView,
  contextScopeOfView,
  pickChatAttachmentFiles,
} from './chat-scopes.ts'
import { endCaughtUpDraft, subscribeTitleDrafts, titleInView, titleTargetOf } from './title-drafts.ts'
import { getWorkspace, type OpenWorkspace, subscribeWorkspace, useWorkspace } from './workspace-store.ts'

/** A message that another view handed to the chat and that no chat has taken yet. */
export interface PendingChatMessage {
  id: string
  text: string
  source: 'canvas' | 'chat'
  files: ChatAttachmentFile[]
  inlineRewriteId?: string
  openChat?: false
  scopeId?: ChatScopeKey
  workspacePath: string | null
  artifactConsumer?: ArtifactConsumer | null
  /** What was in view and selected when it was written. */
  contextItems: readonly ContextItem[]
}

/** Offers what is selected in a surface, or takes it back with null. All selections of an owner have one id. */
export type OfferSelection = (item: ContextItem | null, ownerId: string) => void

/** What surfaces and chats share. The functions stay the same; those without a scope are about what is in view when called. */
export interface WorkspaceChat extends ChatContext, ChatView {
  workspacePath: string | null

  /** The chat that belongs to the view. */
  chatScope: ChatScopeKey | undefined
  /** Where the selections of the surface in view belong. */
  contextScope: ChatScopeKey | undefined
  /** Whether pages have a chat beside them at all. */
  hasDock: boolean
  chatOpen: boolean
  openChat: () => void
  closeChat: () => void
  isChatOpenForScope: (scope: ChatScopeKey | undefined) => boolean
  openChatForScope: (scope: ChatScopeKey) => void
  closeChatForScope: (scope: ChatScopeKey) => void
  /** True until the first change of scope after the start. */
  playInitialChatEntrance: boolean
  visitedChatScopes: readonly { id: ChatScopeKey; workspacePath: string | null }[]

  addContextMentionItem: (id: string) => void
  handleRemoveContextItem: (id: string) => void
  setBrowserSelectionContext: OfferSelection
  setDocumentSelectionContext: OfferSelection
  setMultiTableSelectionContext: OfferSelection
  setCanvasContextItems: (items: readonly ContextItem[]) => void

  agentBridge: AgentBridge | undefined
  /** Lends a bridge until the answered function is called. */
  registerAgentBridge: (bridge: AgentBridge) => () => void

  pendingMessages: readonly PendingChatMessage[]
  clearPendingMessage: (id: string) => void
}

const VISITED_SCOPES_LIMIT = 30
const PENDING_FILES_LIMIT = 8

interface ProjectChatState {
  workspacePath: string | null
  selectedFile: WorkspaceFileRef | null
  context: ChatContextState
  openStates: ReadonlyMap<string, boolean>
  pendingMessages: readonly PendingChatMessage[]
  visitedChatScopes: readonly { id: ChatScopeKey; workspacePath: string | null }[]
  lastChatScope?: ChatScopeKey
  entranceOver: boolean
}

const emptyState = (workspacePath: string | null): ProjectChatState => ({
  workspacePath,
  selectedFile: null,
  context: EMPTY_CHAT_CONTEXT,
  openStates: new Map(),
  pendingMessages: [],
  visitedChatScopes: [],
  entranceOver: false,
})

/** Answers the same object when nothing about the items changed. */
function sameItems(before: readonly ContextItem[], after: readonly ContextItem[]): readonly ContextItem[] {
  const isSame =
    before.length === after.length && after.every((item, index) => sameFields(before[index]!, item))
  return isSame ? before : after
}

function sameFields<Fields extends object>(a: Fields, b: Fields): boolean {
  const fields = Object.keys({ ...a, ...b }) as (keyof Fields)[]
  return fields.every(field => Object.is(a[field], b[field]))
}

/** What is in view. A file that was looked at before a Task doesn't come back after it. */
function viewOf(workspace: OpenWorkspace | null | undefined, file: WorkspaceFileRef | null): ChatView {
  const { activeGroupId, activeTabId, groups = NO_GROUPS, tabs = NO_TABS } = workspace ?? {}
  const activeTab = findTask(tabs, activeTabId) ?? null
  const activeGroup = (!activeTab && findTaskGroup(groups, activeGroupId)) || null
  const selectedFile = activeTab || activeGroup ? null : file
  return { activeGroup, activeTab, selectedFile, workspaceGroups: groups, workspaceTabs: tabs }
}

function chatOpenReader({
  openStates,
  workspacePath,
}: ProjectChatState): WorkspaceChat['isChatOpenForScope'] {
  return scope => {
    const key = chatOpenStateKey(workspacePath, scope)
    if (key === undefined || scope === undefined) return true
    // Looking at a file is no reason to open a chat about it.
    return openStates.get(key) ?? parseChatScopeKey(scope)?.kind !== 'file'
  }
}

/** Where surfaces and the chat beside them meet. It begins anew with every project. */
class WorkspaceChatHub {
  readonly store: ValueStore<WorkspaceChat>
  #state = emptyState(null)

  constructor(hasDock: boolean) {
    const view = viewOf(null, null)
    this.store = new ValueStore<WorkspaceChat>({
      ...view,
      ...this.#actions(),
      agentBridge: undefined,
      chatOpen: true,
      chatScope: undefined,
      contextItems: [],
      contextMentionItems: [],
      contextScope: undefined,
      hasDock,
      isChatOpenForScope: chatOpenReader(this.#state),
      pendingMessages: this.#state.pendingMessages,
      playInitialChatEntrance: true,
      visitedChatScopes: this.#state.visitedChatScopes,
      workspacePath: null,
    })
    this.#follow()
  }

  connect(): () => void {
    const disposers = [
      subscribeWorkspace(() => this.#follow()),
      subscribeTitleDrafts(() => this.#follow()),
      onWindowEvent('corvana:open-chat', () => this.store.get().openChat()),
      onWindowEvent('corvana:file-access', ({ file }) =>
        this.#change(state => ({ selectedFile: sameFile(state.selectedFile, file) })),
      ),
      onWindowEvent('corvana:submit-chat', message => this.#submit(message)),
      onWindowEvent('corvana:workspace-entry-moved', ({ newPath, oldPath }) =>
        this.#change(state => followFile(state, oldPath, newPath)),
      ),
    ]
    // The project may have changed since this was made.
    this.#follow()
    return () => disposeAll(disposers)
  }

  #change(change: (state: ProjectChatState) => Partial<ProjectChatState>): void {
    this.#follow({ ...this.#state, ...change(this.#state) })
  }

  /** Brings everything in step with the open project. Who reads what is the same as before isn't told. */
  #follow(changed = this.#state): void {
    const workspace = getWorkspace()
    const workspacePath = workspace?.rootPath ?? null
    const before = this.store.get()
    const { openStates } = this.#state
    let state = changed.workspacePath === workspacePath ? changed : emptyState(workspacePath)
    const view = viewOf(workspace, state.selectedFile)
    const chatScope = chatScopeOfView(view)
    if (chatScope !== undefined && state.lastChatScope !== chatScope) state = visitScope(state, chatScope)
    const context = endDismissals(state.context, view)
    this.#state = { ...state, context, selectedFile: view.selectedFile }

    const { contextItems, contextMentionItems } = chatContextOf(view, context, this.#titleOf(view.activeTab))
    const isChatOpenForScope =
      state.openStates === openStates ? before.isChatOpenForScope : chatOpenReader(state)
    const now: WorkspaceChat = {
      ...before,
      ...view,
      chatOpen: isChatOpenForScope(chatScope),
      chatScope,
      contextItems: sameItems(before.contextItems, contextItems),
      contextMentionItems: sameItems(before.contextMentionItems, contextMentionItems),
      contextScope: contextScopeOfView(view),
      isChatOpenForScope,
      pendingMessages: state.pendingMessages,
      playInitialChatEntrance: !state.entranceOver,
      visitedChatScopes: state.visitedChatScopes,
      workspacePath,
    }
    if (!sameFields(before, now)) this.store.set(now)
  }

  /** As it is being typed. */
  #titleOf(tab: WorkspaceTab | null): string | undefined {
    if (!tab) return undefined
    const target = titleTargetOf(tab)
    const stored = taskContextTitle(tab)
    const { activeTab: before } = this.store.get()
    // No other view may be there to notice it, with the sidebar closed.
    if (before?.id !== tab.id || taskContextTitle(before) !== stored) endCaughtUpDraft(target, stored)
    return titleInView(target, stored)
  }

  #setOpen(scope: ChatScopeKey | undefined, open: boolean): void {
    const key = chatOpenStateKey(this.#state.workspacePath, scope)
    if (key === undefined) return
    this.#change(({ entranceOver, openStates }) => ({
      entranceOver: entranceOver || !open,
      openStates: new Map(openStates).set(key, open),
    }))
  }

  #submit({
    files,
    inlineRewriteId,
    openChat,
    source = 'chat',
    text,
  }: WindowEvents['corvana:submit-chat']): void {
    if (!text.trim()) return
    const { agentBridge, chatScope, contextItems, workspacePath } = this.store.get()
    const message: PendingChatMessage = {
      id: crypto.randomUUID(),
      contextItems,
      text: text.trim(),
      source,
      files: pickChatAttachmentFiles(files).slice(0, PENDING_FILES_LIMIT),
      inlineRewriteId,
      openChat,
      scopeId: chatScope,
      workspacePath,
    }
    if (source === 'canvas') message.artifactConsumer = agentBridge?.createRunArtifactConsumer?.() ?? null
    this.#change(({ pendingMessages }) => ({ pendingMessages: [...pendingMessages, message] }))
    if (openChat !== false) this.#setOpen(chatScope, true)
  }

  /** They stay the same functions. */
  #actions() {
    const changeContext = (change: (context: ChatContextState, view: ChatView) => ChatContextState) =>
      this.#change(({ context }) => ({ context: change(context, this.store.get()) }))
    const offer =
      (kind: SelectionKind): OfferSelection =>
      (item, ownerId) =>
        changeContext((context, view) =>
          selectInContext(context, kind, { item, ownerId, scopeId: contextScopeOfView(view) }),
        )
    const setBridge = (agentBridge: AgentBridge | undefined) =>
      this.store.set({ ...this.store.get(), agentBridge })
    return {
      addContextMentionItem: (id: string) =>
        changeContext((context, view) => mentionInContext(context, view, id)),
      handleRemoveContextItem: (id: string) => {
        // What is selected on a canvas is the canvas's own: it deselects it.
        this.store.get().agentBridge?.onRemoveContextItem?.(id)
        changeContext((context, view) => removeFromContext(context, view, id))
      },
      setBrowserSelectionContext: offer('browser'),
      setCanvasContextItems: (canvasItems: readonly ContextItem[]) =>
        changeContext(context => ({ ...context, canvasItems })),
      setDocumentSelectionContext: offer('document'),
      setMultiTableSelectionContext: offer('multiTable'),
      clearPendingMessage: (id: string) =>
        this.#change(({ pendingMessages }) => ({
          pendingMessages: pendingMessages.filter(message => message.id !== id),
        })),
      closeChat: () => this.#setOpen(this.store.get().chatScope, false),
      closeChatForScope: (scope: ChatScopeKey) => this.#setOpen(scope, false),
      openChat: () => this.#setOpen(this.store.get().chatScope, true),
      openChatForScope: (scope: ChatScopeKey) => this.#setOpen(scope, true),
      registerAgentBridge: (bridge: AgentBridge) => {
        setBridge(bridge)
        return () => {
          if (this.store.get().agentBridge === bridge) setBridge(undefined)
        }
      },
    }
  }
}

/** A file that is looked at keeps its chat, and that one stays open or closed. */
function followFile(state: ProjectChatState, oldPath: string, newPath: string): Partial<ProjectChatState> {
  const { openStates, selectedFile, workspacePath } = state
  const path = selectedFile && rebasePath(selectedFile.path, oldPath, newPath)
  if (!selectedFile || path === null || path === selectedFile.path) return {}
  const moved = { ...selectedFile, name: lastPathSegment(path), path }
  const [before, after] = [selectedFile, moved].map(
    file => chatOpenStateKey(workspacePath, fileChatScopeKey(file))!,
  )
  const open = openStates.get(before!)
  return {
    selectedFile: moved,
    ...(open !== undefined && { openStates: new Map(openStates).set(after!, open) }),
  }
}

const WorkspaceChatContext = createContext<ValueStore<WorkspaceChat> | null>(null)

/** `hasDock`: whether pages have a chat beside them at all. */
export function WorkspaceChatProvider({ children, hasDock }: { children: ReactNode; hasDock: boolean }) {
  const [hub] = useState(() => new WorkspaceChatHub(hasDock))
  useEffect(() => hub.connect(), [hub])
  const chatOpen = useStoreValue(hub.store, chat => chat.chatOpen)
  useEffect(() => {
    document.documentElement.dataset.corvanaChatOpen = String(chatOpen)
    sendWindowEvent('corvana:chat-open-change', { open: chatOpen })
  }, [chatOpen])
  return <WorkspaceChatContext value={hub.store}>{children}</WorkspaceChatContext>
}

const NO_CHAT = new ValueStore(null)

/** For views that also stand outside the workspace: there it reads null. */
export function useOptionalWorkspaceChat<Selected>(
  select: (chat: WorkspaceChat | null) => Selected,
  isSame?: (a: Selected, b: Selected) => boolean,
): Selected {
  const store: ValueStore<WorkspaceChat | null> = useContext(WorkspaceChatContext) ?? NO_CHAT
  return useStoreValue(store, select, isSame)
}

/** The component is drawn again only when what it reads changes, see `useStoreValue`. */
export function useWorkspaceChat<Selected>(
  select: (chat: WorkspaceChat) => Selected,
  isSame?: (a: Selected, b: Selected) => boolean,
): Selected {
  return useOptionalWorkspaceChat(chat => {
    if (!chat) throw new Error('useWorkspaceChat must be used inside WorkspaceChatProvider')
    return select(chat)
  }, isSame)
}

const NO_TABS: readonly WorkspaceTab[] = []
const NO_GROUPS: readonly TaskGroup[] = []

/** The same object when nothing about the file changed. */
function sameFile(current: WorkspaceFileRef | null, file: WorkspaceFileRef): WorkspaceFileRef {
  const isSame =
    current?.path === file.path && current.name === file.name && current.fileType === file.fileType
  return isSame ? current : file
}

function visitScope(state: ProjectChatState, id: ChatScopeKey): ProjectChatState {
  const { lastChatScope, visitedChatScopes, workspacePath } = state
  const isKnown = visitedChatScopes.some(scope => scope.id === id)
  return {
    ...state,
    entranceOver: state.entranceOver || lastChatScope !== undefined,
    lastChatScope: id,
    visitedChatScopes: isKnown
      ? visitedChatScopes
      : [...visitedChatScopes, { id, workspacePath }].slice(-VISITED_SCOPES_LIMIT),
  }
}

/** Ends the agents' sessions of a project that the window has left. */
export function ReleaseAgentSessionsOnWorkspaceChange() {
  const workspacePath = useWorkspace(workspace => workspace?.rootPath ?? null)
  useEffect(() => {
    if (workspacePath === null) return undefined
    return () => {
      for (const driverId of AGENT_DRIVER_IDS) {
        // They end by themselves after a while, too.
        ipc.client.agent.releaseSessions({ driverId, workspacePath }).catch(() => undefined)
      }
    }
  }, [workspacePath])
  return null
}
