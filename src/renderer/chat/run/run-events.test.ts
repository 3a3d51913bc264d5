/*
 * Plays short lists of run events through applyRunEvent, each starting from the same empty
 * assistant message, and checks what the message holds afterwards. The outcome is flattened to one
 * string per part, so an expected list states the order, the kind and the state of the parts at
 * once. Separate tests take a played message further through finalizeStoppedMessage, or read the
 * trajectory and the retry fields that the outline leaves out.
 */
import { expect, test } from 'vitest'
import type { AgentRunEvent } from '../../../shared/agent-tools/agent-run.ts'
import type { ChatMessage } from '../messages/types.ts'
import { applyRunEvent, CUT_OFF, finalizeStoppedMessage } from './run-events.ts'

/**
 * The start at 1000 and the fixed clock of 6000 in play give the 5000 ms that the trajectory test
 * expects.
 */
const empty: ChatMessage = { id: 'assistant-1', role: 'assistant', parts: [], agentGenerationStartedAt: 1000 }
const play = (...events: AgentRunEvent[]) =>
  events.reduce((message, event) => applyRunEvent(message, event, 6000), empty)

/** One word a part, so that a whole message fits a line. */
const outline = ({ parts }: ChatMessage) =>
  parts.map(part => {
    // An error text takes the place of the state, so a failed call shows its reason and any other
    // call its state, such as "read output-available".
    if (part.type === 'dynamic-tool') return `${part.toolName} ${part.errorText ?? part.state}`
    if (part.type === 'data-run-failure') return `failure: ${part.data.message}`
    return part.type === 'file' ? part.filename : `${part.type} ${part.state}: ${part.text}`
  })

const text = (text: string): AgentRunEvent => ({ type: 'text-delta', text })
const think = (text: string): AgentRunEvent => ({ type: 'reasoning-delta', text })
const start = (toolCallId: string): AgentRunEvent => ({ type: 'tool-started', toolCallId, toolName: 'read' })
const complete = (toolCallId: string): AgentRunEvent => ({ type: 'tool-completed', toolCallId, output: 'ok' })
/**
 * The id is the same in each call, so two of these events in one run stand for the same artifact
 * sent twice.
 */
const artifact = (mediaType: string): AgentRunEvent => ({
  type: 'artifact-ready',
  artifact: { id: 'a', kind: 'file', assetRef: 'sha256-0', fileName: 'plan', mediaType, size: 1 },
})
const done: AgentRunEvent = { type: 'done' }

const UNFINISHED = 'read The run ended before this tool call completed.'

// Cases without a done event show the message in mid-run, with text still streaming; done settles
// it and adds a fallback text where nothing counts as a reply or as finished work. A picture is a
// reply by itself, while a PDF is not and so gets a sentence beside it. Replaced text moves behind
// the call, because the old text parts are removed and the new ones are appended.
test.each<[string, AgentRunEvent[], string[]]>([
  [
    'text and thoughts in their order',
    [think('a'), think('b'), text('c'), think('d')],
    ['reasoning streaming: ab', 'text streaming: c', 'reasoning streaming: d'],
  ],
  ['a call that nothing ended', [start('1'), text('x'), done], [UNFINISHED, 'text done: x']],
  ['the end of an unknown call', [complete('1')], []],
  ['a call and its end', [start('1'), complete('1')], ['read output-available']],
  [
    'a call that was taken back',
    [
      { type: 'dynamic-tool-call', requestId: '1', toolName: 'read', arguments: {} },
      { type: 'dynamic-tool-call-cancelled', requestId: '1', reason: 'Stopped.' },
    ],
    ['read Stopped.'],
  ],
  [
    'an empty reply',
    [done],
    ['text done: The Agent finished without returning a response. Please try again.'],
  ],
  [
    'only thoughts and a call that failed',
    [think('Hm.'), start('1'), { type: 'tool-failed', toolCallId: '1', errorText: 'No.' }, done],
    [
      'reasoning done: Hm.',
      'read No.',
      'text done: The Agent finished without returning a response. Please try again.',
    ],
  ],
  ['only work', [start('1'), complete('1'), done], ['read output-available']],
  [
    'only a document',
    [artifact('application/pdf'), done],
    ['plan', 'text done: The Agent generated files for this turn.'],
  ],
  ['only a picture', [artifact('image/png'), artifact('image/png'), done], ['plan']],
  [
    'text that was taken back',
    [
      text('wrong'),
      start('1'),
      { type: 'assistant-text-replaced', parts: [{ type: 'text', text: 'right' }] },
    ],
    ['read input-available', 'text streaming: right'],
  ],
  [
    'a failure after another',
    [start('1'), { type: 'error', errorText: 'a' }, { type: 'error', errorText: 'b' }],
    [
      'read This tool call was interrupted by a new instruction.',
      "failure: Couldn't complete this request. Please try again.",
    ],
  ],
])('a run with %s', (_name, events, parts) => {
  expect(outline(play(...events))).toEqual(parts)
})

// An open call is no reply, so the fallback text follows it and no failure mark is added. Half a
// text is a reply, so it is kept and the mark comes after it.
test('a stopped run never leaves an empty place', () => {
  const stopped = 'text done: Run stopped before the Agent replied.'
  expect(outline(finalizeStoppedMessage(empty))).toEqual([stopped])
  // The call goes from sight with the run.
  expect(outline(finalizeStoppedMessage(play(start('1')))).at(-1)).toBe(stopped)
  expect(outline(finalizeStoppedMessage(play(text('half'))))).toEqual([
    'text done: half',
    'failure: You stopped this answer.',
  ])
  expect(outline(finalizeStoppedMessage(play(text('half')), CUT_OFF))[1]).toContain('cut off')
})

// Text before the last call is left out of finalText, and a run that ends on a call has a duration
// alone. Without any call there is no trajectory at all.
test('only what follows the work is the answer', () => {
  const trajectory = (...events: AgentRunEvent[]) => play(...events, done).metadata?.trajectory
  expect(trajectory(text('Looking.'), start('1'), complete('1'), text(' Done. '))).toEqual({
    durationMs: 5000,
    finalText: 'Done.',
  })
  expect(trajectory(text('Looking.'), start('1'))).toEqual({ durationMs: 5000 })
  expect(trajectory(think('Hm.'), text('Done.'))).toBeUndefined()
})

// A usage event isn't among the content events, so the retry fields outlast it. The first text
// removes the keys themselves instead of setting them to undefined, which is what the last check
// looks at.
test('a provider retry shows until the agent is heard again', () => {
  const retry: AgentRunEvent = { type: 'provider-retry', attempt: 2, maxRetries: 5 }
  expect(
    play(retry, { type: 'usage', usage: { inputTokens: 1, outputTokens: 1, totalTokens: 2 } }),
  ).toMatchObject({
    providerRetryAttempt: 2,
    providerRetryMaxRetries: 5,
  })
  expect(play(retry, text('Hello'))).not.toHaveProperty('providerRetryAttempt')
})
