import { ValueStore } from '../base/value-store.ts'
import { chatAutoCollapse, chatWidthBounds, readVisibleSidebarWidth } from './panel-widths.ts'

export interface ChatFrame {
  /** The page in view has a chat beside it that the user wants to see. */
  isWanted: boolean
  /** There is no room for it at the moment. */
  isSqueezedOut: boolean
  width: number
  /** Goes up whenever the user asks for the chat, who then wants to write in it. */
  asked: number
}

/** How the chat beside a page shares the window with the sidebar and the page. */
export const chatFrame = new ValueStore<ChatFrame>({
  asked: 0,
  isSqueezedOut: false,
  isWanted: false,
  width: 350,
})

export function changeChatFrame(change: Partial<ChatFrame>): void {
  chatFrame.set({ ...chatFrame.get(), ...change })
}

/** Whoever asks for it in a narrow window wants to see it. */
export function revealChat(): void {
  changeChatFrame({ asked: chatFrame.get().asked + 1, isSqueezedOut: false })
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
