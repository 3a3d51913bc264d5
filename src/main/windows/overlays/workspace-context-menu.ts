import { type BrowserWindow, screen } from 'electron'
import { z } from 'zod'
import { CONTEXT_MENU_PAGE_LISTENS, IPC_CHANNELS } from '../../../shared/ipc-channels.ts'
import {
  dialogHeightSchema,
  type WorkspaceContextMenuOpen,
  type WorkspaceContextMenuRequest,
  workspaceContextMenuOpenSchema,
} from '../../../shared/window-records.ts'
import { answerRequest, pushToWindow, receiveMessage } from '../window-messages.ts'
import { FLOATING, mainWindow, OverlayWindow } from './overlay-window.ts'
import { PageAnswers, PageSignal } from './page-answers.ts'
import { CONTEXT_MENU_WIDTH, contextMenuPlacement, type Point } from './placement.ts'

/** Until the page has told how high its menu is. */
const FIRST_MENU_HEIGHT = 192
const CONTENT_LIMIT_MS = 1_000
/** How long a slow page is waited for. If it failed, its window shows all the same and offers to load it again. */
const START_LIMIT_MS = 5_000

let lastRequest = 0
/** The pages show a menu whose window is still being fitted to it. */
let isComing = false
const heights = new PageAnswers<number>()
/** A loaded page takes a moment more until it listens, and a menu asked for in between would never show. */
const listening = new PageSignal()

export const workspaceContextMenu: OverlayWindow = new OverlayWindow({
  view: 'native-workspace-context-menu',
  look: () => ({
    ...FLOATING,
    width: CONTEXT_MENU_WIDTH,
    height: FIRST_MENU_HEIGHT,
    closable: false,
    movable: false,
    hasShadow: false,
    roundedCorners: false,
  }),
  created: window => {
    window.on('blur', close)
    window.webContents.on('context-menu', (_event, at) => rightClickBelow(window, at))
  },
  gone: () => {
    isComing = false
    heights.release()
    listening.reset()
  },
})

function close(): void {
  if (!workspaceContextMenu.isVisible()) return
  workspaceContextMenu.hide()
  tellClosed()
}

/** By the menu's own page, where a quick key may come before its window does: that must not come without a menu. */
function closeByPage(): void {
  if (isComing) {
    lastRequest += 1
    isComing = false
    tellClosed()
  } else close()
}

function tellClosed(): void {
  workspaceContextMenu.push(IPC_CHANNELS.WORKSPACE_CONTEXT_MENU_CLOSE)
  pushToWindow(mainWindow(), IPC_CHANNELS.WORKSPACE_CONTEXT_MENU_CLOSE)
}

/**
 * The window is larger than its menu, so it covers rows that the user can see. A right-click on one of them has closed
 * the menu by now; this opens the one that was meant.
 */
function rightClickBelow(window: BrowserWindow, at: Point): void {
  const owner = mainWindow()
  if (!owner) return
  const [from, to] = [window.getContentBounds(), owner.getContentBounds()]
  const x = from.x + at.x - to.x
  const y = from.y + at.y - to.y
  if (x < 0 || y < 0 || x >= to.width || y >= to.height) return
  for (const type of ['mouseDown', 'mouseUp'] as const) {
    owner.webContents.sendInputEvent({ type, x, y, button: 'right', clickCount: 1 })
  }
}

function place(window: BrowserWindow, owner: BrowserWindow, at: WorkspaceContextMenuOpen, height: number) {
  const content = owner.getContentBounds()
  const point = { x: content.x + at.x, y: content.y + at.y }
  const { workArea } = screen.getDisplayNearestPoint({ x: Math.round(point.x), y: Math.round(point.y) })
  const { bounds, anchorX, anchorY } = contextMenuPlacement(point, height, workArea)
  window.setBounds(bounds)
  return { anchorX, anchorY }
}

async function open(request: WorkspaceContextMenuOpen): Promise<void> {
  const requestId = ++lastRequest
  const window = await workspaceContextMenu.ready()
  await listening.given(START_LIMIT_MS)
  const owner = mainWindow()
  if (!window || !owner || requestId !== lastRequest) return
  workspaceContextMenu.hide()
  const announcement: WorkspaceContextMenuRequest = {
    ...place(window, owner, request, FIRST_MENU_HEIGHT),
    entry: request.entry,
    requestId,
  }
  isComing = true
  const reported = heights.for(requestId, CONTENT_LIMIT_MS)
  workspaceContextMenu.push(IPC_CHANNELS.WORKSPACE_CONTEXT_MENU_OPEN, announcement)
  pushToWindow(owner, IPC_CHANNELS.WORKSPACE_CONTEXT_MENU_OPEN, announcement)
  const show = (height: number) => {
    // A newer menu has taken the window over.
    if (requestId !== lastRequest || window.isDestroyed() || owner.isDestroyed()) return
    isComing = false
    const anchor = place(window, owner, request, Math.ceil(height))
    workspaceContextMenu.show()
    workspaceContextMenu.push(IPC_CHANNELS.WORKSPACE_CONTEXT_MENU_REVEAL, { ...anchor, requestId })
  }
  const height = await reported
  show(height ?? FIRST_MENU_HEIGHT)
  if (height !== undefined) return
  // A busy machine: the menu shows, though perhaps cut, until its height is known.
  const late = await heights.for(requestId, START_LIMIT_MS)
  if (late !== undefined && workspaceContextMenu.isVisible()) show(late)
}

export function registerWorkspaceContextMenuMessages(): void {
  answerRequest(IPC_CHANNELS.WORKSPACE_CONTEXT_MENU_OPEN, { payload: workspaceContextMenuOpenSchema }, open)
  receiveMessage(
    IPC_CHANNELS.WORKSPACE_CONTEXT_MENU_CONTENT_READY,
    {
      from: workspaceContextMenu.current,
      payload: z.object({ height: dialogHeightSchema, requestId: z.int() }),
    },
    report =>
      report.requestId === CONTEXT_MENU_PAGE_LISTENS
        ? listening.give()
        : heights.answer(report.requestId, report.height),
  )
  answerRequest(IPC_CHANNELS.WORKSPACE_CONTEXT_MENU_CLOSE, {}, closeByPage)
  answerRequest(IPC_CHANNELS.WORKSPACE_CONTEXT_MENU_SELECT, { payload: z.unknown() }, selection => {
    closeByPage()
    pushToWindow(mainWindow(), IPC_CHANNELS.WORKSPACE_CONTEXT_MENU_SELECT, selection)
  })
}
