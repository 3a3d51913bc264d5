import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { MacWindowControls } from '../../shared/window-records.ts'
import { keptValue } from '../base/kept-value.ts'
import { changeChatFrame, chatFrame, fitChatWidth } from '../surface/chat-frame.ts'
import {
  chatAutoCollapse,
  chatAutoRestore,
  computeResizedPanelWidth,
  SIDEBAR,
  sidebarWidthBounds,
} from '../surface/panel-widths.ts'

const TOGGLE_SIZE = 32
const TOGGLE_GAP = 8

interface Frame {
  open: boolean
  width: number
}

const keptFrame = keptValue<Frame>(
  'corvana:workspace-sidebar',
  stored => {
    const { open, width } = stored as Partial<Frame>
    const isWidth = typeof width === 'number' && width >= SIDEBAR.min && width <= SIDEBAR.max
    return { open: open !== false, width: isWidth ? width : SIDEBAR.default }
  },
  { open: true, width: SIDEBAR.default },
)

/** Where the controls at the top left begin: behind the window buttons of macOS while these show. */
export function sidebarHeaderInset(isMac: boolean, sidebarOpen: boolean, metrics: MacWindowControls): number {
  if (!isMac) return 12
  return sidebarOpen ? metrics.inset + metrics.clusterWidth + metrics.toggleGap : 14
}

/** The two buttons to find and to begin something. They stand at the sidebar's end, or beside its toggle without it. */
export const TOP_BUTTONS_WIDTH = 2 * 28

export function topButtonsLeft(toggleLeft: number, sidebarWidth: number | undefined): number {
  return sidebarWidth === undefined ? toggleLeft + TOGGLE_SIZE : sidebarWidth - TOP_BUTTONS_WIDTH - TOGGLE_GAP
}

/** What stands at the top left of the main area leaves this much room for the buttons that the sidebar has otherwise. */
export function headerInsetBesideToggle(toggleLeft: number): number {
  return topButtonsLeft(toggleLeft, undefined) + TOP_BUTTONS_WIDTH + TOGGLE_GAP
}

/** Whether the sidebar shows and how wide it is. A window that is too narrow for it hides it for that long. */
export function useSidebarFrame() {
  const [frame, setFrame] = useState(keptFrame.read)
  const [collapsed, setCollapsed] = useState(false)
  const drag = useRef({ hasReachedMinimum: false, startWidth: 0 })
  const isOpen = frame.open && !collapsed

  useEffect(() => {
    keptFrame.write(frame)
  }, [frame])

  // Only a change of the window's size hides or shows it: whoever opens it in a narrow window wants to see it.
  const latest = useRef({ collapsed, frame })
  useLayoutEffect(() => {
    latest.current = { collapsed, frame }
  })
  useLayoutEffect(() => {
    const fitWindow = () => {
      const { collapsed, frame } = latest.current
      const { isSqueezedOut, isWanted, width } = chatFrame.get()
      const chatWidth = fitChatWidth(width)
      const panels = {
        chatOpen: isWanted && !isSqueezedOut,
        chatWidth,
        sidebarOpen: frame.open && !collapsed,
        sidebarWidth: frame.width,
        viewportWidth: window.innerWidth,
      }
      const isChatInTheWay = chatAutoCollapse(panels) === 'collapse-chat'
      if (isChatInTheWay) panels.chatOpen = false
      const isSidebarInTheWay = chatAutoCollapse(panels) === 'collapse-sidebar'
      const { restoreChat, restoreSidebar } = chatAutoRestore({
        ...panels,
        chatAutomaticallyCollapsed: isSqueezedOut || isChatInTheWay,
        sidebarAutomaticallyCollapsed: collapsed,
      })
      changeChatFrame({ isSqueezedOut: (isSqueezedOut || isChatInTheWay) && !restoreChat, width: chatWidth })
      if (isSidebarInTheWay) setCollapsed(true)
      else if (restoreSidebar) setCollapsed(false)
    }
    fitWindow()
    window.addEventListener('resize', fitWindow)
    return () => window.removeEventListener('resize', fitWindow)
  }, [])

  return {
    isOpen,
    width: frame.width,
    toggle() {
      setCollapsed(false)
      setFrame(current => ({ ...current, open: !isOpen }))
    },
    startResize() {
      drag.current = { hasReachedMinimum: false, startWidth: frame.width }
    },
    resize(delta: number) {
      const { isSqueezedOut, isWanted, width: chatWidth } = chatFrame.get()
      const bounds = sidebarWidthBounds({
        chatWidth: isWanted && !isSqueezedOut ? chatWidth : 0,
        viewportWidth: window.innerWidth,
      })
      const width = computeResizedPanelWidth({
        ...drag.current,
        collapseThreshold: SIDEBAR.collapseThreshold,
        delta,
        maxWidth: bounds.max,
        minWidth: bounds.min,
      })
      if (width <= bounds.min) drag.current.hasReachedMinimum = true
      setFrame(current => (width === 0 ? { ...current, open: false } : { open: true, width }))
    },
  }
}
