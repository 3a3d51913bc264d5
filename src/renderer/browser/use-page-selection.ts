import { useEffect } from 'react'
import {
  browserSelectionContextId,
  browserSelectionContextItem,
} from '../../shared/chat-context/browser-selection.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import { logFailure } from '../base/log-failure.ts'
import { useOptionalWorkspaceChat } from '../workspace/workspace-chat.tsx'
import { getWorkspace } from '../workspace/workspace-store.ts'

const CHAT = '[data-slot=workspace-chat-dock]'

/** Offers what is selected on the page to the chat beside it, when the user turns from the one to the other. */
export function usePageSelection(
  tabId: string,
  isShown: boolean,
  pageReadIdentity: string | undefined,
): void {
  const offer = useOptionalWorkspaceChat(chat => chat?.setBrowserSelectionContext)
  const isChatOpen = useOptionalWorkspaceChat(chat => chat?.chatOpen ?? false)

  useEffect(() => {
    if (!isShown || !isChatOpen || !offer) return
    let isOver = false
    const offerSelection = async () => {
      const selection = await window.browser.getSelectionForChat(tabId)
      // It belongs to the chat that was beside the page then.
      if (!selection || isOver) return
      const browserTabTitle = findTask(getWorkspace()?.tabs ?? [], tabId)?.title
      const item = browserSelectionContextItem({ ...selection, browserTabTitle })
      if (item) offer(item, browserSelectionContextId(tabId))
    }
    const take = () => logFailure('The selection could not be read.', offerSelection())
    const handleFocus = (event: FocusEvent) => {
      // Between two fields of the chat nothing new can have been selected.
      const cameFrom = event.relatedTarget
      if (cameFrom instanceof Element && cameFrom.closest(CHAT)) return
      if (event.target instanceof Element && event.target.closest(CHAT)) take()
    }
    take()
    document.addEventListener('focusin', handleFocus)
    return () => {
      isOver = true
      document.removeEventListener('focusin', handleFocus)
    }
  }, [isChatOpen, isShown, offer, tabId])

  // What was selected on another page isn't there any more.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each navigation
  useEffect(() => () => offer?.(null, browserSelectionContextId(tabId)), [pageReadIdentity, tabId, offer])
}
