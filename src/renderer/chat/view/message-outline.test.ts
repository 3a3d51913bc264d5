/*
 * Checks how a message is folded into work and answer, how its parts are grouped for drawing, and
 * when the agent counts as thinking. Small builders make parts and messages, with a finished,
 * successful `Read` call as the default.
 */
import { expect, test } from 'vitest'
import type { ChatMessage, ChatPart, TextPart, ToolPart } from '../messages/types.ts'
import { awaitsNextPart, foldMessage, outlineParts } from './message-outline.ts'

const text = (words: string, type: TextPart['type'] = 'text'): TextPart => ({
  type,
  text: words,
  state: 'done',
})
const tool = (toolCallId: string, more: Partial<ToolPart> = {}): ToolPart => ({
  type: 'dynamic-tool',
  toolCallId,
  toolName: 'Read',
  input: { path: toolCallId },
  state: 'output-available',
  ...more,
})
/**
 * Counts as failed, not as stopped by the user, since its text is none of the known stop texts.
 */
const failed = { state: 'output-error', errorText: 'No.' } as const
/**
 * The `trajectory` is what lets a turn fold; `finalText` is left out altogether when not given.
 */
const answer = (parts: ChatPart[], finalText?: string): ChatMessage => ({
  id: 'a',
  role: 'assistant',
  parts,
  metadata: { trajectory: { durationMs: 5000, ...(finalText && { finalText }) } },
})

test('a finished turn is its answer, with the work folded before it', () => {
  // The last text matches in spite of its trailing space, as it is compared trimmed. The failed
  // call stays in the trace but isn't counted, hence one action.
  const parts = [text('Looking.'), tool('1'), tool('2', failed), text('Done. ')]
  const folded = foldMessage(answer(parts, 'Done.'))!
  expect(folded).toEqual({ trace: parts.slice(0, 3), final: parts.slice(3), actionCount: 1 })
})

test('an answer that stands at the end of a longer text is cut out of it', () => {
  // The blank line between thoughts and answer belongs to neither part.
  const folded = foldMessage(answer([tool('1'), text('Thoughts first.\n\nDone.')], 'Done.'))!
  expect(folded.trace).toEqual([tool('1'), text('Thoughts first.')])
  expect(folded.final).toEqual([text('Done.')])
})

test('what the agent made stays in sight, wherever it was made', () => {
  const output = { id: 'document-1', kind: 'document', title: 'Notes' }
  const created = tool('2', { toolName: 'task_create', output })
  const image = { type: 'file', url: 'x', mediaType: 'image/png', filename: 'a.png', kind: 'image' } as const
  const folded = foldMessage(answer([tool('1'), image, created, text('Done.')], 'Done.'))!
  // Files come before the answer and receipts after it, whatever their order in the message. The
  // creating call has left the trace, so it isn't counted.
  expect(folded).toEqual({ trace: [tool('1')], final: [image, text('Done.'), created], actionCount: 1 })
})

// The reasons differ: no call that counts, a failure part, and no `trajectory` yet.
test.each([
  ['whose calls all failed', answer([tool('1', failed), text('Done.')], 'Done.')],
  ['that failed', answer([tool('1'), { type: 'data-run-failure', data: { message: 'No.', details: '' } }])],
  ['that still streams', { ...answer([tool('1')]), metadata: {} }],
])('a turn %s shows all of itself', (_, message) => {
  expect(foldMessage(message)).toBeUndefined()
})

test('a failed call is not seen and does not end the group that it stands in', () => {
  // The blank text draws nothing but still ends the group, so call 4 begins a new one.
  const parts = [tool('1'), tool('2', failed), tool('3'), text(' '), tool('4'), text('Done.')]
  const items = outlineParts(parts, { parts })
  expect(
    items.map(item => (item.type === 'activity' ? item.parts.map(part => part.toolCallId) : item.key)),
  ).toEqual([['1', '3'], ['4'], 'text-5'])
  // Only the tail is outlined here, yet the key keeps the index 5 from the whole message.
  expect(outlineParts(parts.slice(5), { parts })[0]!.key).toBe('text-5')
})

test('the agent thinks while nothing else of it is seen at work', () => {
  const isThinking = (parts: ChatPart[], more = {}) =>
    awaitsNextPart({ id: 'a', role: 'assistant', parts, ...more })
  expect(isThinking([])).toBe(true)
  // A failed call is over, so the agent is waited for again; a running call or a reasoning part is
  // itself the sign of work.
  expect(isThinking([tool('1', failed)])).toBe(true)
  expect(isThinking([tool('1', { state: 'input-available' })])).toBe(false)
  expect(isThinking([text('Hm', 'reasoning')])).toBe(false)
  // A retry rules thinking out even when there are no parts.
  expect(isThinking([], { providerRetryAttempt: 1 })).toBe(false)
})
