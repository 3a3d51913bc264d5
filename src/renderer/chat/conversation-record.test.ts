/*
 * Checks what survives when a chat message is turned into its stored form and read back. The cases
 * go through toConversationMessage, then JSON and the schema, and compare a short outline of the
 * parts. They cover thoughts and answers kept apart, unfinished calls, redaction, and messages
 * with nothing to store.
 */
import { expect, test } from 'vitest'
import { AgentConversationSchema, type ConversationMessage } from '../../shared/conversation.ts'
import { conversationRecordToUiMessages, toConversationMessage } from './conversation-record.ts'
import type { ChatMessage, ChatPart } from './messages/types.ts'

const text = (text: string): ChatPart => ({ type: 'text', text, state: 'done' })
const think = (text: string): ChatPart => ({ type: 'reasoning', text, state: 'done' })
/**
 * It has finished with no output. The stored form must still show that, or it would come back as a
 * failed call.
 */
const tool: ChatPart = {
  type: 'dynamic-tool',
  toolCallId: '1',
  toolName: 'read',
  input: { path: 'a.md' },
  output: undefined,
  state: 'output-available',
}
const reply = (...parts: ChatPart[]): ChatMessage => ({
  id: 'assistant-1',
  role: 'assistant',
  parts,
  metadata: { driverId: 'claude-code' },
})

/**
 * Going through JSON drops undefined fields, and the schema must accept the rest, as with a record
 * read from a file.
 */
function reopen(message: ConversationMessage): ChatMessage {
  const time = '2026-01-01T00:00:00.000Z'
  const record = { id: 'agent-1', title: 'Plan', createdAt: time, updatedAt: time, messages: [message] }
  return conversationRecordToUiMessages(AgentConversationSchema.parse(JSON.parse(JSON.stringify(record))))[0]!
}

const outline = ({ parts }: ChatMessage) =>
  parts.map(part => {
    if (part.type === 'text' || part.type === 'reasoning') return `${part.type}: ${part.text}`
    return part.type === 'dynamic-tool' ? `${part.toolName} ${part.state}` : part.type
  })

// The expected order is that of a reopened message: tool calls first, then everything that led to
// the answer as one reasoning part, then the answer.
test.each<[string, ChatPart[], string[]]>([
  ['thoughts', [think('Hm.'), text('Yes.')], ['reasoning: Hm.', 'text: Yes.']],
  [
    'thoughts between its words',
    [text('Yes'), think('Hm.'), text('no.')],
    ['reasoning: Hm.', 'text: Yes\n\nno.'],
  ],
  ['thoughts alone', [think('Hm.')], ['reasoning: Hm.']],
  [
    'work before the answer',
    [text('Looking.'), tool, think('Hm.'), text('  Done.\n')],
    ['read output-available', 'reasoning: Looking.\n\nHm.', 'text: Done.'],
  ],
  ['an answer alone', [text('Yes.')], ['text: Yes.']],
])('a reply with %s keeps them apart when it is opened again, however often', (_name, parts, expected) => {
  // The second round starts from the reopened message, so a split that drifts with each save would
  // show.
  const once = reopen(toConversationMessage(reply(...parts))!)
  expect(outline(once)).toEqual(expected)
  expect(outline(reopen(toConversationMessage(once)!))).toEqual(expected)
})

// The first call has no output and so reads as cut off. Its command names a sensitive file and the
// second call's output holds a token, and neither may be in the stored text.
test('a call that was cut off reads as failed, and secrets are not stored', () => {
  const stored = toConversationMessage(
    reply(
      { ...tool, state: 'input-available', input: { command: 'cat .env' } } as ChatPart,
      { ...tool, toolCallId: '2', output: { token: 'abc' } } as ChatPart,
    ),
  )!
  expect(JSON.stringify(stored)).not.toMatch(/\.env|abc/)
  expect(reopen(stored).parts).toMatchObject([
    { state: 'output-error', errorText: 'The run ended before this tool call completed.' },
    { state: 'output-available' },
  ])
})

test('a message is stored for what it holds, not for being there', () => {
  // The driver in the metadata isn't enough to make an empty reply worth storing; a failure is,
  // even with empty content.
  expect(toConversationMessage(reply())).toBeUndefined()
  const failure = { message: 'No.', details: '' }
  expect(toConversationMessage(reply({ type: 'data-run-failure', data: failure }))).toEqual({
    role: 'assistant',
    content: '',
    driverId: 'claude-code',
    runFailure: failure,
  })
})
