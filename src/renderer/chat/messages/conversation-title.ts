export { retryOnce } from '../../../shared/retry-once.ts'
export { isDefaultTabTitle } from '../../../shared/tasks/default-titles.ts'

import { cleanTitleText } from '../../../shared/title-text.ts'
import type { ChatMessage } from './types.ts'
import { userPromptOf } from './user-prompt.ts'

/**
 * Also the title when the first request is nothing but greeting and punctuation, such as
 * "Please!".
 */
export const NEW_CHAT_TITLE = 'New chat'

/**
 * Applied in this order, each at most once. The second takes a leading "please" along, so "Please
 * can you, outline" loses both at one go.
 */
const GREETINGS = [
  /^(?:请问|请你|请您|麻烦你|麻烦您|请帮我一下|请帮我|帮我一下|帮我|你好，|你好|您好，|您好|嗨)\s*/,
  /^(?:please\s+)?(?:could you|can you|would you|help me)\b,?\s*/i,
  /^(?:please|hey|hi|hello)\b,?\s*/i,
]
const TRAILING_PUNCTUATION = /[，。！？；：、,.!?;:…\s]+$/
const BREAK = /[，。；、！？：,.!?;:\s]/
const MAX_LENGTH = 48
/** Where a whole log was pasted, its beginning says enough. */
const MAX_READ_LENGTH = 4000

/** A title from the first request, until the agent has made a better one. */
export function conversationTitleFromMessages(messages: readonly ChatMessage[]): string {
  const first = messages.find(message => message.role === 'user')
  if (!first) return NEW_CHAT_TITLE
  const { selections, text } = userPromptOf(first)
  // A request made only of selections is titled by them. The text is cut before cleaning, so the
  // patterns never run over a whole log.
  const words = GREETINGS.reduce(
    (title, greeting) => title.replace(greeting, ''),
    cleanTitleText((text.trim() || selections.join(' ')).slice(0, MAX_READ_LENGTH)),
  )
  return cutTitle(words.replace(TRAILING_PUNCTUATION, '').trim()) || NEW_CHAT_TITLE
}

function cutTitle(title: string): string {
  // Split by code points, so that a cut can't halve an emoji.
  const characters = [...title]
  if (characters.length <= MAX_LENGTH) return title
  const lastBreak = characters.slice(0, MAX_LENGTH).findLastIndex(character => BREAK.test(character))
  // A break before the middle would leave too little, so the cut is then made at 47, which leaves
  // room for the ellipsis within 48.
  const end = lastBreak >= MAX_LENGTH / 2 ? lastBreak : MAX_LENGTH - 1
  return `${characters.slice(0, end).join('').replace(TRAILING_PUNCTUATION, '')}…`
}
