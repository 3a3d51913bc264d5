/*
 * Wraps a workspace page so that its children stay mounted while it is hidden, and sets the chat
 * dock of its scope beside it. Hidden pages are also `inert`, which keeps focus and clicks out of
 * them.
 */
import { type ReactNode, useState } from 'react'
import type { ChatScopeKey } from '../../shared/tasks/chat-scope.ts'
import { cn } from '../controls/cn.ts'
import { WORKSPACE_PAGES } from './surfaces.ts'

export interface CachedWorkspacePageProps {
  children: ReactNode
  /**
   * Hides the dock but leaves it mounted. Setting `showChatDock` to false takes it out.
   */
  hideChatDock?: boolean
  isActive: boolean
  /** Keeps the size while hidden: a canvas that shrinks to nothing loses its camera. */
  keepCanvasLayout?: boolean
  pageScopeId?: ChatScopeKey
  showChatDock?: boolean
}

/** Keeps a page as it was left while another one is shown. */
export function CachedWorkspacePage({
  children,
  hideChatDock = false,
  isActive,
  keepCanvasLayout = false,
  pageScopeId,
  showChatDock = true,
}: CachedWorkspacePageProps) {
  // Never goes back to false: the dock is first mounted when its page is first shown, and stays
  // from then on.
  const [wasActive, setWasActive] = useState(isActive)
  if (isActive && !wasActive) setWasActive(true)
  const ChatDock = WORKSPACE_PAGES.chatDock
  return (
    <section
      aria-hidden={!isActive}
      className={cn(
        'flex min-h-0 min-w-0 flex-1',
        !isActive &&
          (keepCanvasLayout ? 'pointer-events-none invisible absolute inset-0 opacity-0' : 'hidden'),
      )}
      data-workspace-page-scope={pageScopeId ?? ''}
      inert={!isActive}
    >
      <div className="relative flex min-h-0 min-w-0 flex-1 flex-col">{children}</div>
      {ChatDock && showChatDock && wasActive && pageScopeId !== undefined && (
        <ChatDock active={isActive} hidden={!isActive || hideChatDock} pageScopeId={pageScopeId} />
      )}
    </section>
  )
}
