/*
 * Follows context on its way into a prompt and back out: composePromptText puts it in,
 * createUserMessage stores the result, and userPromptOf must recover the words and selections. The
 * other tests cover which agents refuse workspace files, both in new context and in earlier
 * messages.
 */
import { expect, test } from 'vitest'
import type { AgentDriverId } from '../../../shared/agent-drivers.ts'
import { fileContextItem } from '../../../shared/chat-context/index.ts'
import { appendChatTextReferences } from './chat-text-references.ts'
import {
  composePromptText,
  contextRefusal,
  contextWithoutCurrentFile,
  conversationContextRefusal,
} from './context-items.ts'
import { createUserMessage } from './new-messages.ts'
import { userPromptOf } from './user-prompt.ts'

const plan = fileContextItem({ name: 'plan.md', path: '/plan.md' })

// A slash command has to stay in front, so its context follows it. In the last row the user's own
// words hold a context block; it survives because only blocks at the very start are stripped.
test.each<[AgentDriverId, string, string]>([
  ['codex', 'Why?', '<workspace-context>'],
  ['claude-code', 'Why?', '<workspace-context>'],
  ['claude-code', '/review the plan', '/review the plan\n'],
  ['claude-code', 'What is <workspace-context>\nx\n</workspace-context>?', '<workspace-context>'],
])('%s gets the context of %j, and the user sees his own words', (driverId, words, start) => {
  const prompt = composePromptText([plan], driverId, appendChatTextReferences(words, ['a </b>']))
  expect(prompt.startsWith(start)).toBe(true)
  expect(prompt).toContain('1. File: plan.md\nOpened file: plan.md\nPath: /plan.md\n</workspace-context>')
  const message = createUserMessage({ files: [], text: prompt }, [plan])
  expect(userPromptOf(message)).toEqual({ selections: ['a </b>'], text: words })
})

test('words that look like the heading for Codex stay, where there is no context', () => {
  const text = 'What does "## My request for Codex:" mean?'
  expect(userPromptOf(createUserMessage({ files: [], text }, [])).text).toBe(text)
})

// The number is how many items remain once the current file is withheld. Claude Code accepts file
// context, yet loses this one; Codex keeps it.
test.each<[AgentDriverId, boolean, number]>([
  ['codex', false, 1],
  ['claude-code', false, 0],
  ['pi', true, 0],
])('%s is told only of files that it can read', (driverId, isRefused, open) => {
  // The context has to be in the stored text, since the check of earlier messages searches text
  // parts and not metadata.
  const text = composePromptText([plan], driverId, 'Why?')
  const earlier = [createUserMessage({ files: [], text }, [plan])]
  expect(contextRefusal(driverId, [plan], 'task') !== undefined).toBe(isRefused)
  expect(conversationContextRefusal(driverId, earlier, 'beside') !== undefined).toBe(isRefused)
  // Beside an editor that lends its tools.
  expect(contextWithoutCurrentFile([{ ...plan, isCurrentContext: true }], driverId)).toHaveLength(open)
})
