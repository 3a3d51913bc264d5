import { useCallback, useEffect, useRef, useState } from 'react'
import type { ContextMenuAction, ContextMenuEntry } from '../../shared/context-menu.ts'
import { disposeAll } from '../../shared/disposers.ts'
import { CONTEXT_MENU_PAGE_LISTENS } from '../../shared/ipc-channels.ts'
import type { WorkspaceContextMenuRequest } from '../../shared/window-records.ts'
import { cn } from '../controls/cn.ts'
import { ContextMenu, ContextMenuContent, ContextMenuTrigger } from '../controls/context-menu.tsx'
import { CONTEXT_MENU_CONTENT_CLASS, WorkspaceContextMenuItems } from './WorkspaceContextMenuItems.tsx'
import { closing, unanswered, useTransparentPage } from './window-page.ts'

const { browser } = window

/** The menu opens where the event seems to have happened; sent again, it moves there. */
function openContextMenuAt(
  target: Element | null,
  { anchorX, anchorY }: { anchorX: number; anchorY: number },
): void {
  // The pointer did open it, though in another window. Without this a menu that follows one left by a key would
  // come with its first item marked.
  target?.dispatchEvent(new PointerEvent('pointermove', { bubbles: true }))
  target?.dispatchEvent(
    new MouseEvent('contextmenu', { bubbles: true, cancelable: true, clientX: anchorX, clientY: anchorY }),
  )
}

/**
 * The menu of the sidebar's rows, in a window that reaches over the main window's edge. It is laid out unseen and
 * its height reported; the main process then gives the window its place and size, and the menu appears.
 */
export function WorkspaceContextMenuWindow() {
  useTransparentPage()
  const trigger = useRef<HTMLSpanElement>(null)
  const [request, setRequest] = useState<WorkspaceContextMenuRequest>()
  const [isRevealed, setRevealed] = useState(false)

  useEffect(() => {
    let current: number | undefined
    let frame = 0
    const stops = [
      browser.onWorkspaceContextMenuOpen(opened => {
        cancelAnimationFrame(frame)
        current = opened.requestId
        setRevealed(false)
        setRequest(opened)
        openContextMenuAt(trigger.current, opened)
      }),
      browser.onWorkspaceContextMenuReveal(({ requestId, ...anchor }) => {
        if (requestId !== current) return
        cancelAnimationFrame(frame)
        openContextMenuAt(trigger.current, anchor)
        // One frame to lay the menu out at its new place and one to paint it.
        frame = requestAnimationFrame(() => {
          frame = requestAnimationFrame(() => setRevealed(true))
        })
      }),
      browser.onWorkspaceContextMenuClose(() => {
        cancelAnimationFrame(frame)
        current = undefined
        setRequest(undefined)
      }),
    ]
    browser.workspaceContextMenuContentReady(CONTEXT_MENU_PAGE_LISTENS, 1)
    return () => {
      cancelAnimationFrame(frame)
      disposeAll(stops)
    }
  }, [])

  const close = useCallback(() => {
    setRequest(undefined)
    unanswered(closing(browser.closeWorkspaceContextMenu()))
  }, [])

  useEffect(() => {
    const closeOnEscape = (event: KeyboardEvent) => event.key === 'Escape' && close()
    window.addEventListener('keydown', closeOnEscape, true)
    return () => window.removeEventListener('keydown', closeOnEscape, true)
  }, [close])

  const requestId = request?.requestId
  const reportHeight = useCallback(
    (menu: HTMLElement | null) => {
      if (menu && requestId !== undefined && menu.offsetHeight > 0) {
        browser.workspaceContextMenuContentReady(requestId, menu.offsetHeight)
      }
    },
    [requestId],
  )

  // The main window sent it, and the main process passes it on as it is.
  const entry = (request?.entry ?? null) as ContextMenuEntry | null

  function select(action: ContextMenuAction) {
    setRequest(undefined)
    unanswered(closing(browser.selectWorkspaceContextMenu({ action, entry })))
  }

  return (
    <ContextMenu open={request !== undefined} onOpenChange={open => !open && close()}>
      <ContextMenuTrigger ref={trigger} aria-hidden className="fixed top-0 left-0 size-px opacity-0" />
      <ContextMenuContent
        // Each menu starts with no item marked.
        key={requestId}
        ref={reportHeight}
        aria-label="Actions"
        className={cn(
          CONTEXT_MENU_CONTENT_CLASS,
          'data-[state=closed]:animate-none data-[state=open]:animate-none',
          // The window still has its first height, which must not cut the menu while it is measured. Not
          // `invisible`: such a menu couldn't take the focus.
          !isRevealed && 'max-h-none opacity-0',
        )}
        onCloseAutoFocus={event => event.preventDefault()}
        // Beside the menu a right-click is passed on to what lies below.
        onContextMenu={event => event.preventDefault()}
        onEscapeKeyDown={event => event.preventDefault()}
      >
        <WorkspaceContextMenuItems entry={entry} onSelect={select} />
      </ContextMenuContent>
    </ContextMenu>
  )
}
