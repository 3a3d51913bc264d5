import type { ChatScopeKey } from '../../../shared/tasks/chat-scope.ts'
import { keptText } from '../../base/kept-value.ts'

/** Which conversation a page showed last. This machine keeps it; without it the page begins with a new one. */

const lastOpened = (workspacePath: string, scope: ChatScopeKey) =>
  keptText<string | undefined>(
    `corvana:last-opened-conversation:${workspacePath}:${scope}`,
    stored => stored,
    undefined,
  )

export function readLastOpenedConversation(workspacePath: string, scope: ChatScopeKey): string | undefined {
  return lastOpened(workspacePath, scope).read()
}

export function writeLastOpenedConversation(workspacePath: string, scope: ChatScopeKey, id: string): void {
  lastOpened(workspacePath, scope).write(id)
}
