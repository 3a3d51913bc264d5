import type { AgentDriverId } from '../../shared/agent-drivers.ts'
import type { ArchivedAgentTab, SavedConversation } from '../../shared/conversation.ts'
import type { TerminalLayout } from '../../shared/terminal-layout.ts'
import type { UpdaterStatus } from '../../shared/updater-status.ts'
import type {
  ClosedDraft,
  ProjectRecord,
  TabKind,
  WorkspaceFileType,
  WorkspaceTab,
} from '../../shared/workspace-record.ts'
import type { WorkspaceSyncEvent } from '../../shared/workspace-tree.ts'

/**
 * How parts of one page that don't own each other talk. Every event of the page stands in this table with what it
 * carries, so that a misspelt name or detail doesn't compile. Events never leave the page.
 *
 * Some details are collectors: the sender puts empty lists or cleared flags in, listeners fill them during the
 * dispatch, and the sender reads them when `sendWindowEvent` returns.
 */
export interface WindowEvents {
  // Tasks, pages and resources
  'corvana:workspace-tabs-change': { projectId: string }
  'corvana:workspace-new-task-page-open': undefined
  'corvana:workspace-new-task-page-close': undefined
  'corvana:workspace-coming-soon-page-open': undefined
  'corvana:workspace-new-task-resource-create': {
    kind: TabKind
    title?: string
    url?: string
    agentDriverId?: AgentDriverId
    agentInitialPrompt?: string
    initialTabData?: unknown
  }
  'corvana:workspace-tab-transform': {
    tabId: string
    kind: TabKind
    title?: string
    url?: string
    agentDriverId?: AgentDriverId
    agentInitialPrompt?: string
    createInGroup?: boolean
    groupId?: string
  }
  'corvana:workspace-create-group': undefined
  'corvana:workspace-create-research-group': { query: string; sourceIds: string[]; tabId?: string }
  'corvana:workspace-open-task': { tabId: string }
  'corvana:workspace-tab-title-change': { tabId: string; title: string }
  'corvana:workspace-tab-header-action': {
    action: 'delete' | 'duplicate' | 'pin'
    tabId: string
    /** With `title`, for a Task that shows a file of the project. */
    filePath?: string
    title?: string
  }
  'corvana:workspace-save-draft-to-files': { tabId: string }
  'corvana:canvas-sidebar-open-change': { open: boolean; showWindowControls: boolean }

  // Files
  'corvana:workspace-root-file-create': { kind: 'directory' } | { kind: 'file'; fileType: WorkspaceFileType }
  'corvana:workspace-files-change': { rootPath?: string }
  'corvana:workspace-add-file-to-task': { file: WorkspaceFileRef; groupId?: string; pinned?: boolean }
  'corvana:workspace-open-file-in-new-task': {
    file: WorkspaceFileRef
    inheritSourcePlacement?: boolean
    /** The path comes from text that an agent or a page wrote: it may lie outside the project. */
    requireWorkspaceContainment?: boolean
  }
  'corvana:workspace-open-file': { filePath: string }
  'corvana:workspace-import-file': undefined
  'corvana:workspace-file-renamed': {
    name: string
    oldPath: string
    newPath: string
    title: string
    operationId?: number
    preserveEmptyTitle?: boolean
  }
  /** A file or a folder, also one that nothing shows. */
  'corvana:workspace-entry-moved': { oldPath: string; newPath: string }
  'corvana:workspace-file-preview-ready': { filePath: string }
  'corvana:workspace-document-title-flush': {
    filePath: string
    /** Collects operations that write pending changes, and then hold further ones until the file has its new name. */
    renameStarts: AsyncOperation[]
    /** Collects what lets them go on, one for each start. */
    renameEnds: (() => void)[]
  }
  'corvana:workspace-session-document-title-applied': {
    tabId: string
    title: string
    preserveEmptyTitle?: boolean
    /** Set by the document when it is open: it then writes the title into its text. */
    handled?: boolean
  }
  'corvana:workspace-document-link-open': { source: { kind: 'file'; filePath: string }; url: string }
  'corvana:office-path-changed': { projectId: string; tabId: string; filePath: string }

  // Titles: sent through `title-drafts.ts`, which records the draft first
  'corvana:workspace-title-draft': {
    target: TitleTarget
    title: string
    source?: 'document' | 'header'
    operationId?: number
    preserveEmptyTitle?: boolean
  }
  'corvana:workspace-title-commit': TitleCommit
  'corvana:workspace-title-cancel': { target: TitleTarget; operationId?: number; error?: string }
  'corvana:workspace-title-conflict': TitleCommit

  // Surfaces, saving and closing
  'corvana:workspace-tab-flush-request': {
    tabId?: string
    filePath?: string
    flushes: AsyncOperation[]
    /** The file is about to have another path. */
    isMove?: boolean
  }
  'corvana:workspace-tab-empty-state-request': { tabId: string; handled: boolean; isEmpty: boolean }
  'corvana:workspace-document-close-guard-request': DocumentCloseGuard
  'corvana:workspace-document-conflict-focus': DocumentCloseGuard
  'corvana:workspace-agent-archive-prepare': {
    tabId: string
    flushes: AsyncOperation[]
    commits: (() => void)[]
    cancels: ((restored?: SavedConversation) => void)[]
  }
  'corvana:workspace-agent-archive-restore-request': {
    projectId: string
    archive: ArchivedAgentTab
    restoreConversation: AsyncOperation
    restorations: AsyncOperation[]
  }
  'corvana:workspace-closed-draft-archive-request': {
    projectId: string
    action: 'delete' | 'restore'
    draft: ClosedDraft
    handlers: AsyncOperation[]
  }
  'corvana:project-conflict': { error: unknown; projectId: string }

  // Browser and terminal Tasks
  'corvana:browser-address-focus': undefined
  'corvana:browser-reload-request': { tabId: string }
  'corvana:workspace-tab-browser-metadata-change': {
    tabId: string
    title?: string
    url?: string
    faviconUrl?: string
    browserPageReadIdentity?: string
  }
  'corvana:workspace-tab-browser-audio-change': { tabId: string; isAudible: boolean; isMuted: boolean }
  'corvana:workspace-tab-status-change': { tabId: string; status: 'exited' | 'running' }
  'corvana:workspace-terminal-close-request': { tabId: string }
  'corvana:workspace-terminal-layout-change': { tabId: string; layout: TerminalLayout }

  /** A design system has other values now: the whole set, by names such as `primary`. */
  'corvana:design-system-tokens-change': {
    projectId: string
    tabId: string
    tokenValues: Readonly<Record<string, string>>
  }

  // Chat
  'corvana:active-tab-change': { tab: WorkspaceTab | null }
  'corvana:chat-open-change': { open: boolean }
  'corvana:file-access': { file: WorkspaceFileRef & { mimeType?: string } }
  'corvana:open-chat': undefined
  /** For each message box that is there. */
  'corvana:add-chat-screenshot': { file: File }
  'corvana:submit-chat': {
    text: string
    files?: unknown[]
    inlineRewriteId?: string
    openChat?: false
    source?: 'canvas' | 'chat'
  }
  'corvana:inline-rewrite-result': {
    requestId: string
    phase: 'error' | 'result' | 'streaming'
    replacement?: string
    errorText?: string
  }
  /** Conversations of a project were changed outside their chats. */
  'corvana:workspace-conversations-changed': { projectPath: string }
  'corvana:workspace-agent-session-status-change': {
    projectId?: string
    tabId: string
    status: AgentSessionStatus
  }
  'corvana:workspace-chat-scope-status-change': { scopeId: string; status: AgentSessionStatus }
  'corvana:agent-model-selection-change': undefined
  'corvana:agent-default-driver-change': string

  // Scheduled tasks
  'corvana:scheduled-tasks-change': undefined
  'corvana:scheduled-task-undo-change': undefined
  'corvana:open-scheduled-task': { taskId: string }

  // Projects
  'corvana:workspace-change': { rootPath: string | null }
  'corvana:home-projects-change': { projects: ProjectRecord[] }

  // Pushed by the main process; the bridge script dispatches them
  'corvana:workspace-sync': WorkspaceSyncEvent
  'corvana:updater-state-change': UpdaterStatus
}

type AsyncOperation = () => Promise<unknown>

export interface WorkspaceFileRef {
  name: string
  path: string
  fileType?: WorkspaceFileType
}

/** What a title belongs to. */
export type TitleTarget =
  { kind: 'tab'; id: string } | { kind: 'group'; id: string } | { kind: 'file'; filePath: string }

export interface TitleCommit {
  target: TitleTarget
  title: string
  operationId?: number
  preserveEmptyTitle?: boolean
}

interface DocumentCloseGuard {
  tabId?: string
  filePath?: string
  /** A save that hasn't ended by now counts as one that has failed. */
  isOverdue?: boolean
  /** Set by the surface that holds unsaved changes: its Task or file. */
  blocked?: WorkspaceTab
}

export type AgentSessionStatus = 'completed' | 'failed' | 'running' | 'stopped'

export type WindowEventName = keyof WindowEvents

/** Events without a detail take none; the rest need theirs. */
type DetailArguments<Name extends WindowEventName> = WindowEvents[Name] extends undefined
  ? []
  : [detail: WindowEvents[Name]]

/** Runs every listener before it returns. False when a listener cancelled the event. */
export function sendWindowEvent<Name extends WindowEventName>(
  name: Name,
  ...[detail]: DetailArguments<Name>
): boolean {
  return window.dispatchEvent(new CustomEvent(name, { detail, cancelable: true }))
}

/** What the bridge script tells is copied each time that it is read, and the list of a large folder takes long. */
const details = new WeakMap<Event, unknown>()

function detailOf(event: Event): unknown {
  if (!details.has(event)) details.set(event, (event as CustomEvent).detail)
  return details.get(event)
}

/** Returns the function that stops listening. */
export function onWindowEvent<Name extends WindowEventName>(
  name: Name,
  listener: (detail: WindowEvents[Name], event: Event) => void,
): () => void {
  const handler = (event: Event) => listener(detailOf(event) as WindowEvents[Name], event)
  window.addEventListener(name, handler)
  return () => window.removeEventListener(name, handler)
}
