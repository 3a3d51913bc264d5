import { turnKeyboard } from '../base/keyboard.ts'
import { ValueStore } from '../base/value-store.ts'
import { chatAutoCollapse, chatWidthBounds, readVisibleSidebarWidth } from './panel-widths.ts'

export interface ChatFrame {
  /** The page in view has a chat beside it that the user wants to see. */
  isWanted: boolean
  /** There is no room for it at the moment. */
  isSqueezedOut: boolean
  width: number
}

/** How the chat beside a page shares the window with the sidebar and the page. */
export const chatFrame = new ValueStore<ChatFrame>({
  isSqueezedOut: false,
  isWanted: false,
  width: 350,
})

export function changeChatFrame(change: Partial<ChatFrame>): void {
  chatFrame.set({ ...chatFrame.get(), ...change })
}

/** Whoever asks for it wants to see it, in a narrow window too, and to write in it. */
export function revealChat(): void {
  changeChatFrame({ isSqueezedOut: false })
  turnKeyboard(undefined, 'beside')
}

/** Keeps the width within what the window has room for. */
export function fitChatWidth(width: number): number {
  const bounds = chatWidthBounds({
    sidebarWidth: readVisibleSidebarWidth(),
    viewportWidth: window.innerWidth,
  })
  return Math.min(bounds.max, Math.max(bounds.min, width))
}

/** For a page that comes into view: its chat stays away from a window without room for it. */
export function hideChatWithoutRoom(): void {
  const sidebarWidth = readVisibleSidebarWidth()
  const { width } = chatFrame.get()
  const collapse = chatAutoCollapse({
    chatOpen: true,
    chatWidth: width,
    sidebarOpen: sidebarWidth > 0,
    sidebarWidth,
    viewportWidth: window.innerWidth,
  })
  changeChatFrame({ isSqueezedOut: collapse === 'collapse-chat' })
}
