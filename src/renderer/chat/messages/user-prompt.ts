import { appendChatTextReferences, splitChatTextReferences } from './chat-text-references.ts'
import { stripPromptContext } from './context-items.ts'
import { joinTexts } from './message-parts.ts'
import type { ChatMessage } from './types.ts'

export interface UserPrompt {
  text: string
  /** Texts that the user had selected in the chat. */
  selections: string[]
}

/** What the user wrote, without what travelled along for the agent. */
export function userPromptOf(message: Pick<ChatMessage, 'parts'>): UserPrompt {
  const { selections, text } = splitChatTextReferences(joinTexts(message.parts))
  return { selections, text: stripPromptContext(text) }
}

/** The same as one text, as the message box takes it back. */
export function editablePromptOf(message: Pick<ChatMessage, 'parts'>): string {
  const { selections, text } = userPromptOf(message)
  return appendChatTextReferences(text.trim(), selections)
}
