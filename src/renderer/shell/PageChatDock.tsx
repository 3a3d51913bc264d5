import { useState } from 'react'
import type { ChatScopeKey } from '../../shared/tasks/chat-scope.ts'
import { WORKSPACE_PAGES } from './surfaces.ts'

export interface PageChatDockProps {
  hidden?: boolean
  isActive: boolean
  scopeId: ChatScopeKey
}

/** The chat beside a page. It is there once the page was shown, and then stays like the page itself. */
export function PageChatDock({ hidden = false, isActive, scopeId }: PageChatDockProps) {
  const [wasActive, setWasActive] = useState(isActive)
  if (isActive && !wasActive) setWasActive(true)
  const ChatDock = WORKSPACE_PAGES.chatDock
  if (!ChatDock || !wasActive) return null
  return <ChatDock active={isActive} hidden={!isActive || hidden} pageScopeId={scopeId} />
}
