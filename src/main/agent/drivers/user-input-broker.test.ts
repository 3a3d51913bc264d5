import { randomUUID } from 'node:crypto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentRunEvent } from '../../../shared/agent-tools/agent-run.ts'
import type { UserInputAnswer } from '../../../shared/agent-tools/elicitation-form.ts'
import { closeUserInputs, requestUserInput, respondToUserInput } from './user-input-broker.ts'

const form = {
  type: 'object',
  properties: {
    name: { type: 'string', title: 'Your name', maxLength: 3 },
    tags: { type: 'array', items: { type: 'string', enum: ['a', 'b'] }, maxItems: 1 },
  },
  required: ['name'],
}

function conversation() {
  const runId = randomUUID()
  const events: AgentRunEvent[] = []
  const answers: UserInputAnswer[] = []
  const deliver = vi.fn<(answer: UserInputAnswer) => void>(answer => void answers.push(answer))
  const ask = (options: { form?: unknown; supportsUserInput?: boolean } = {}) => {
    requestUserInput({
      runId,
      supportsUserInput: true,
      serverName: 'files',
      message: 'Who?',
      form,
      emit: event => events.push(event),
      deliver,
      ...options,
    })
    const event = events.at(-1)
    return event && 'requestId' in event ? event.requestId : ''
  }
  const respond = (requestId: string, answer: UserInputAnswer) =>
    respondToUserInput({ driverId: 'codex', runId, requestId, answer })
  return { answers, ask, deliver, events, respond, runId }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('an answer reaches the agent once, when it fits the form', async () => {
  const { answers, ask, events, respond } = conversation()
  const requestId = ask()
  const accept = (content: Record<string, string | string[]>) =>
    respond(requestId, { action: 'accept', content })
  expect(await accept({})).toEqual({ accepted: false, reason: 'Complete all required fields.' })
  expect(await accept({ name: 'Anna' })).toEqual({ accepted: false, reason: 'Check field: Your name' })
  expect(await accept({ name: 'Ann', tags: ['a', 'b'] })).toEqual({
    accepted: false,
    reason: 'Check field: tags',
  })
  expect(await accept({ name: 'Ann', other: 'a' })).toEqual({ accepted: false, reason: 'Check field: other' })
  expect(await accept({ name: 'Ann', tags: ['b'] })).toEqual({ accepted: true })
  expect(await accept({ name: 'Ann' })).toEqual({ accepted: false, reason: 'This request has expired.' })
  expect(answers).toEqual([{ action: 'accept', content: { name: 'Ann', tags: ['b'] } }])
  expect(events.at(-1)).toEqual({ type: 'user-input-resolved', requestId, action: 'accept' })
})

test('an answer that the agent could not take can be given again', async () => {
  const { ask, deliver, respond } = conversation()
  const requestId = ask()
  deliver.mockImplementationOnce(() => {
    throw new Error('gone')
  })
  expect(await respond(requestId, { action: 'decline' })).toEqual({
    accepted: false,
    reason: 'Connection lost. Your response wasn’t delivered.',
  })
  expect(await respond(requestId, { action: 'decline' })).toEqual({ accepted: true })
})

test('questions that nobody answers are cancelled: too many, too late, too strange, or at the end', async () => {
  const { answers, ask, events, runId } = conversation()
  const reasons = () => events.flatMap(event => ('reason' in event && event.reason ? [event.reason] : []))
  ask({ supportsUserInput: false })
  ask({ form: { type: 'object', properties: { a: { type: 'object' } } } })
  ask({ form: { type: 'object', properties: {}, required: ['a'] } })
  ask({ form: { type: 'object', properties: {}, title: 'a'.repeat(70_000) } })
  for (let count = 0; count < 9; count += 1) ask()
  expect(reasons()).toEqual([
    'This conversation cannot show confirmations. Request canceled.',
    'Unsupported form fields.',
    'The form is invalid or exceeds the supported size.',
    'The form is invalid or exceeds the supported size.',
    'Too many pending requests. Request canceled.',
  ])
  await vi.advanceTimersByTimeAsync(600_000)
  expect(reasons().slice(5)).toEqual(Array(8).fill('Confirmation timed out. Request canceled automatically.'))
  ask()
  closeUserInputs(runId)
  expect(reasons().at(-1)).toBe('Run ended. Request canceled.')
  expect(answers).toEqual(Array(14).fill({ action: 'cancel' }))
})
