import { cleanTitleText } from '../../../shared/title-text.ts'
import type { ChatMessage } from './types.ts'
import { userPromptOf } from './user-prompt.ts'

export const NEW_CHAT_TITLE = 'New chat'

/** Titles that nobody chose, in the languages that Tasks were ever named in. */
const DEFAULT_TAB_TITLE_PATTERN =
  /^(?:untitled|未命名|新任务|新标签页|new (?:tab|chat|note|canvas|database|browser|terminal|table)|chat|新对话|agent|terminal|终端|canvas|画布|document|文档|note|笔记|table|表格|design system)(?:\s*\d+)?$/i

export function isDefaultTabTitle(title: string): boolean {
  return DEFAULT_TAB_TITLE_PATTERN.test(title.trim())
}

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
  const words = GREETINGS.reduce(
    (title, greeting) => title.replace(greeting, ''),
    cleanTitleText((text.trim() || selections.join(' ')).slice(0, MAX_READ_LENGTH)),
  )
  return cutTitle(words.replace(TRAILING_PUNCTUATION, '').trim()) || NEW_CHAT_TITLE
}

function cutTitle(title: string): string {
  const characters = [...title]
  if (characters.length <= MAX_LENGTH) return title
  const lastBreak = characters.slice(0, MAX_LENGTH).findLastIndex(character => BREAK.test(character))
  const end = lastBreak >= MAX_LENGTH / 2 ? lastBreak : MAX_LENGTH - 1
  return `${characters.slice(0, end).join('').replace(TRAILING_PUNCTUATION, '')}…`
}

const RETRY_DELAY_MS = 5000

/** A second try a moment later. Null when both brought nothing, or nobody wants it any more. */
export async function retryOnce<Result>(
  attempt: () => Promise<Result | null>,
  isWanted: () => boolean = () => true,
): Promise<Result | null> {
  for (const delay of [0, RETRY_DELAY_MS]) {
    if (delay > 0) await new Promise(resolve => setTimeout(resolve, delay))
    if (!isWanted()) return null
    const result = await attempt().catch(() => null)
    if (!isWanted()) return null
    if (result !== null) return result
  }
  return null
}
