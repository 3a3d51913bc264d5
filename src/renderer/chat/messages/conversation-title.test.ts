/*
 * Checks the provisional title taken from a first request: greetings, markup, context blocks and
 * closing punctuation go, and long titles are cut.
 */
import { expect, test } from 'vitest'
import { appendChatTextReferences } from './chat-text-references.ts'
import { composePromptText } from './context-items.ts'
import { conversationTitleFromMessages } from './conversation-title.ts'
import { createUserMessage } from './new-messages.ts'

const plan = { id: 'a', kind: 'file' as const, label: 'File: plan.md', text: 'Opened file: plan.md' }

// With 30 letters, a comma and a space, the last break is at 31, past half of 48, so the cut falls
// there. With 10 letters the break at 10 is too early, and 47 characters are kept. Emoji count as
// one character each.
test.each([
  ['Please can you, outline the launch plan', 'outline the launch plan'],
  ['请帮我 写一份计划。', '写一份计划'],
  ['Hello, world!', 'world'],
  ['# [Plan](https://example.com/a) for **spring** https://example.com', 'Plan for spring'],
  [composePromptText([plan], 'codex', 'Summarise it.'), 'Summarise it'],
  [
    composePromptText([plan], 'claude-code', appendChatTextReferences('', ['the first step'])),
    'the first step',
  ],
  [`${'a'.repeat(30)}, ${'b'.repeat(30)}`, `${'a'.repeat(30)}…`],
  [`${'a'.repeat(10)} ${'b'.repeat(50)}`, `${'a'.repeat(10)} ${'b'.repeat(36)}…`],
  ['👍'.repeat(48), '👍'.repeat(48)],
  ['Please!', 'New chat'],
])('%j is titled %j', (request, title) => {
  expect(conversationTitleFromMessages([createUserMessage({ files: [], text: request }, [])])).toBe(title)
})

// Only the first 4000 characters are read, so the final "ok" is gone and the dots count as
// trailing punctuation.
test('a pasted log is titled at once', () => {
  const log = `Why does it hang? ${'.'.repeat(100_000)} ok`
  const start = performance.now()
  const message = createUserMessage({ files: [], text: log }, [])
  expect(conversationTitleFromMessages([message])).toBe('Why does it hang')
  expect(performance.now() - start).toBeLessThan(5000)
})
