import { createContext, type ReactNode, useContext, useEffect, useMemo, useRef, useState } from 'react'
import { AGENT_DRIVER_IDS } from '../../shared/agent-drivers.ts'
import { type ContextItem, taskContextTitle } from '../../shared/chat-context/index.ts'
import { type ChatScopeKey, parseChatScopeKey } from '../../shared/tasks/chat-scope.ts'
import { findTaskGroup } from '../../shared/tasks/task-groups.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import type { TaskGroup, WorkspaceTab } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { onWindowEvent, sendWindowEvent, type WorkspaceFileRef } from '../base/window-events.ts'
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
import { titleTargetOf, useTitleDraft } from './title-drafts.ts'
import { useWorkspace } from './workspace-store.ts'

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
}

/** Offers what is selected in a surface, or takes it back with null. All selections of an owner have one id. */
export type OfferSelection = (item: ContextItem | null, ownerId: string) => void

export interface WorkspaceChatContextValue extends ChatContext {
  workspacePath: string | null
  activeTab: WorkspaceTab | null
  activeGroup: TaskGroup | null
  /** The file that is being looked at, while no Task and no group is in view. */
  selectedFile: WorkspaceFileRef | null
  workspaceTabs: readonly WorkspaceTab[]
  workspaceGroups: readonly TaskGroup[]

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

const WorkspaceChatContext = createContext<WorkspaceChatContextValue | null>(null)

/** For views that also stand outside the workspace. */
export function useOptionalWorkspaceChat(): WorkspaceChatContextValue | null {
  return useContext(WorkspaceChatContext)
}

export function useWorkspaceChat(): WorkspaceChatContextValue {
  const chat = useOptionalWorkspaceChat()
  if (!chat) throw new Error('useWorkspaceChat must be used inside WorkspaceChatProvider')
  return chat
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

const selectWorkspace = <Value,>(workspace: Value) => workspace

/** Where surfaces and the chat beside them meet. It begins anew with every project. */
export function WorkspaceChatProvider({ children, hasDock }: { children: ReactNode; hasDock: boolean }) {
  const workspace = useWorkspace(selectWorkspace)
  const workspacePath = workspace?.rootPath ?? null
  const [state, setState] = useState(() => emptyState(workspacePath))
  const [agentBridge, setAgentBridge] = useState<AgentBridge>()
  if (state.workspacePath !== workspacePath) setState(emptyState(workspacePath))

  const activeTab = (workspace && findTask(workspace.tabs, workspace.activeTabId)) ?? null
  const activeGroup =
    (!activeTab && workspace && findTaskGroup(workspace.groups, workspace.activeGroupId)) || null
  const selectedFile = activeTab || activeGroup ? null : state.selectedFile
  // A file that was looked at before the Task must not come back after it.
  if (selectedFile !== state.selectedFile) setState(current => ({ ...current, selectedFile }))
  const workspaceTabs = workspace?.tabs ?? NO_TABS
  const workspaceGroups = workspace?.groups ?? NO_GROUPS
  const view = { activeGroup, activeTab, selectedFile, workspaceGroups, workspaceTabs }
  const chatScope = chatScopeOfView(view)
  const contextScope = contextScopeOfView(view)

  if (chatScope !== undefined && state.lastChatScope !== chatScope) {
    setState(current => visitScope(current, chatScope))
  }

  const settledContext = endDismissals(state.context, view)
  if (settledContext !== state.context) setState(current => ({ ...current, context: settledContext }))
  const context = useChatContext(view, settledContext)

  const chat = useMemo(() => {
    const setOpen = (scope: ChatScopeKey | undefined, open: boolean) => {
      const key = chatOpenStateKey(workspacePath, scope)
      if (key === undefined) return
      setState(current => ({
        ...current,
        entranceOver: current.entranceOver || !open,
        openStates: new Map(current.openStates).set(key, open),
      }))
    }
    const isChatOpenForScope = (scope: ChatScopeKey | undefined) => {
      const key = chatOpenStateKey(workspacePath, scope)
      if (key === undefined || scope === undefined) return true
      // Looking at a file is no reason to open a chat about it.
      return state.openStates.get(key) ?? parseChatScopeKey(scope)?.kind !== 'file'
    }
    return {
      chatOpen: isChatOpenForScope(chatScope),
      closeChat: () => setOpen(chatScope, false),
      closeChatForScope: (scope: ChatScopeKey) => setOpen(scope, false),
      isChatOpenForScope,
      openChat: () => setOpen(chatScope, true),
      openChatForScope: (scope: ChatScopeKey) => setOpen(scope, true),
    }
  }, [workspacePath, chatScope, state.openStates])

  const latest = useRef({ agentBridge, chatScope, openChat: chat.openChat, view, workspacePath })
  useEffect(() => {
    latest.current = { agentBridge, chatScope, openChat: chat.openChat, view, workspacePath }
  })

  const actions = useMemo(() => {
    const changeContext = (change: (context: ChatContextState, view: ChatView) => ChatContextState) =>
      setState(current => ({ ...current, context: change(current.context, latest.current.view) }))
    const offer =
      (kind: SelectionKind): OfferSelection =>
      (item, ownerId) =>
        changeContext((context, view) =>
          selectInContext(context, kind, { item, ownerId, scopeId: contextScopeOfView(view) }),
        )
    return {
      addContextMentionItem: (id: string) =>
        changeContext((context, view) => mentionInContext(context, view, id)),
      handleRemoveContextItem(id: string) {
        // What is selected on a canvas is the canvas's own: it deselects it.
        latest.current.agentBridge?.onRemoveContextItem?.(id)
        changeContext((context, view) => removeFromContext(context, view, id))
      },
      setBrowserSelectionContext: offer('browser'),
      setCanvasContextItems: (canvasItems: readonly ContextItem[]) =>
        changeContext(context => ({ ...context, canvasItems })),
      setDocumentSelectionContext: offer('document'),
      setMultiTableSelectionContext: offer('multiTable'),
      clearPendingMessage: (id: string) =>
        setState(current => ({
          ...current,
          pendingMessages: current.pendingMessages.filter(message => message.id !== id),
        })),
      registerAgentBridge(bridge: AgentBridge) {
        setAgentBridge(bridge)
        return () => setAgentBridge(current => (current === bridge ? undefined : current))
      },
    }
  }, [])

  useEffect(() => {
    const disposers = [
      onWindowEvent('corvana:open-chat', () => latest.current.openChat()),
      onWindowEvent('corvana:file-access', ({ file }) =>
        setState(current => ({ ...current, selectedFile: sameFile(current.selectedFile, file) })),
      ),
      onWindowEvent('corvana:submit-chat', ({ files, inlineRewriteId, openChat, source = 'chat', text }) => {
        if (!text.trim()) return
        const { agentBridge, chatScope, workspacePath } = latest.current
        const message: PendingChatMessage = {
          id: crypto.randomUUID(),
          text: text.trim(),
          source,
          files: pickChatAttachmentFiles(files).slice(0, PENDING_FILES_LIMIT),
          inlineRewriteId,
          openChat,
          scopeId: chatScope,
          workspacePath,
        }
        if (source === 'canvas') message.artifactConsumer = agentBridge?.createRunArtifactConsumer?.() ?? null
        setState(current => ({ ...current, pendingMessages: [...current.pendingMessages, message] }))
        if (openChat !== false) latest.current.openChat()
      }),
    ]
    return () => {
      for (const dispose of disposers) dispose()
    }
  }, [])

  const { chatOpen } = chat
  useEffect(() => {
    document.documentElement.dataset.corvanaChatOpen = String(chatOpen)
    sendWindowEvent('corvana:chat-open-change', { open: chatOpen })
  }, [chatOpen])

  const value: WorkspaceChatContextValue = {
    ...view,
    ...chat,
    ...context,
    ...actions,
    agentBridge,
    chatScope,
    contextScope,
    hasDock,
    pendingMessages: state.pendingMessages,
    playInitialChatEntrance: !state.entranceOver,
    visitedChatScopes: state.visitedChatScopes,
    workspacePath,
  }
  return <WorkspaceChatContext value={value}>{children}</WorkspaceChatContext>
}

/** The same object until something about it changes. */
function useChatContext(view: ChatView, state: ChatContextState): ChatContext {
  const { activeGroup, activeTab, selectedFile, workspaceGroups, workspaceTabs } = view
  const title = useTitleDraft(
    activeTab ? titleTargetOf(activeTab) : undefined,
    activeTab ? taskContextTitle(activeTab) : '',
  )
  return useMemo(
    () =>
      chatContextOf({ activeGroup, activeTab, selectedFile, workspaceGroups, workspaceTabs }, state, title),
    [activeGroup, activeTab, selectedFile, workspaceGroups, workspaceTabs, state, title],
  )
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
  const workspacePath = useWorkspaceChat().workspacePath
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
