import { contextBridge, ipcRenderer, webUtils } from 'electron'
import type {
  AppBootstrap,
  BrowserBridge,
  PageFile,
  TerminalBridge,
  Unsubscribe,
  WorkspaceFilesBridge,
} from '../shared/bridge-api.ts'
import { IPC_CHANNELS, type IpcChannel, type RequestOutcome } from '../shared/ipc-channels.ts'
import type { WorkspaceShortcut } from '../shared/window-records.ts'
import { setKeyboardInTerminal, workspaceShortcutForInput } from '../shared/workspace-shortcuts.ts'
import { closePage } from './close-page.ts'
import { acceptRpcPortMessage } from './rpc-port-offer.ts'
import { readMacWindowControls } from './window-controls.ts'

/** Asks the main process and throws its refusal with the message that it was given there. */
async function request<Reply>(channel: IpcChannel, payload?: unknown): Promise<Reply> {
  const outcome: RequestOutcome = await ipcRenderer.invoke(channel, payload)
  if (!outcome.ok) throw new Error(outcome.message)
  return outcome.value as Reply
}

const send = (channel: IpcChannel, payload?: unknown): void => ipcRenderer.send(channel, payload)

/**
 * The event that comes with a push holds the generic sender, so it never leaves this function. Page and bridge hold each
 * other's functions, and no browser sees a ring across the two: whoever has unsubscribed must be let go here.
 */
function listen<Payload>(channel: IpcChannel, callback: (payload: Payload) => void): Unsubscribe {
  let hearing: typeof callback | undefined = callback
  const listener = (_event: unknown, payload: Payload) => hearing?.(payload)
  ipcRenderer.on(channel, listener)
  return () => {
    hearing = undefined
    ipcRenderer.removeListener(channel, listener)
  }
}

const requests =
  <Payload, Reply = void>(channel: IpcChannel) =>
  (payload: Payload) =>
    request<Reply>(channel, payload)

const asks =
  <Reply = void>(channel: IpcChannel) =>
  () =>
    request<Reply>(channel)

const hears =
  <Payload>(channel: IpcChannel) =>
  (callback: (payload: Payload) => void) =>
    listen<Payload>(channel, callback)

/**
 * Like `hears`, for pushes that may come while the page is still mounting: the last of them waits for the first
 * listener. Otherwise a window's first request, or a sign-in that comes back early, would be lost.
 */
function awaits<Payload>(channel: IpcChannel) {
  const listeners = new Set<(payload: Payload) => void>()
  let unheard: { payload: Payload } | undefined
  listen<Payload>(channel, payload => {
    if (listeners.size === 0) unheard = { payload }
    for (const listener of [...listeners]) listener(payload)
  })
  return (callback: (payload: Payload) => void): Unsubscribe => {
    let hearing: typeof callback | undefined = callback
    // A listener of its own for each subscription, so that the same callback can be registered twice.
    const listener = (payload: Payload) => hearing?.(payload)
    listeners.add(listener)
    queueMicrotask(() => {
      if (!unheard || !listeners.has(listener)) return
      const { payload } = unheard
      unheard = undefined
      listener(payload)
    })
    return () => {
      hearing = undefined
      listeners.delete(listener)
    }
  }
}

const signals = (channel: IpcChannel) => (callback: () => void) => listen(channel, () => callback())

const pathOf = (file: PageFile) => webUtils.getPathForFile(file as File)

/** Every file with its path; nothing when one of them has none. */
function locateFiles(files: readonly PageFile[]) {
  const located = files.map(file => ({ fileName: file.name, filePath: pathOf(file) }))
  return located.every(file => file.filePath !== '') ? located : undefined
}

const C = IPC_CHANNELS

const appBootstrap: AppBootstrap = { macWindowControls: readMacWindowControls(process.argv) }

const terminal: TerminalBridge = {
  spawn: (id, columns, rows) => request(C.TERMINAL_SPAWN, { columns, id, rows }),
  restart: (id, columns, rows) => request(C.TERMINAL_RESTART, { columns, id, rows }),
  write: (id, data) => send(C.TERMINAL_WRITE, { data, id }),
  resize: (id, columns, rows) => send(C.TERMINAL_RESIZE, { columns, id, rows }),
  kill: id => send(C.TERMINAL_KILL, id),
  drawn: (id, characters) => send(C.TERMINAL_DRAWN, { characters, id }),
  takesKeyboard: taken => {
    setKeyboardInTerminal(taken)
    send(C.TERMINAL_KEYBOARD, taken)
  },
  onData: (id, callback) =>
    listen<{ id: string; data: string }>(C.TERMINAL_DATA, push => {
      if (push.id === id) callback(push.data)
    }),
  onExit: (id, callback) =>
    listen<{ id: string; exitCode: number; signal?: number }>(C.TERMINAL_EXIT, push => {
      if (push.id === id) callback({ exitCode: push.exitCode, signal: push.signal })
    }),
  onScreenReader: hears(C.TERMINAL_SCREEN_READER),
}

const workspaceFiles: WorkspaceFilesBridge = {
  getPathForFile: pathOf,
  stageForProjectAsset: async (file, projectId) => {
    const filePath = pathOf(file)
    if (filePath === '') throw new Error('Unable to access the selected media file.')
    return request(C.PROJECT_ASSET_STAGE_RENDERER_FILE, { filePath, projectId })
  },
  stageForTaskImport: async (files, projectId) => {
    const located = locateFiles(files)
    if (!located) throw new Error('Unable to access a dropped file.')
    return request(C.PROJECT_ASSET_STAGE_RENDERER_FILES, { files: located, projectId })
  },
}

const WORKSPACE_SHORTCUT =
  /^(?:new-chat|close-active-tab|focus-browser-address|reload-active-browser|reopen-closed-tab|next-tab|previous-tab|toggle-sidebar|select-tab-[1-9])$/

const pressedShortcuts = new Set<(shortcut: WorkspaceShortcut) => void>()

/** Those that are pressed in this page itself. Web pages send theirs by way of the main process. */
function followShortcuts(): void {
  const follow = (event: KeyboardEvent) => {
    const { altKey: alt, code, ctrlKey: control, isComposing, key, metaKey: meta, shiftKey: shift } = event
    const input = { alt, code, control, isComposing, key, meta, shift, type: 'keyDown' }
    const shortcut = pressedShortcuts.size > 0 && workspaceShortcutForInput(input, process.platform)
    if (!shortcut) return
    event.preventDefault()
    event.stopImmediatePropagation()
    for (const hear of pressedShortcuts) hear(shortcut)
  }
  window.addEventListener('keydown', follow, true)
}

/** Only the page knows of a word that an input method still asks about: no key is pressed while its user chooses. */
function tellCompositions(): void {
  for (const type of ['compositionupdate', 'compositionend']) {
    window.addEventListener(type, () => send(C.WINDOW_COMPOSING, type === 'compositionupdate'), true)
  }
}

const browser: BrowserBridge = {
  create: (tabId, url, { faviconUrl, projectId } = {}) =>
    request(C.BROWSER_CREATE, {
      tabId,
      url,
      ...(faviconUrl ? { faviconUrl } : {}),
      ...(projectId ? { projectId } : {}),
    }),
  close: requests(C.BROWSER_CLOSE),
  destroy: requests(C.BROWSER_DESTROY),
  goBack: requests(C.BROWSER_GO_BACK),
  goForward: requests(C.BROWSER_GO_FORWARD),
  reload: requests(C.BROWSER_RELOAD),
  capture: requests(C.BROWSER_CAPTURE),
  navigate: (tabId, url) => request(C.BROWSER_NAVIGATE, { tabId, url }),
  focus: (tabId, text = '') => send(C.BROWSER_FOCUS, { tabId, text }),
  getPageContext: (tabId, expectedPageIdentity) =>
    request(C.BROWSER_PAGE_CONTEXT, { expectedPageIdentity, tabId }),
  getSelectionForChat: requests(C.BROWSER_SELECTION_FOR_CHAT),
  setAudioMuted: (tabId, muted) => request(C.BROWSER_SET_AUDIO_MUTED, { muted, tabId }),
  setActiveProject: projectId => send(C.BROWSER_SET_ACTIVE_PROJECT, { projectId }),
  setBounds: (tabId, bounds) => send(C.BROWSER_SET_BOUNDS, { bounds, tabId }),
  setVisible: (tabId, visible) => send(C.BROWSER_SET_VISIBLE, { tabId, visible }),
  onUpdate: hears(C.BROWSER_UPDATE),
  onOpenTab: hears(C.BROWSER_OPEN_TAB),
  onDownload: hears(C.BROWSER_DOWNLOAD),

  searchInPage: requests(C.BROWSER_FIND_QUERY),
  closeBrowserFind: asks(C.BROWSER_FIND_CLOSE),
  browserOverlayContentReady: () => send(C.BROWSER_OVERLAY_CONTENT_READY),
  onBrowserFindFocus: signals(C.BROWSER_FIND_FOCUS),
  onBrowserFindResult: hears(C.BROWSER_FIND_RESULT),
  onBrowserOverlayShow: awaits(C.BROWSER_OVERLAY_SHOW),

  passKeys: keys => send(C.WINDOW_KEYS_PASSED, keys),
  onKeysPassed: hears(C.WINDOW_KEYS_PASSED),
  onKeyboardBack: signals(C.WINDOW_KEYBOARD_BACK),
  onKeyboardGone: signals(C.WINDOW_KEYBOARD_GONE),
  takeKeyboard: () => send(C.WINDOW_KEYBOARD_TAKEN),

  openCommandDialog: requests(C.COMMAND_DIALOG_OPEN),
  closeCommandDialog: asks(C.COMMAND_DIALOG_CLOSE),
  selectCommandDialog: requests(C.COMMAND_DIALOG_SELECT),
  commandDialogContentReady: (requestId, height) =>
    send(C.COMMAND_DIALOG_CONTENT_READY, { height, requestId }),
  onCommandDialogOpen: awaits(C.COMMAND_DIALOG_OPEN),
  onCommandDialogSelect: hears(C.COMMAND_DIALOG_SELECT),

  openGlobalTabSearch: requests(C.GLOBAL_TAB_SEARCH_OPEN),
  updateGlobalTabSearch: requests(C.GLOBAL_TAB_SEARCH_UPDATE),
  updateGlobalTabSearchQuery: requests(C.GLOBAL_TAB_SEARCH_QUERY),
  selectGlobalTabSearch: requests(C.GLOBAL_TAB_SEARCH_SELECT),
  closeGlobalTabSearch: asks(C.GLOBAL_TAB_SEARCH_CLOSE),
  globalTabSearchContentReady: () => send(C.GLOBAL_TAB_SEARCH_CONTENT_READY),
  onGlobalTabSearchOpen: awaits(C.GLOBAL_TAB_SEARCH_OPEN),
  onGlobalTabSearchUpdate: hears(C.GLOBAL_TAB_SEARCH_UPDATE),
  onGlobalTabSearchQuery: hears(C.GLOBAL_TAB_SEARCH_QUERY),
  onGlobalTabSearchSelect: hears(C.GLOBAL_TAB_SEARCH_SELECT),
  onGlobalTabSearchClose: signals(C.GLOBAL_TAB_SEARCH_CLOSE),

  openImagePreview: requests(C.IMAGE_PREVIEW_OPEN),
  closeImagePreview: asks(C.IMAGE_PREVIEW_CLOSE),
  imagePreviewAction: requests(C.IMAGE_PREVIEW_ACTION),
  imagePreviewContentReady: () => send(C.IMAGE_PREVIEW_CONTENT_READY),
  imagePreviewRendered: requestId => send(C.IMAGE_PREVIEW_RENDERED, requestId),
  onImagePreviewOpen: awaits(C.IMAGE_PREVIEW_OPEN),
  onImagePreviewClose: hears(C.IMAGE_PREVIEW_CLOSE),
  onImagePreviewReset: signals(C.IMAGE_PREVIEW_RESET),

  openNewWorkspaceDialog: asks(C.NEW_WORKSPACE_DIALOG_OPEN),
  closeNewWorkspaceDialog: asks(C.NEW_WORKSPACE_DIALOG_CLOSE),
  chooseNewWorkspaceFolder: asks(C.NEW_WORKSPACE_DIALOG_PICK_FOLDER),
  completeNewWorkspaceDialog: requests(C.NEW_WORKSPACE_DIALOG_COMPLETE),
  resizeNewWorkspaceDialog: requests(C.NEW_WORKSPACE_DIALOG_RESIZE),
  setNewWorkspaceDialogBusy: busy => send(C.NEW_WORKSPACE_DIALOG_BUSY, busy),
  onNewWorkspaceCreated: hears(C.NEW_WORKSPACE_DIALOG_COMPLETE),
  onNewWorkspaceDialogReset: signals(C.NEW_WORKSPACE_DIALOG_RESET),

  openImportFileDialog: requests(C.IMPORT_FILE_DIALOG_OPEN),
  closeImportFileDialog: asks(C.IMPORT_FILE_DIALOG_CLOSE),
  getImportFileDialogRequest: asks(C.IMPORT_FILE_DIALOG_GET_REQUEST),
  resizeImportFileDialog: requests(C.IMPORT_FILE_DIALOG_RESIZE),
  completeImportFileDialog: async choice => {
    if (choice.kind === 'workspace-file') return request(C.IMPORT_FILE_DIALOG_COMPLETE, choice)
    const files = locateFiles(choice.files)
    if (!files) throw new Error('Unable to access a selected file.')
    return request(C.IMPORT_FILE_DIALOG_COMPLETE, { files, kind: 'external' })
  },
  onImportFileDialogOpen: hears(C.IMPORT_FILE_DIALOG_REQUEST),
  onImportFileDialogComplete: hears(C.IMPORT_FILE_DIALOG_COMPLETE),

  openSaveToFilesDialog: requests(C.SAVE_TO_FILES_DIALOG_OPEN),
  closeSaveToFilesDialog: asks(C.SAVE_TO_FILES_DIALOG_CLOSE),
  getSaveToFilesDialogRequest: asks(C.SAVE_TO_FILES_DIALOG_GET_REQUEST),
  completeSaveToFilesDialog: requests(C.SAVE_TO_FILES_DIALOG_COMPLETE),
  resizeSaveToFilesDialog: requests(C.SAVE_TO_FILES_DIALOG_RESIZE),
  saveDraftOutsideProject: requests(C.SAVE_TO_FILES_DIALOG_SAVE_OUTSIDE),
  onSaveToFilesDialogOpen: hears(C.SAVE_TO_FILES_DIALOG_REQUEST),
  onSaveToFilesCompleted: hears(C.SAVE_TO_FILES_DIALOG_COMPLETE),

  openWorkspaceCloseDialog: requests(C.WORKSPACE_CLOSE_DIALOG_OPEN),
  getWorkspaceCloseDialogRequest: asks(C.WORKSPACE_CLOSE_DIALOG_GET_REQUEST),
  completeWorkspaceCloseDialog: requests(C.WORKSPACE_CLOSE_DIALOG_COMPLETE),
  onWorkspaceCloseDialogOpen: hears(C.WORKSPACE_CLOSE_DIALOG_REQUEST),

  openAgentReadinessDialog: requests(C.AGENT_READINESS_DIALOG_OPEN),
  updateAgentReadinessDialog: requests(C.AGENT_READINESS_DIALOG_UPDATE),
  closeAgentReadinessDialog: requests(C.AGENT_READINESS_DIALOG_CLOSE),
  getAgentReadinessDialogRequest: asks(C.AGENT_READINESS_DIALOG_GET_REQUEST),
  sendAgentReadinessDialogAction: requests(C.AGENT_READINESS_DIALOG_ACTION),
  onAgentReadinessDialogRequest: hears(C.AGENT_READINESS_DIALOG_REQUEST),
  onAgentReadinessDialogAction: hears(C.AGENT_READINESS_DIALOG_ACTION_DELIVERED),

  openWorkspaceContextMenu: requests(C.WORKSPACE_CONTEXT_MENU_OPEN),
  closeWorkspaceContextMenu: asks(C.WORKSPACE_CONTEXT_MENU_CLOSE),
  selectWorkspaceContextMenu: requests(C.WORKSPACE_CONTEXT_MENU_SELECT),
  workspaceContextMenuContentReady: (requestId, height) =>
    send(C.WORKSPACE_CONTEXT_MENU_CONTENT_READY, { height, requestId }),
  onWorkspaceContextMenuOpen: awaits(C.WORKSPACE_CONTEXT_MENU_OPEN),
  onWorkspaceContextMenuReveal: awaits(C.WORKSPACE_CONTEXT_MENU_REVEAL),
  onWorkspaceContextMenuClose: signals(C.WORKSPACE_CONTEXT_MENU_CLOSE),
  onWorkspaceContextMenuAction: hears(C.WORKSPACE_CONTEXT_MENU_SELECT),

  revealInFinder: requests(C.WORKSPACE_REVEAL_IN_FINDER),
  exitFullscreen: asks(C.WINDOW_EXIT_FULLSCREEN),
  getFullscreen: asks(C.WINDOW_GET_FULLSCREEN),
  toggleFullscreen: asks(C.WINDOW_TOGGLE_FULLSCREEN),
  setWorkspaceHistory: requests(C.WORKSPACE_HISTORY_UPDATE),
  onFullscreenChanged: callback =>
    listen<unknown>(C.WINDOW_FULLSCREEN_CHANGED, isFullscreen => {
      if (typeof isFullscreen === 'boolean') callback(isFullscreen)
    }),
  onWorkspaceHistoryRestore: callback =>
    listen<unknown>(C.WORKSPACE_HISTORY_RESTORE, id => {
      if (typeof id === 'string') callback(id)
    }),
  onWorkspaceShortcut: callback => {
    const stopListening = listen<unknown>(C.WORKSPACE_SHORTCUT, id => {
      if (typeof id === 'string' && WORKSPACE_SHORTCUT.test(id)) callback(id as WorkspaceShortcut)
    })
    pressedShortcuts.add(callback)
    return () => {
      stopListening()
      pressedShortcuts.delete(callback)
    }
  },
  onEditCommand: callback =>
    listen<unknown>(C.EDIT_COMMAND, command => {
      if (command === 'undo' || command === 'redo') callback(command)
    }),
  onAuthCallback: awaits(C.AUTH_CALLBACK),
}

/** Hands the page's RPC port to the main process, once a page load. */
function forwardRpcPort(): void {
  let alreadyForwarded = false
  window.addEventListener('message', event => {
    if (event.data !== C.START_ORPC_SERVER) return
    const accepted = acceptRpcPortMessage({
      alreadyForwarded,
      data: event.data,
      isFromOwnWindow: event.source === window,
      origin: event.origin,
      location: window.location,
      portCount: event.ports.length,
    })
    if (!accepted) {
      for (const port of event.ports) port.close()
      return
    }
    alreadyForwarded = true
    ipcRenderer.postMessage(C.START_ORPC_SERVER, null, [...event.ports])
  })
}

const dispatchInPage = (channel: IpcChannel, eventName: string) =>
  listen(channel, detail => window.dispatchEvent(new CustomEvent(eventName, { detail })))

// A frame inside the page shows what a user or an agent wrote; it gets nothing, on any host.
if (window.top === window) {
  contextBridge.exposeInMainWorld('appBootstrap', appBootstrap)
  contextBridge.exposeInMainWorld('terminal', terminal)
  contextBridge.exposeInMainWorld('workspaceFiles', workspaceFiles)
  contextBridge.exposeInMainWorld('browser', browser)
  dispatchInPage(C.WORKSPACE_SYNC, 'corvana:workspace-sync')
  dispatchInPage(C.UPDATER_STATE_CHANGE, 'corvana:updater-state-change')
  forwardRpcPort()
  followShortcuts()
  tellCompositions()
  // A page that hangs doesn't get here, and that is what the main process wants to know.
  listen<number>(C.PAGE_ASK, question => send(C.PAGE_ANSWER, question))
} else closePage()
