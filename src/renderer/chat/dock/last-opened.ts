import type { ChatScopeKey } from '../../../shared/tasks/chat-scope.ts'

/** Which conversation a page showed last. This machine keeps it; without it the page begins with a new one. */

const keyOf = (workspacePath: string, scope: ChatScopeKey) =>
  `corvana:last-opened-conversation:${workspacePath}:${scope}`

export function readLastOpenedConversation(workspacePath: string, scope: ChatScopeKey): string | undefined {
  try {
    return localStorage.getItem(keyOf(workspacePath, scope)) ?? undefined
  } catch {
    return undefined
  }
}

export function writeLastOpenedConversation(workspacePath: string, scope: ChatScopeKey, id: string): void {
  try {
    localStorage.setItem(keyOf(workspacePath, scope), id)
  } catch {
    // The conversation is still found in the history.
  }
}
