/*
 * Runs the modal agent setup window for one owner at a time. `current` holds the request on show
 * or about to be shown. The main window opens, updates and closes it by message, and the dialog's
 * page gets it by push or asks for it. Actions in the dialog travel back to the main window with
 * the owner's id. An update, a close or an action that carries another owner's id has no effect.
 */
import { z } from 'zod'
import { IPC_CHANNELS } from '../../../shared/ipc-channels.ts'
import {
  type AgentReadinessDialogRequest,
  agentReadinessDialogActionSchema,
  agentReadinessDialogRequestSchema,
} from '../../../shared/window-records.ts'
import { workspaceShortcutForInput } from '../../../shared/workspace-shortcuts.ts'
import { typingPause } from '../typing-pause.ts'
import { answerRequest, pushToWindow } from '../window-messages.ts'
import { mainWindow, OverlayWindow, TRANSPARENT } from './overlay-window.ts'

/** One owner at a time: the chat that wants its agent set up. */
let current: AgentReadinessDialogRequest | undefined

export const agentReadinessDialog: OverlayWindow = new OverlayWindow({
  view: 'native-agent-readiness-dialog',
  rpc: false,
  look: () => ({
    ...TRANSPARENT,
    title: 'Agent setup',
    modal: true,
    useContentSize: true,
    width: 448,
    height: 232,
  }),
  created: window =>
    window.webContents.on('before-input-event', (event, input) => {
      const shortcut = workspaceShortcutForInput(input, process.platform)
      if (!shortcut) return
      event.preventDefault()
      // Dismissed before the shortcut is passed on, so the main window has the keyboard back when
      // it acts on it. 'close-active-tab' ends here: it closes the dialog and no tab.
      dismiss()
      // It opens by itself, and whoever only passes this chat by goes on to the next Task.
      if (shortcut !== 'close-active-tab') {
        pushToWindow(mainWindow(), IPC_CHANNELS.WORKSPACE_SHORTCUT, shortcut)
      }
    }),
  cancel: () => dismiss(),
  gone: () => dismiss(),
})

/**
 * Ends the request without a word to the owner, for when the owner itself closes the dialog.
 */
function clear(): void {
  current = undefined
  agentReadinessDialog.push(IPC_CHANNELS.AGENT_READINESS_DIALOG_REQUEST, null)
  agentReadinessDialog.hide()
}

/** The owner hears that its dialog is gone. */
function dismiss(): void {
  // Read before clear() empties `current`. With no request left nothing is delivered, so
  // dismissing twice tells the owner once.
  const ownerId = current?.ownerId
  clear()
  if (ownerId !== undefined) deliver({ action: 'dismiss', ownerId })
}

function deliver(action: z.infer<typeof agentReadinessDialogActionSchema>): void {
  pushToWindow(mainWindow(), IPC_CHANNELS.AGENT_READINESS_DIALOG_ACTION_DELIVERED, action)
}

export function registerAgentReadinessDialogMessages(): void {
  answerRequest(
    IPC_CHANNELS.AGENT_READINESS_DIALOG_OPEN,
    { from: mainWindow, payload: agentReadinessDialogRequestSchema },
    async request => {
      // Another owner takes over: the former one hears of its dismissal first. The same owner
      // asking again only replaces its request.
      if (current && current.ownerId !== request.ownerId) dismiss()
      current = request
      const window = await agentReadinessDialog.ready()
      // It may have taken a while to load.
      if (request.isUnasked) await typingPause()
      // Only the owner is compared, not the request: an updated request still gets shown, while a
      // closed or taken-over one stops here.
      if (!window || current?.ownerId !== request.ownerId) return
      // An update may have come while the page was loading.
      agentReadinessDialog.push(IPC_CHANNELS.AGENT_READINESS_DIALOG_REQUEST, current)
      agentReadinessDialog.showCentred()
    },
  )
  answerRequest(
    IPC_CHANNELS.AGENT_READINESS_DIALOG_UPDATE,
    { from: mainWindow, payload: agentReadinessDialogRequestSchema },
    request => {
      if (current?.ownerId !== request.ownerId) return
      current = request
      agentReadinessDialog.push(IPC_CHANNELS.AGENT_READINESS_DIALOG_REQUEST, request)
    },
  )
  answerRequest(
    IPC_CHANNELS.AGENT_READINESS_DIALOG_CLOSE,
    { from: mainWindow, payload: z.string() },
    ownerId => {
      if (current?.ownerId === ownerId) clear()
    },
  )
  answerRequest(
    IPC_CHANNELS.AGENT_READINESS_DIALOG_GET_REQUEST,
    { from: agentReadinessDialog.current, refuse: () => null },
    () => current ?? null,
  )
  answerRequest(
    IPC_CHANNELS.AGENT_READINESS_DIALOG_ACTION,
    { from: agentReadinessDialog.current, payload: agentReadinessDialogActionSchema },
    action => {
      // An action for an owner that has been replaced meanwhile is dropped.
      if (current?.ownerId !== action.ownerId) return
      // Only a dismissal hides the window. After any other action it stays until the main window
      // closes it.
      if (action.action === 'dismiss') dismiss()
      else deliver(action)
    },
  )
}
