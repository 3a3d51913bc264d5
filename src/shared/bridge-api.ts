import type {
  BrowserBounds,
  BrowserDownload,
  BrowserFindQuery,
  BrowserFindResult,
  BrowserOpenTab,
  BrowserOverlayShow,
  BrowserSelectionForChat,
  BrowserUpdate,
  PageContextRead,
} from './browser-records.ts'
import type {
  AgentReadinessDialogAction,
  AgentReadinessDialogRequest,
  CommandDialogOption,
  EditCommand,
  GlobalTabSearchPayload,
  GlobalTabSearchSelection,
  ImagePreviewDownload,
  ImagePreviewRequest,
  ImagePreviewSource,
  ImportFileDialogChoice,
  ImportFileDialogRequest,
  ImportFileDialogResult,
  MacWindowControls,
  NewWorkspaceDialogResult,
  RecentlyClosedTask,
  SaveToFilesRequest,
  SaveToFilesResult,
  WorkspaceCloseDialogAnswer,
  WorkspaceCloseDialogRequest,
  WorkspaceContextMenuAction,
  WorkspaceContextMenuOpen,
  WorkspaceContextMenuRequest,
  WorkspaceShortcut,
} from './window-records.ts'

/**
 * What the bridge script puts on the global scope of every application page. Apart from the RPC port this is all
 * that a page can reach of the main process.
 */

/** Removes the one listener that the call registered. */
export type Unsubscribe = () => void
type Listen<Payload> = (callback: (payload: Payload) => void) => Unsubscribe
/** A push that says nothing but that it happened. */
type Signal = (callback: () => void) => Unsubscribe

/** The page's `File`, without naming a DOM type in code that the main process shares. */
export interface PageFile {
  readonly name: string
  readonly size: number
  readonly type: string
}

export interface AppBootstrap {
  /** As the main window wrote it; the page checks it and falls back to its own layout. */
  macWindowControls: Partial<MacWindowControls> | undefined
}

export interface TerminalSession {
  directoryName: string
  shellName: string
}

export interface TerminalBridge {
  /** Answers nothing when a terminal of that id already runs. */
  spawn(id: string, columns?: number, rows?: number): Promise<TerminalSession | undefined>
  restart(id: string, columns?: number, rows?: number): Promise<TerminalSession>
  write(id: string, data: string): void
  resize(id: string, columns: number, rows: number): void
  kill(id: string): void
  /** So many characters more of its output are drawn. A program that prints faster waits. */
  drawn(id: string, characters: number): void
  /** Whether the keyboard is in a terminal. Letters with Control then belong to the program that runs there. */
  takesKeyboard(taken: boolean): void
  onData(id: string, callback: (data: string) => void): Unsubscribe
  onExit(id: string, callback: (exit: { exitCode: number; signal?: number }) => void): Unsubscribe
  /** Whether somebody listens to what is on the screen. Told when a terminal starts, and with each change. */
  onScreenReader: Listen<boolean>
}

export interface WorkspaceFilesBridge {
  /** Empty for a file that has no place on the disk, such as a pasted one. */
  getPathForFile(file: PageFile): string
  /** Answers the selection token with which the file is stored. */
  stageForProjectAsset(file: PageFile, projectId: string): Promise<string>
  /** Answers the selection token with which the files are imported. */
  stageForTaskImport(files: PageFile[], projectId: string): Promise<string>
}

export interface BrowserBridge {
  create(tabId: string, url: string, options?: { faviconUrl?: string; projectId?: string }): Promise<void>
  /** Ends the page as its user does. False when it holds something unsaved, and he stays with it. */
  close(tabId: string): Promise<boolean>
  /** Ends the page without a question. */
  destroy(tabId: string): Promise<void>
  goBack(tabId: string): Promise<void>
  goForward(tabId: string): Promise<void>
  reload(tabId: string): Promise<void>
  /** A PNG data address, or null when the Task has no page. */
  capture(tabId: string): Promise<string | null>
  navigate(tabId: string, url: string): Promise<void>
  /** Gives a page that is shown the keyboard, and what was typed for it already. */
  focus(tabId: string, text?: string): void
  getPageContext(tabId: string, expectedPageIdentity: string): Promise<PageContextRead | null>
  getSelectionForChat(tabId: string): Promise<BrowserSelectionForChat | null>
  setAudioMuted(tabId: string, muted: boolean): Promise<void>
  setActiveProject(projectId: string | null | undefined): void
  setBounds(tabId: string, bounds: BrowserBounds): void
  setVisible(tabId: string, visible: boolean): void
  onUpdate: Listen<BrowserUpdate>
  onOpenTab: Listen<BrowserOpenTab>
  onDownload: Listen<BrowserDownload>

  searchInPage(query: BrowserFindQuery): Promise<void>
  closeBrowserFind(): Promise<void>
  browserOverlayContentReady(): void
  onBrowserFindFocus: Signal
  onBrowserFindResult: Listen<BrowserFindResult>
  onBrowserOverlayShow: Listen<BrowserOverlayShow>

  /** What was typed while a window over this one was opened; that window's page hears it, or this one once that has closed. */
  passKeys(keys: string[]): void
  onKeysPassed: Listen<string[]>
  /** A window over this one has gone. What was chosen there has been told before. */
  onKeyboardBack: Signal
  /** A web page or a small window has it now. */
  onKeyboardGone: Signal
  /** Keys are for this page from now on, and no longer for a web page in it. */
  takeKeyboard(): void

  openCommandDialog(options: CommandDialogOption[]): Promise<void>
  closeCommandDialog(): Promise<void>
  selectCommandDialog(kind: string): Promise<void>
  commandDialogContentReady(requestId: number, height: number): void
  onCommandDialogOpen: Listen<{ options: CommandDialogOption[]; requestId: number }>
  onCommandDialogSelect: Listen<string>

  openGlobalTabSearch(payload: GlobalTabSearchPayload): Promise<void>
  updateGlobalTabSearch(payload: GlobalTabSearchPayload): Promise<void>
  updateGlobalTabSearchQuery(query: string): Promise<void>
  selectGlobalTabSearch(selection: GlobalTabSearchSelection): Promise<void>
  closeGlobalTabSearch(): Promise<void>
  globalTabSearchContentReady(): void
  onGlobalTabSearchOpen: Listen<GlobalTabSearchPayload>
  onGlobalTabSearchUpdate: Listen<GlobalTabSearchPayload>
  onGlobalTabSearchQuery: Listen<string>
  onGlobalTabSearchSelect: Listen<GlobalTabSearchSelection>
  onGlobalTabSearchClose: Signal

  openImagePreview(source: ImagePreviewSource): Promise<void>
  closeImagePreview(): Promise<void>
  /** True when the image was saved, false when the user cancelled. */
  imagePreviewAction(action: ImagePreviewDownload): Promise<boolean>
  imagePreviewContentReady(): void
  imagePreviewRendered(requestId: number): void
  onImagePreviewOpen: Listen<ImagePreviewRequest>
  onImagePreviewClose: Listen<ImagePreviewSource['kind']>
  onImagePreviewReset: Signal

  openNewWorkspaceDialog(): Promise<void>
  closeNewWorkspaceDialog(): Promise<void>
  chooseNewWorkspaceFolder(): Promise<string | null>
  completeNewWorkspaceDialog(result: NewWorkspaceDialogResult): Promise<void>
  resizeNewWorkspaceDialog(height: number): Promise<void>
  setNewWorkspaceDialogBusy(busy: boolean): void
  onNewWorkspaceCreated: Listen<NewWorkspaceDialogResult>
  onNewWorkspaceDialogReset: Signal

  openImportFileDialog(request: ImportFileDialogRequest): Promise<void>
  closeImportFileDialog(): Promise<void>
  getImportFileDialogRequest(): Promise<ImportFileDialogRequest | null>
  resizeImportFileDialog(height: number): Promise<void>
  completeImportFileDialog(choice: ImportFileDialogChoice<PageFile>): Promise<void>
  onImportFileDialogOpen: Listen<ImportFileDialogRequest | null>
  onImportFileDialogComplete: Listen<ImportFileDialogResult>

  openSaveToFilesDialog(request: SaveToFilesRequest): Promise<void>
  closeSaveToFilesDialog(): Promise<void>
  getSaveToFilesDialogRequest(): Promise<SaveToFilesRequest | null>
  completeSaveToFilesDialog(result: { filePath: string }): Promise<void>
  resizeSaveToFilesDialog(height: number): Promise<void>
  saveDraftOutsideProject(draft: { name: string }): Promise<void>
  onSaveToFilesDialogOpen: Listen<SaveToFilesRequest | null>
  onSaveToFilesCompleted: Listen<SaveToFilesResult>

  openWorkspaceCloseDialog(request: WorkspaceCloseDialogRequest): Promise<WorkspaceCloseDialogAnswer>
  getWorkspaceCloseDialogRequest(): Promise<WorkspaceCloseDialogRequest | null>
  completeWorkspaceCloseDialog(answer: WorkspaceCloseDialogAnswer): Promise<void>
  onWorkspaceCloseDialogOpen: Listen<WorkspaceCloseDialogRequest | null>

  openAgentReadinessDialog(request: AgentReadinessDialogRequest): Promise<void>
  updateAgentReadinessDialog(request: AgentReadinessDialogRequest): Promise<void>
  closeAgentReadinessDialog(ownerId: string): Promise<void>
  getAgentReadinessDialogRequest(): Promise<AgentReadinessDialogRequest | null>
  sendAgentReadinessDialogAction(action: AgentReadinessDialogAction): Promise<void>
  onAgentReadinessDialogRequest: Listen<AgentReadinessDialogRequest | null>
  onAgentReadinessDialogAction: Listen<AgentReadinessDialogAction>

  openWorkspaceContextMenu(request: WorkspaceContextMenuOpen): Promise<void>
  closeWorkspaceContextMenu(): Promise<void>
  selectWorkspaceContextMenu(selection: WorkspaceContextMenuAction): Promise<void>
  workspaceContextMenuContentReady(requestId: number, height: number): void
  onWorkspaceContextMenuOpen: Listen<WorkspaceContextMenuRequest>
  onWorkspaceContextMenuReveal: Listen<{ anchorX: number; anchorY: number; requestId: number }>
  onWorkspaceContextMenuClose: Signal
  onWorkspaceContextMenuAction: Listen<WorkspaceContextMenuAction>

  revealInFinder(path: string): Promise<void>
  exitFullscreen(): Promise<void>
  getFullscreen(): Promise<boolean>
  toggleFullscreen(): Promise<void>
  setWorkspaceHistory(tasks: RecentlyClosedTask[]): Promise<void>
  onFullscreenChanged: Listen<boolean>
  onWorkspaceHistoryRestore: Listen<string>
  onWorkspaceShortcut: Listen<WorkspaceShortcut>
  onEditCommand: Listen<EditCommand>
  onAuthCallback: Signal
}

declare global {
  /** Merges with the pages' own `Window` where there is one. */
  interface Window {
    readonly appBootstrap: AppBootstrap
    readonly terminal: TerminalBridge
    readonly workspaceFiles: WorkspaceFilesBridge
    readonly browser: BrowserBridge
  }
}
