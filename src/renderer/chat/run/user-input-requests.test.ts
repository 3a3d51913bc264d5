import { beforeEach, expect, test, vi } from 'vitest'
import type { AgentRunEvent, UserInputResponseResult } from '../../../shared/agent-tools/agent-run.ts'
import { toast } from '../../controls/toast.tsx'
import type { ChatClient } from '../messages/chat-client.ts'
import { UserInputRequests } from './user-input-requests.ts'

const run = { driverId: 'codex' as const, runId: 'run' }
const requested = (requestId: string): AgentRunEvent => ({
  type: 'user-input-requested',
  form: { type: 'object', properties: {} },
  message: 'May I?',
  requestId,
  serverName: 'files',
})

let respond: () => Promise<UserInputResponseResult>
let requests: UserInputRequests
const states = () => requests.cards.map(({ reason, requestId, status }) => [requestId, status, reason])

beforeEach(() => {
  vi.spyOn(toast, 'info').mockReturnValue('')
  vi.spyOn(toast, 'warning').mockReturnValue('')
  const client = { agent: { respondToUserInput: () => respond() } } as unknown as ChatClient
  requests = new UserInputRequests(client, () => undefined)
  return () => vi.restoreAllMocks()
})

test('an answered question stays until the next one, and the rest end with their run', async () => {
  respond = async () => ({ accepted: true })
  for (const id of ['a', 'b']) requests.take(requested(id), run)
  expect(await requests.answer('a', { action: 'accept', content: {} })).toBeUndefined()
  expect(states()).toEqual([
    ['a', 'accept', undefined],
    ['b', undefined, undefined],
  ])
  requests.take(requested('c'), { ...run, runId: 'other' })
  requests.close('run')
  expect(states()).toEqual([
    ['b', 'cancel', 'Run ended. Request canceled.'],
    ['c', undefined, undefined],
  ])
  expect(requests.take({ type: 'done' }, run)).toBe(false)
})

test.each([
  [
    'refused',
    async () => ({ accepted: false, reason: 'This request has expired.' }),
    'This request has expired.',
  ],
  ['lost', () => Promise.reject(new Error('Gone.')), 'Couldn’t send your response. Retry or stop the task.'],
])('a question whose answer is %s can be answered again', async (_name, answer, told) => {
  respond = answer
  requests.take(requested('a'), run)
  expect(await requests.answer('a', { action: 'decline' })).toBe(told)
  expect(states()).toEqual([['a', undefined, undefined]])
})

test('an outcome that arrives before the answer counts', async () => {
  requests.take(requested('a'), run)
  respond = async () => {
    requests.take({ type: 'user-input-resolved', action: 'cancel', reason: 'Late.', requestId: 'a' }, run)
    return { accepted: true }
  }
  await requests.answer('a', { action: 'decline' })
  expect(states()).toEqual([['a', 'cancel', 'Late.']])
})
