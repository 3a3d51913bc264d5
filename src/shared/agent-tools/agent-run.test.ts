/*
 * Checks the request schemas by changing one valid request and looking at the first issue that
 * comes back. The message, path and reason are compared together where a page depends on them,
 * since the reason decides whether the user sees the message itself. Size limits are tried just
 * above and exactly at the boundary. The last test compares the byte counter, on which the history
 * limit rests, with the platform's encoder.
 */
import { describe, expect, test } from 'vitest'
import { utf8ByteLength } from '../utf8.ts'
import {
  AgentRunRequestSchema,
  type AgentStreamRequest,
  HISTORY_TOO_LARGE,
  SetCredentialRequestSchema,
  SteerRequestSchema,
  ToolCallAnswerSchema,
} from './agent-run.ts'

const runId = '3f1c2b9a-6a52-4f0e-9a70-0d6f6a2b8c11'
const user = (content: string) => ({ role: 'user' as const, content })
/**
 * This has to stay valid by itself, or every refusal below could come from the base and not from
 * the change. Optional fields are left out so that the defaults can be observed.
 */
const request: AgentStreamRequest = {
  driverId: 'codex',
  messages: [user('Hello')],
  permissionMode: 'full',
  runId,
}
/**
 * Has to match the asset pattern: a malformed reference would be refused at its own path, before
 * the `driverId` issue that the `pi` row expects.
 */
const assetRef = `sha256-${'a'.repeat(64)}`

/** The first issue, as the page would look for it. */
function issueOf(change: Partial<AgentStreamRequest>) {
  // The spread is shallow, so a changed `messages` replaces the whole list. An accepted request
  // has no error and yields undefined.
  const issue = AgentRunRequestSchema.safeParse({ ...request, ...change }).error?.issues[0]
  // Only custom issues carry `params`; for a built-in check, such as a failed pattern, the reason
  // stays undefined.
  const params = issue?.code === 'custom' ? issue.params : undefined
  return issue && { message: issue.message, path: issue.path.join('.'), reason: params?.reason }
}

test('a request gets its defaults', () => {
  // The model is trimmed before its pattern is tested, so the padded name passes and comes out as
  // `opus`.
  expect(AgentRunRequestSchema.parse({ ...request, model: ' opus ' })).toMatchObject({
    model: 'opus',
    promptProfile: 'canvas',
    toolHost: 'canvas',
    toolSurface: 'canvas',
  })
})

describe('a conversation that is too large says what to do', () => {
  // Each list ends in a non-blank user message, so only size can be at fault. In the last row,
  // five texts of 1,048,576 two-byte letters fill the 10,485,760 bytes exactly and the closing `a`
  // goes one over, with only 5,242,881 characters: counting characters would let it through.
  test.each([
    ['513 messages', Array(513).fill(user('a')), 'messages'],
    ['one message beyond 1 Mi characters', [user('a'.repeat(1_048_577)), user('a')], 'messages.0.content'],
    ['one byte beyond 10 MiB', [...Array(10).fill(user('a'.repeat(1_048_576))), user('a')], 'messages'],
    ['10 MiB in fewer characters', [...Array(5).fill(user('é'.repeat(1_048_576))), user('a')], 'messages'],
  ])('%s', (_, messages, path) => {
    const issue = issueOf({ messages })
    expect(issue).toMatchObject({ path, reason: HISTORY_TOO_LARGE })
    expect(issue?.message).toMatch(/Start a new conversation to continue\.$/)
  })

  test('and one of exactly 10 MiB passes', () => {
    // The limit is inclusive: ten messages of 1,048,576 bytes make 10,485,760, and each is also
    // exactly at the length limit for one message.
    expect(issueOf({ messages: Array(10).fill(user('a'.repeat(1_048_576))) })).toBeUndefined()
  })

  test('with the figures of the limit', () => {
    const messages = [...Array(10).fill(user('a'.repeat(1_048_576))), user('a')]
    // One byte too many still rounds to 10.00 MiB, so the message also gives the exact byte
    // counts; without them both figures would look equal.
    expect(issueOf({ messages })?.message).toBe(
      'Conversation history exceeds the per-turn limit (10.00 MiB / 10.00 MiB; 10485761 / 10485760 bytes). Start a new conversation to continue.',
    )
  })
})

test.each<[Partial<AgentStreamRequest>, string, string]>([
  [
    { toolHost: 'resource-tab', toolSurface: 'group' },
    'resource-tab does not support the group tool surface.',
    'toolSurface',
  ],
  [
    { messages: [user('a'), { role: 'assistant', content: 'b' }] },
    'The latest conversation message must be a user message.',
    'messages.1.role',
  ],
  [{ messages: [user(' ')] }, 'The latest user message must not be empty.', 'messages.0.content'],
  [
    { driverId: 'pi', imageAssetRefs: [assetRef] },
    'Corvana Agent accepts text and Corvana workspace tools; attachments and reasoning presets are unavailable.',
    'driverId',
  ],
  [
    { driverId: 'claude-code', reasoningEffort: 'ultra' },
    'This reasoning effort is not supported by the Claude Agent.',
    'reasoningEffort',
  ],
])('%j is refused', (change, message, path) => {
  // The undefined reason matters: these refusals must not carry the history reason, which would
  // mark them as a conversation that is too large.
  expect(issueOf(change)).toEqual({ message, path, reason: undefined })
})

test.each<Partial<AgentStreamRequest>>([
  { messages: [] },
  { model: '-opus' },
  { model: 'a'.repeat(129) },
  { runId: 'run' },
  { imageAssetRefs: Array(9).fill(assetRef) },
  { fileAttachmentRefs: [{ assetRef, fileName: 'a.pdf', mediaType: 'application/pdf' }] },
  { session: { id: '' } },
])('%j is refused before any agent is asked', change => {
  // Only the refusal is asserted, not its wording or path. Nine image references, for instance,
  // are one above the limit of eight.
  expect(issueOf(change)).toBeDefined()
})

test('steers, answers and credentials are checked', () => {
  const steer = { driverId: 'codex', runId, message: user(' ') }
  expect(SteerRequestSchema.safeParse(steer).error?.issues[0]?.message).toBe(
    'A steer message must be a non-empty user message.',
  )
  const answer = {
    driverId: 'codex',
    runId,
    requestId: 'a',
    result: { success: true, data: Number.NaN, message: '' },
  }
  // NaN has the type number but no JSON form, so the schema has to refuse it.
  expect(ToolCallAnswerSchema.safeParse(answer).error?.issues[0]?.message).toBe(
    'Tool result data must be finite, acyclic JSON data.',
  )
  const credential = (text: string) =>
    SetCredentialRequestSchema.safeParse({ driverId: 'claude-code', credential: text }).error?.issues[0]
      ?.message
  expect(credential(' key ')).toBeUndefined()
  // Trimming comes before the length check, so a single space counts as empty.
  expect(credential(' ')).toBe('Agent credentials must not be empty.')
  // U+0085 lies in the upper control range, 0x80 to 0x9f, which a check of ASCII controls alone
  // would miss.
  expect(credential('a\u0085b')).toBe('Agent credentials must not contain control characters.')
})

test('bytes are counted as they are sent', () => {
  for (const text of ['', 'a', 'é', '€', '😀', '\ud800', '\udc00\ud800a', 'a😀€é']) {
    expect(utf8ByteLength(text)).toBe(new TextEncoder().encode(text).length)
  }
})
