import { useStoreValue } from '../base/value-store.ts'
import { BrandLogo } from '../controls/brand-logo.tsx'
import { Button } from '../controls/button.tsx'
import { useOptionalWorkspaceChat } from '../workspace/workspace-chat.tsx'
import { chatFrame, revealChat } from './chat-frame.ts'

/** The way to the chat beside a page. While that is open there is none. */
export function OpenChatButton() {
  const isSqueezedOut = useStoreValue(chatFrame, frame => frame.isSqueezedOut)
  const openChat = useOptionalWorkspaceChat(chat =>
    chat?.hasDock && chat.chatScope !== undefined && (isSqueezedOut || !chat.chatOpen)
      ? chat.openChat
      : undefined,
  )
  if (!openChat) return null
  return (
    <Button
      aria-label="Open chat"
      variant="secondary"
      onClick={() => {
        revealChat()
        openChat()
      }}
    >
      <BrandLogo aria-hidden className="size-4" />
      Chat
    </Button>
  )
}
