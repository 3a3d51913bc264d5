import { randomUUID } from 'node:crypto'
import path from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { ADA, StandInCloud } from '../../../../../e2e/cloud.ts'
import type { ModelAnswer, ModelStep } from '../../../../../e2e/model-service.ts'
import type { AgentRunEvent, RunMessage } from '../../../../shared/agent-tools/agent-run.ts'
import { AuthSessionStore } from '../../../account/auth-session-store.ts'
import { CloudAuthClient } from '../../../account/cloud-auth-client.ts'
import { notifyCloudUserChanged } from '../../../account/cloud-user-changes.ts'
import { endedBySignal } from '../../../account/ended-by-signal.ts'
import { acceptSignInCallbackUrl, createLoginChallenge } from '../../../account/login-challenge.ts'
import { createModelCloud } from '../../../account/model-cloud.ts'
import { setAppPaths } from '../../../base/app-paths.ts'
import { testFolder } from '../../../testing/test-folder.ts'
import type { DriverRunRequest } from '../driver.ts'
import { buildRunAccessPolicy } from '../run-access-policy.ts'
import { createCorvanaDriver } from './corvana.ts'

/** Nobody waits here; what would have been waited for is told in the events. */
vi.mock('node:timers/promises', () => ({ setTimeout: async () => {} }))

const folder = testFolder()
/**
 * Turns text into bytes and back without encrypting, so the session store needs no key ring of the
 * system.
 */
const keyRing = {
  isEncryptionAvailable: () => true,
  getSelectedStorageBackend: () => 'gnome_libsecret' as const,
  encryptString: (text: string) => Buffer.from(text),
  decryptString: (bytes: Buffer) => bytes.toString(),
}

let cloud: StandInCloud
let auth: CloudAuthClient
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const data = folder()
  setAppPaths({ userData: data, home: data, documents: data, temp: data })
  cloud = await StandInCloud.start()
  // Registered right after the start, so that the cloud is also closed when the test fails.
  onTestFinished(() => cloud.close())
  for (const [name, value] of Object.entries(cloud.env)) vi.stubEnv(name, value)
  auth = new CloudAuthClient(
    new AuthSessionStore(path.join(data, 'auth.json'), keyRing, notifyCloudUserChanged),
    fetch,
  )
})

/**
 * Takes the steps of a real sign-in without a browser. The challenge has to exist before the
 * callback URL that answers it is accepted, and `finishLogin` comes last. A second call with
 * another user changes the account under a run that is still going.
 */
async function signIn(user = ADA): Promise<void> {
  const page = `${cloud.address}/auth/desktop?challenge=${createLoginChallenge()}`
  acceptSignInCallbackUrl(cloud.signIn(page, user))
  await auth.finishLogin()
}

/**
 * Reads `auth` when called, because `beforeEach` replaces it for each test.
 */
const driverOf = () => createCorvanaDriver(async () => createModelCloud(auth, endedBySignal(fetch)))

function run(messages: RunMessage[] | string, fields: Partial<DriverRunRequest> = {}) {
  const driver = driverOf()
  const surface = { promptProfile: 'agent-tab', toolSurface: 'workspace' } as const
  const stop = new AbortController()
  // `fields` come last and win over the defaults. The policy is built from `surface` beforehand,
  // so a `toolSurface` given in `fields` would not change it.
  const request: DriverRunRequest = {
    ...surface,
    messages: typeof messages === 'string' ? [{ content: messages, role: 'user' }] : messages,
    policy: buildRunAccessPolicy('full', surface),
    runId: randomUUID(),
    signal: stop.signal,
    toolHost: 'resource-tab',
    ...fields,
  }
  const events: AgentRunEvent[] = []
  const answerTool = (requestId: string, data: unknown) =>
    driver.respondToToolCall(request.runId, requestId, { data, message: 'Done.', success: true })
  // Called on the spot, so the stream is already being read when `run` returns. `ended` resolves
  // to the same array as `events`, which can be looked at in the meantime.
  const ended = (async () => {
    for await (const event of driver.stream(request)) events.push(event)
    return events
  })()
  return { answerTool, ended, events, stop }
}

const said = (events: AgentRunEvent[]) =>
  events.map(event => (event.type === 'text-delta' ? event.text : '')).join('')
/** How it ended, in the words that the user reads. */
const outcome = (events: AgentRunEvent[]) => {
  // An error without a `failure` gives undefined, as does an empty list.
  const last = events.at(-1)
  return last?.type === 'error' ? last.failure?.message : last?.type
}

/** The first run loads the libraries, which a busy machine needs its time for. */
const soon = <T>(check: () => T) => vi.waitFor(check, { timeout: 15_000 })

const MODELS = ['corvana-swift', 'corvana-deep']

test.each(MODELS)('%s works with the tools, and hears why one of them fails', async model => {
  await signIn()
  // The first step mixes two valid calls with three that must fail: an unknown property, a tool
  // that isn't offered and JSON that is cut short. Only the valid two become events; the reasons
  // for the others go back to the model.
  const answers: ModelStep[][] = [
    [
      'Let me look.',
      { call: 'task_list', input: {} },
      { call: 'task_search', input: { query: 'plan' } },
      { call: 'task_list', input: { nonsense: true } },
      { call: 'run_shell', input: {} },
      { call: 'task_list', input: '{"cut' },
    ],
    ['All done.'],
  ]
  cloud.answerOf = () => answers.shift()!
  const { answerTool, ended, events } = run('Go', { model })
  const calls = () => events.flatMap(event => (event.type === 'dynamic-tool-call' ? event : []))
  // Both are under way before one of them is answered.
  await soon(() => expect(calls()).toHaveLength(2))
  for (const { requestId } of calls()) answerTool(requestId, { groups: [], tasks: [] })
  expect(outcome(await ended)).toBe('done')
  expect(said(events)).toBe('Let me look.All done.')
  // The second request, which carries the results of the first step.
  const { body, messages, system } = cloud.asked[1]!
  const results = messages.map(({ text }) => text).join('\n')
  expect(results.match(/"success":true/g)).toHaveLength(2)
  for (const reason of ['nonsense: This property', "unavailable tool 'run_shell'", 'JSON parsing failed'])
    expect(results).toContain(reason)
  // What is sent again with each step has to cost little, and a long answer its room.
  const isAnthropic = model === 'corvana-deep'
  // Splitting gives one part more than there are matches: 3 parts mean two cache marks, 1 means
  // none.
  expect(body.split('"cache_control"')).toHaveLength(isAnthropic ? 3 : 1)
  expect(body.includes('"max_tokens":32000')).toBe(isAnthropic)
  expect(system).toContain('Use only the published Corvana tools.')
  const usage = events.findLast(event => event.type === 'usage')?.usage
  // 120 + 80 + 40 = 240, so tokens read from the cache are not counted among the input tokens.
  expect(usage).toMatchObject({
    cacheReadTokens: 120,
    inputTokens: 80,
    model,
    outputTokens: 40,
    totalTokens: 240,
  })
})

const retries = (events: AgentRunEvent[]) =>
  events.flatMap(event => (event.type === 'provider-retry' ? [[event.reason, event.retryDelayMs]] : []))
const busy = { status: 503 }
const gone = "Couldn't reach Corvana Cloud. Check your connection and try again."

// Nine cases for each of two models make 18 tests. A failure is retried only while no text has
// arrived: after 'Hel' a second attempt would repeat words already shown. Waits double from 1000
// to 4000 ms, and the fourth failure is final. A `retry-after` of 7 becomes 7000 ms, while 3600
// ends the run at once, as does status 402.
test.each(
  MODELS.flatMap(model =>
    [
      ['busy at first', [busy, ['Hi']], 'done', 'Hi', [['overloaded', 1000]]],
      [
        'too many requests',
        [{ headers: { 'retry-after': '7' }, status: 429 }, ['Hi']],
        'done',
        'Hi',
        [['rate-limit', 7000]],
      ],
      ['ended before the first word', [['END'], ['Hi']], 'done', 'Hi', [[undefined, 1000]]],
      [
        'ended in the middle',
        [['Hel', 'END']],
        'The answer broke off. Check your connection and try again.',
        'Hel',
        [],
      ],
      ['cut off before the first word', [['CUT OFF'], ['Hi']], 'done', 'Hi', [[undefined, 1000]]],
      [
        'cut off for good',
        [['CUT OFF'], ['CUT OFF'], ['CUT OFF'], ['CUT OFF']],
        gone,
        '',
        [1000, 2000, 4000].map(wait => [undefined, wait]),
      ],
      [
        'cut off in the middle',
        [['Hel', 'CUT OFF']],
        'The answer broke off. Check your connection and try again.',
        'Hel',
        [],
      ],
      [
        'an hour to wait',
        [{ headers: { 'retry-after': '3600' }, status: 429 }],
        'Too many requests. Please wait before trying again.',
        '',
        [],
      ],
      ['no credits', [{ status: 402 }], 'Not enough credits. Buy a plan in Credits to continue.', '', []],
    ].map(row => [model, ...row] as [string, string, ModelAnswer[], string, string, unknown[]]),
  ),
)('%s, %s', async (model, _name, answers, end, text, waits) => {
  await signIn()
  // Taken before the run, since `shift` empties the array.
  const expected = answers.length
  cloud.answerOf = () => answers.shift()!
  const events = await run('Go', { model }).ended
  expect([outcome(events), said(events), retries(events)]).toEqual([end, text, waits])
  expect(cloud.asked).toHaveLength(expected)
})

test('a network that is back only behind the beginning is waited for', async () => {
  await signIn()
  for (const name of ['GET /api/auth/token', 'GET /v1/models']) {
    // Removes itself when first called, so each of the two addresses fails once and then answers
    // normally.
    cloud.answers[name] = () => {
      delete cloud.answers[name]
      return { status: 503 }
    }
  }
  cloud.answerOf = () => ['Hi']
  const events = await run('Go').ended
  // Both waits are 1000 ms: the second failure belongs to another request and does not continue
  // the doubling.
  const once = [undefined, 1000]
  expect([outcome(events), said(events), retries(events)]).toEqual(['done', 'Hi', [once, once]])
})

test('a token that runs out is renewed without a word', async () => {
  await signIn()
  const answers: ModelStep[][] = [[{ call: 'task_list', input: {} }], ['Done']]
  cloud.answerOf = () => answers.shift()!
  const { answerTool, ended, events } = run('Go')
  const call = await soon(() => {
    const found = events.find(event => event.type === 'dynamic-tool-call')
    expect(found).toBeDefined()
    return found!
  })
  // The tokens end between two steps. Answering the tool call first could let the next request
  // leave with a token that still works.
  cloud.endTokens()
  answerTool(call.requestId, { groups: [], tasks: [] })
  expect([outcome(await ended), said(events), retries(events)]).toEqual(['done', 'Done', []])
})

test('it works for whoever is signed in, and for nobody else', async () => {
  expect(outcome(await run('Go').ended)).toBe('Sign in to use Corvana Cloud.')
  await signIn()
  // The promise never resolves, which holds the answer open after 'Hel' until the account changes.
  cloud.answerOf = () => ['Hel', { until: new Promise(() => {}) }]
  const { ended, events } = run('Go')
  await soon(() => expect(said(events)).toBe('Hel'))
  await signIn({ ...ADA, id: 'user_grace' })
  expect(outcome(await ended)).toBe('Your account changed. Please retry.')
  cloud.answerOf = () => ['Hi']
  expect(said(await run('Go').ended)).toBe('Hi')
})

setFlagsFromString('--expose-gc')
/**
 * V8 puts `gc` only into contexts made after the flag is set, hence the new context and the order
 * of these two lines.
 */
const collectGarbage: () => void = runInNewContext('gc')

test('a stopped run ends its request and its tool calls at once', async () => {
  await signIn()
  for (const [answer, last, end] of [
    [['Hel', { until: new Promise(() => {}) }], 'text-delta', 'text-delta'],
    [[{ call: 'task_list', input: {} }], 'dynamic-tool-call', 'dynamic-tool-call-cancelled'],
  ] as const) {
    cloud.answerOf = () => answer
    const { ended, events, stop } = run('Go')
    await soon(() => expect(events.map(({ type }) => type)).toContain(last))
    // Half a minute later, in which nothing came.
    collectGarbage()
    // Comes after the collection on purpose: if the link from this signal to the request were held
    // only weakly, it would be gone by now and the stop would have no effect.
    stop.abort()
    expect((await ended).at(-1)?.type).toBe(end)
  }
  // Only the first answer was broken off; the second had been sent whole, and its run was waiting
  // for the tool.
  await soon(() => expect(cloud.unfinished).toBe(1))
  expect(cloud.asked).toHaveLength(2)
})

test('a run that calls tools without end is ended, and says so', async () => {
  await signIn()
  // A tool that isn't offered fails without the test having to answer, so the steps follow one
  // another by themselves.
  cloud.answerOf = () => [{ call: 'run_shell', input: {} }]
  expect(outcome(await run('Go').ended)).toBe(
    'Corvana Agent stopped after 200 steps. Tell it to go on if it should.',
  )
  expect(cloud.asked).toHaveLength(200)
})

test('what it can’t read or isn’t offered is told', async () => {
  await signIn()
  const file =
    '<workspace-context>\n1. File: a.md\nOpened file: a.md\nPath: /project/a.md\n</workspace-context>'
  expect(outcome(await run(file).ended)).toContain('cannot read workspace file paths')
  expect(outcome(await run('Go', { model: 'gone' }).ended)).toContain('Choose another model')
  // Both runs were turned down before anything was sent to the model.
  expect(cloud.asked).toEqual([])
})
