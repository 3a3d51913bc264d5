import { isBlank } from '../messages/message-parts.ts'
import type { ChatMessage } from '../messages/types.ts'
import { userPromptOf } from '../messages/user-prompt.ts'

/** What is copied of a message: the user's own words, or the agent's answer without its thoughts. */
export function messagePlainText(message: ChatMessage): string {
  if (message.role === 'user') return userPromptOf(message).text
  return message.parts.flatMap(part => (part.type === 'text' ? [part.text] : [])).join('\n\n')
}

export function hasAssistantActions(message: ChatMessage): boolean {
  return (
    message.role === 'assistant' &&
    (message.parts.some(part => part.type === 'data-run-failure') || !isBlank(messagePlainText(message)))
  )
}

/** "1h 0m", "2m 5s", "59s". */
export function formatWorkTime(durationMs: number): string {
  const seconds = Math.floor(Math.max(0, durationMs) / 1000)
  const minutes = Math.floor(seconds / 60)
  if (minutes >= 60) return `${Math.floor(minutes / 60)}h ${minutes % 60}m`
  return minutes > 0 ? `${minutes}m ${seconds % 60}s` : `${seconds}s`
}
