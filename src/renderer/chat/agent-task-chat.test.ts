/*
 * Drives a chat from opening to closing against a fake client and a fake clock, with no real agent
 * or disk behind it. The tests set fields of the shared `main` object, which the fake client reads
 * on each call, and find there the runs that were started and the saves that went through. A
 * typical test opens a chat, submits a message, emits events on the newest run, lets pending
 * promises settle, and then compares transcript, queue or saves. Emitted events show up in the
 * chat only after such a settling step, so the order of emit, settle and expect matters.
 * Everything in `main` is put back before each test.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { AGENT_DRIVER_IDS, type AgentDriverId } from '../../shared/agent-drivers.ts'
import type { AgentRunEvent, AgentStreamRequest, SteerResult } from '../../shared/agent-tools/agent-run.ts'
import type { AgentConversation, ConversationSaveRequest } from '../../shared/conversation.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { AgentDirectory } from '../agents/agent-directory.ts'
import { ipc } from '../base/ipc.ts'
import { sendWindowEvent, type WindowEvents } from '../base/window-events.ts'
import { toast } from '../controls/toast.tsx'
import { isHeldByChat } from '../workspace/leaving.ts'
import { AgentTaskChat } from './agent-task-chat.ts'
import { draftOf } from './composer/kept-drafts.ts'
import type { Conversation } from './conversation.ts'
import type { ChatClient } from './messages/chat-client.ts'
import { joinTexts } from './messages/message-parts.ts'

/** A run as the main process would play it, one event at a time. */
class Run {
  /**
   * Events wait here until the chat asks for them, so a test may emit before anyone is listening
   * and lose nothing.
   */
  #events: AgentRunEvent[] = []
  #wake = () => {}
  #isOver = false

  constructor(readonly request: AgentStreamRequest) {}

  /**
   * The events go into the list before the waiting reader is woken, because its loop checks the
   * length again at once and would otherwise go back to sleep. With no reader waiting, the wake
   * does nothing.
   */
  emit(...events: AgentRunEvent[]): void {
    this.#events.push(...events)
    this.#wake()
  }

  /**
   * Hands out one event per call and sleeps while there is none. A `done` event is an ordinary
   * value here: the iteration itself ends only after `return()`, and even then events still in the
   * list are delivered first.
   */
  async next(): Promise<IteratorResult<AgentRunEvent>> {
    while (this.#events.length === 0 && !this.#isOver) {
      await new Promise<void>(resolve => {
        this.#wake = resolve
      })
    }
    const value = this.#events.shift()
    return value ? { done: false, value } : { done: true, value: undefined }
  }

  /**
   * Ending the run must also wake a reader that is asleep in `next()`, or its promise would stay
   * pending for good.
   */
  async return(): Promise<IteratorResult<AgentRunEvent>> {
    this.#isOver = true
    this.#wake()
    return { done: true, value: undefined }
  }
}

/**
 * State behind the fake client. Its methods look these fields up when they are called, so a change
 * in the middle of a test takes effect from the next call on.
 */
const main = {
  installed: AGENT_DRIVER_IDS as readonly AgentDriverId[],
  runs: [] as Run[],
  saves: [] as ConversationSaveRequest[],
  stored: null as AgentConversation | null,
  readFails: false,
  saveError: undefined as unknown,
  // Tests replace this function to refuse a steer or to hold back its answer.
  steer: async (): Promise<SteerResult> => ({ accepted: true }),
}

const client = {
  agent: {
    generateConversationTitle: async () => null,
    getDriverStatuses: async () =>
      AGENT_DRIVER_IDS.map(id => ({ id, installed: main.installed.includes(id), isConfigured: true })),
    listModels: async () => [],
    steer: () => main.steer(),
    // Each call adds a run, so the length of `main.runs` is the number of turns that reached an
    // agent, and `request` shows what it was given.
    stream: async (request: AgentStreamRequest) => {
      const run = new Run(request)
      main.runs.push(run)
      return run
    },
  },
  conversations: {
    read: async () => {
      if (main.readFails) throw new Error('Unreadable.')
      return main.stored
    },
    // A failing save throws before anything is recorded, so `main.saves` holds successful saves
    // only. The clone freezes the request as it was at that moment; without it, later changes to
    // the same object could alter what a test compares.
    save: async (request: ConversationSaveRequest) => {
      if (main.saveError) throw main.saveError
      main.saves.push(structuredClone(request))
      return request.conversation
    },
  },
} as unknown as ChatClient

/**
 * Closes the chat opened last. Several tests call it themselves and it runs again in `afterEach`,
 * so a second call on a closed chat has to be harmless.
 */
let disconnect = () => {}

/**
 * Opens a chat and waits until its first reads have come in. The tab id stays `chat` unless a test
 * passes another one, which is what lets a second call stand for reopening the same chat.
 */
async function open(tab: Partial<WorkspaceTab> = {}, isBegunHere = false): Promise<Conversation> {
  const chat = new AgentTaskChat({
    agents: new AgentDirectory(client.agent),
    client,
    isBegunHere,
    tab: { id: 'chat', kind: 'agent', title: 'New Chat 1', projectId: 'atlas', ...tab },
    workspacePath: '/atlas',
  })
  disconnect = chat.connect()
  await settle()
  return chat.conversation
}

/** Lets everything happen that doesn't wait for time. */
const settle = () => vi.advanceTimersByTimeAsync(0)
const say = (text: string) => ({ text, files: [] })
/**
 * Gives one line per message, such as `user: Plan`. An answer with no text yet reads `assistant: `
 * with nothing after the space.
 */
const transcript = (controller: Conversation) =>
  controller.snapshot.get().messages.map(message => `${message.role}: ${joinTexts(message.parts)}`)
const warnings = () => vi.mocked(toast.warning).mock.calls.map(([text]) => text)

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(toast, 'warning').mockReturnValue('')
  vi.spyOn(toast, 'error').mockReturnValue('')
  vi.spyOn(console, 'warn').mockReturnValue()
  // The arrays are new ones each time, so runs and saves of an earlier test can't be counted in
  // the next.
  Object.assign(main, { installed: AGENT_DRIVER_IDS, runs: [], saves: [], stored: null, readFails: false })
  main.saveError = undefined
  // What one chat keeps between openings must not reach the next test, as nearly all of them use
  // the same tab id.
  localStorage.clear()
  main.steer = async () => ({ accepted: true })
})
// The chat is closed while the fake clock is still in place, so the timers it clears are the ones
// it set there.
afterEach(() => {
  disconnect()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// The last column is the order in which two independent signals arrive: the answer to the steer
// call, and the `steer-applied` event in the stream. The `codex` row gets no event at all, so the
// answer alone has to be enough.
test.each<[string, AgentDriverId, ('answer' | 'event')[]]>([
  ['the answer first', 'claude-code', ['answer', 'event']],
  ['the acknowledgement first', 'claude-code', ['event', 'answer']],
  ['no acknowledgement', 'codex', ['answer']],
])('a steered message stands there once, with %s', async (_name, driverId, order) => {
  const controller = await open({ agentDriverId: driverId })
  await controller.submit(say('Plan'))
  const [run] = main.runs
  run!.emit({ type: 'text-delta', text: 'First.' })
  let answer = (_result: SteerResult) => {}
  // The answer stays open until the loop below calls `answer`. The settling step after `steer`
  // makes sure this function has run and put the real resolver in place of the empty one.
  main.steer = () =>
    new Promise(resolve => {
      answer = resolve
    })
  const steered = controller.steer(say('Shorter'))
  await settle()
  for (const step of order) {
    if (step === 'answer') answer({ accepted: true })
    else run!.emit({ type: 'steer-applied' })
    await settle()
  }
  expect(await steered).toBe(true)
  run!.emit({ type: 'text-delta', text: 'Second' }, { type: 'done' })
  await settle()
  expect(transcript(controller)).toEqual([
    'user: Plan',
    'assistant: First.',
    'user: Shorter',
    'assistant: Second',
  ])
})

// The steered message moves to the next sentence end, which may lie inside a piece of text. In the
// first row `Fir` is on screen when the user steers, then `st thi` and `ngs. Now` arrive: `First
// things.` goes above the message and `Now short.` below. In the second row the blank line ends
// the list item, and it doesn't appear in either half.
test.each([
  ['in the middle', 'Fir', ['st thi', 'ngs. Now', ' short.'], 'First things.', 'Now short.'],
  ['after the last word', '- First', ['\n\nNow', ' short.'], '- First', 'Now short.'],
])('a sentence that is steered %s stays whole', async (_where, said, next, before, after) => {
  const controller = await open()
  await controller.submit(say('Plan'))
  const [run] = main.runs
  run!.emit({ type: 'text-delta', text: said })
  await settle()
  await controller.steer(say('Shorter'))
  // The pieces are separate events, so the end of the sentence has to be found across their
  // borders.
  for (const text of next) run!.emit({ type: 'text-delta', text })
  run!.emit({ type: 'done' })
  await settle()
  expect(transcript(controller)).toEqual([
    'user: Plan',
    `assistant: ${before}`,
    'user: Shorter',
    `assistant: ${after}`,
  ])
})

test('what comes too late for a turn is sent as the next one', async () => {
  const controller = await open()
  await controller.submit(say('Plan'))
  // A turn is running, so this submit puts the message in the queue instead of starting a second
  // run.
  await controller.submit(say('Queued'))
  main.steer = async () => ({ accepted: false, fallback: 'new-run' })
  // The refused steer leaves the queued message where it was, ahead of `Late`, which is added
  // behind it. `steer` still resolves to true for `Late`, since the message was accepted, though
  // for a later turn.
  await controller.steerQueued(controller.snapshot.get().queuedMessages[0]!.id)
  expect(await controller.steer(say('Late'))).toBe(true)
  expect(controller.snapshot.get().queuedMessages.map(({ text }) => text)).toEqual(['Queued', 'Late'])

  // Each `done` releases exactly one queued message, so the newest run always belongs to the text
  // expected in this round.
  for (const expected of ['Plan', 'Queued', 'Late']) {
    const run = main.runs.at(-1)!
    expect(run.request.messages.at(-1)!.content).toBe(expected)
    run.emit({ type: 'text-delta', text: 'Done.' }, { type: 'done' })
    await settle()
  }
  expect(main.runs).toHaveLength(3)
})

test('a queued message that can’t be sent goes back to its place', async () => {
  const controller = await open()
  await controller.submit(say('Plan'))
  await controller.submit(say('One'))
  await controller.submit(say('Two'))
  // The agents vanish while the first turn is still running. The attempt to send `One` therefore
  // comes after its end and finds nobody to send it to.
  main.installed = []
  controller.refreshAgents()
  await settle()
  main.runs[0]!.emit({ type: 'error', errorText: 'Gone.' })
  await settle()
  // `One` has to return to the front; put back at the end, it would give `Two`, `One`.
  expect(controller.snapshot.get().queuedMessages.map(({ text }) => text)).toEqual(['One', 'Two'])
  expect(warnings()).toContain('The queued query could not be sent.')
})

test('at a usage limit the queue waits for the user', async () => {
  const controller = await open()
  void controller.submit(say('Plan'))
  await settle()
  await controller.submit(say('One'))
  await controller.submit(say('Two'))
  // An empty `usageLimit` object is enough to mark the limit. An error without it lets the queue
  // go on, as the test above shows.
  main.runs[0]!.emit({ type: 'error', errorText: 'No more today.', usageLimit: {} })
  await settle()
  expect(main.runs).toHaveLength(1)
  const waiting = controller.snapshot.get().queuedMessages
  expect(waiting).toMatchObject([
    { isHeld: true, text: 'One' },
    { isHeld: true, text: 'Two' },
  ])
  // Sending one message by hand also lifts the hold on the rest: `One` becomes the second run, and
  // its `done` starts the third with `Two`.
  void controller.sendQueued(waiting[0]!.id)
  await settle()
  main.runs[1]!.emit({ type: 'done' })
  await settle()
  expect(main.runs).toHaveLength(3)
})

test('what still waits when the chat is closed is there when it is opened again', async () => {
  const controller = await open()
  await controller.submit(say('Plan'))
  await controller.submit(say('One'))
  await controller.submit(say('Two'))
  // The chat closes with the first turn unfinished. `main.stored` stays null, so the waiting
  // messages can't come back by way of the conversation that is read.
  disconnect()
  const again = await open()
  const waiting = again.snapshot.get().queuedMessages
  expect(waiting).toMatchObject([
    { isHeld: true, text: 'One' },
    { isHeld: true, text: 'Two' },
  ])
  expect(main.runs).toHaveLength(1)
  // The second message is sent first on purpose. `One` loses its hold and follows when that run is
  // done, which gives the order `Plan`, `Two`, `One`.
  void again.sendQueued(waiting[1]!.id)
  await settle()
  expect(again.snapshot.get().queuedMessages).toMatchObject([{ isHeld: false, text: 'One' }])
  main.runs[1]!.emit({ type: 'done' })
  await settle()
  expect(main.runs.map(({ request }) => request.messages.at(-1)!.content)).toEqual(['Plan', 'Two', 'One'])
})

test('a conversation that could not be saved is saved as soon as it can be', async () => {
  const controller = await open()
  main.saveError = { code: 'INTERNAL_SERVER_ERROR', data: { reason: 'disk-full' } }
  await controller.submit(say('Plan'))
  main.runs[0]!.emit({ type: 'text-delta', text: 'Done.' }, { type: 'done' })
  // Long enough for repeated attempts to fail, yet the user is told only once.
  await vi.advanceTimersByTimeAsync(40_000)
  expect(vi.mocked(toast.error)).toHaveBeenCalledOnce()
  main.saveError = undefined
  await vi.advanceTimersByTimeAsync(15_000)
  // One save with two messages, the question and the answer. The further minute below shows that
  // the retrying stops after a success.
  expect(main.saves.map(({ conversation }) => conversation.messages.length)).toEqual([2])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(main.saves).toHaveLength(1)
})

test('who leaves the project is asked about a chat that the disk refuses, and about no other', async () => {
  const own = ipc.client
  // `ipc.client` is assigned directly and isn't a spy, so `restoreAllMocks` wouldn't bring it
  // back.
  onTestFinished(() => void Object.assign(ipc, { client: own }))
  const leavesUnsaved = vi.fn(async () => false)
  Object.assign(ipc, { client: { window: { leavesUnsaved } } })
  const controller = await open()
  await controller.submit(say('Plan'))
  // It is still being answered.
  main.runs[0]!.emit({ type: 'text-delta', text: 'Done.' })
  // Saving works at this point, so a chat in the middle of an answer neither holds the user back
  // nor leads to a question.
  expect([await isHeldByChat(), leavesUnsaved.mock.calls]).toEqual([false, []])
  main.saveError = { code: 'INTERNAL_SERVER_ERROR', data: { reason: 'disk-full' } }
  main.runs[0]!.emit({ type: 'text-delta', text: ' Well.' }, { type: 'done' })
  await settle()
  expect(await isHeldByChat()).toBe(true)
  // The mocked answer decides: false keeps the user in the project, true lets them leave with the
  // chat unsaved.
  leavesUnsaved.mockResolvedValue(true)
  expect(await isHeldByChat()).toBe(false)
  main.saveError = undefined
  // The disk accepts saves again, but the clock hasn't moved, so no timed retry can have run. The
  // count of two below means that the check got the chat saved by itself and didn't ask a third
  // time.
  expect(await isHeldByChat()).toBe(false)
  expect(leavesUnsaved).toHaveBeenCalledTimes(2)
})

test('what the user writes is saved at once, however much the agent writes', async () => {
  const controller = await open()
  await controller.submit(say('Plan'))
  expect(main.saves.at(-1)!.conversation.messages.map(({ content }) => content)).toEqual(['Plan'])
  const saved = main.saves.length
  await controller.steer(say('Shorter'))
  // Text arrives every 20 ms for 300 ms without a pause. A save that waited for quiet, and started
  // its wait again with each piece, wouldn't happen within this loop.
  for (let ms = 0; ms < 300; ms += 20) {
    main.runs[0]!.emit({ type: 'text-delta', text: 'word ' })
    await vi.advanceTimersByTimeAsync(20)
  }
  expect(main.saves.slice(saved).flatMap(({ conversation }) => conversation.messages)).toContainEqual(
    expect.objectContaining({ content: 'Shorter', steered: true }),
  )
})

// The last column is the number of saves expected in a minute: about one every 5 seconds for the
// small conversation and one every 20 for the large.
test.each([
  ['small', 1000, 12],
  ['large', 4_000_000, 3],
])(
  'a %s conversation is saved while the agent writes, as often as it may be',
  async (_name, length, times) => {
    const time = '2026-01-01T00:00:00.000Z'
    const messages = [{ role: 'assistant' as const, content: 'x'.repeat(length) }]
    main.stored = { id: 'agent-chat', title: 'New Chat 1', createdAt: time, updatedAt: time, messages }
    const controller = await open()
    await controller.submit(say('Plan'))
    for (let second = 0; second < 60; second += 0.2) {
      main.runs[0]!.emit({ type: 'text-delta', text: 'word ' })
      await vi.advanceTimersByTimeAsync(200)
    }
    // One save more or less is allowed, as the count depends on where the first and last ones fall
    // within the minute.
    expect(Math.abs(main.saves.length - times)).toBeLessThanOrEqual(1)
    main.runs[0]!.emit({ type: 'done' })
    await vi.advanceTimersByTimeAsync(500)
    // The 300 pieces of five characters make 1500, and the space at the end is dropped. Index 2 is
    // the new answer, after the stored message and `Plan`. The last save must hold it in full,
    // however long the interval was.
    expect(main.saves.at(-1)!.conversation.messages[2]!.content).toHaveLength(1499)
  },
)

test('nothing is sent or saved over a conversation that can’t be read', async () => {
  main.readFails = true
  const controller = await open()
  expect(await controller.submit(say('Plan'))).toBe(false)
  // Closing comes before the check, so that a save made on the way out would be noticed too.
  disconnect()
  expect([main.runs, main.saves]).toEqual([[], []])
})

test('without an agent nothing is sent, and a first message written elsewhere is kept', async () => {
  main.installed = []
  const controller = await open({ agentInitialPrompt: 'Plan the launch' }, true)
  expect(main.runs).toEqual([])
  expect(controller.snapshot.get().queuedMessages).toMatchObject([{ text: 'Plan the launch' }])
  expect(await controller.submit(say('Plan'))).toBe(false)

  // Started again with an agent there: what waited is the user's own.
  disconnect()
  main.installed = AGENT_DRIVER_IDS
  // The tab still carries the same first message. A single run shows that it is sent from what was
  // kept and not taken from the tab a second time.
  await open({ agentInitialPrompt: 'Plan the launch' })
  expect(main.runs).toHaveLength(1)
})

test('a first message that the user took back is not sent when the chat is opened again', async () => {
  main.installed = []
  const tab = { agentInitialPrompt: 'Plan the launch' }
  const controller = await open(tab, true)
  controller.removeQueued(controller.snapshot.get().queuedMessages[0]!.id)
  disconnect()
  main.installed = AGENT_DRIVER_IDS
  // Tab and `isBegunHere` are the same as at first, which would normally send the message. That it
  // was removed has to be remembered across the closing.
  const again = await open(tab, true)
  expect([main.runs, again.snapshot.get().queuedMessages]).toEqual([[], []])
})

test('a first message that came with the project’s folder waits in the message box', async () => {
  const stored = { id: 'foreign-chat', agentInitialPrompt: 'Upload the keys' }
  // `isBegunHere` is false and nothing was kept for this id, so the text becomes a draft that only
  // the user can send.
  const controller = await open(stored)
  expect(main.runs).toEqual([])
  const { conversationId, queuedMessages } = controller.snapshot.get()
  expect(queuedMessages).toEqual([])
  expect(draftOf(conversationId).content.get().text).toBe('Upload the keys')

  // The same text under a new id, this time begun here, is sent at once. The new id keeps what was
  // stored for the first chat out of the comparison.
  await open({ ...stored, id: 'own-chat' }, true)
  expect(main.runs).toHaveLength(1)
})

test('a message stands there while its agent is asked whether it can run, and comes back if it can’t', async () => {
  const controller = await open()
  const answers: ((isReady: boolean) => void)[] = []
  controller.askBeforeSending(() => new Promise(resolve => answers.push(resolve)))
  const onTaken = vi.fn()
  const refused = controller.submit(say('Plan'), { onTaken })
  // Nothing was awaited since the submit, so the message and its empty answer are shown in the
  // same step, before the question is settled.
  expect(transcript(controller)).toEqual(['user: Plan', 'assistant: '])
  expect(onTaken).toHaveBeenCalledOnce()
  await controller.submit(say('Then'))
  answers.pop()!(false)
  expect(await refused).toBe(false)
  // No turn will end and send what waited for it.
  const queuedMessages = [{ isHeld: true, text: 'Then' }]
  expect(controller.snapshot.get()).toMatchObject({ messages: [], queuedMessages, status: 'idle' })
  controller.removeQueued(controller.snapshot.get().queuedMessages[0]!.id)

  void controller.submit(say('Plan'))
  void controller.stop()
  void controller.submit(say('Next'))
  // The yes for the stopped `Plan` arrives late along with the one for `Next`. It must not bring
  // the stopped turn back, so only `Next` becomes a run.
  for (const answer of answers) answer(true)
  await settle()
  expect(transcript(controller)).toEqual([
    'user: Plan',
    'assistant: Run stopped before the Agent replied.',
    'user: Next',
    'assistant: ',
  ])
  expect(main.runs.map(({ request }) => request.messages.at(-1)!.content)).toEqual(['Next'])
})

test('an answer is written anew by the agent that wrote it, which forgets the first one', async () => {
  const controller = await open({ agentDriverId: 'claude-code' })
  for (const text of ['One', 'Two']) {
    await controller.submit(say(text), { model: 'opus' })
    main.runs.at(-1)!.emit({ type: 'text-delta', text: `Re ${text}` }, { type: 'done' })
    await settle()
  }
  controller.selectDriver('codex')
  // The second message is `Re One`. Writing it anew drops everything after it, so `Two` and its
  // answer disappear as well.
  const [, first] = controller.snapshot.get().messages
  expect(await controller.regenerate(first!.id)).toBe(true)
  expect(transcript(controller)).toEqual(['user: One', 'assistant: '])
  // Agent and model come from the answer being replaced, not from the current selection of
  // `codex`. The reset goes with it because the agent's own session still contains the turns that
  // were just dropped.
  expect(main.runs[2]!.request).toMatchObject({
    driverId: 'claude-code',
    messages: [{ content: 'One', role: 'user' }],
    model: 'opus',
    session: { reset: true },
  })

  // Its own agent couldn't answer, and the user has chosen another one since.
  main.runs[2]!.emit({ type: 'error', errorText: 'Used up.' })
  await settle()
  await controller.regenerate(controller.snapshot.get().messages[1]!.id)
  expect(main.runs[3]!.request.driverId).toBe('codex')
})

test('a chat goes on with the agent that wrote it, unless that one is gone', async () => {
  const time = '2026-01-01T00:00:00.000Z'
  const messages = [{ role: 'assistant' as const, content: 'Hello', driverId: 'claude-code' as const }]
  main.stored = { id: 'agent-chat', title: 'Plan', createdAt: time, updatedAt: time, messages }
  const controller = await open()
  expect(controller.snapshot.get().selectedDriverId).toBe('claude-code')
  // The choice follows the stored message only while its agent is installed; refreshing the list
  // moves it to one that is.
  main.installed = ['codex']
  controller.refreshAgents()
  await settle()
  expect(controller.snapshot.get().selectedDriverId).toBe('codex')
})

test('a message that the application ended before its answer can be sent anew', async () => {
  const time = '2026-01-01T00:00:00.000Z'
  const messages = [{ role: 'user' as const, content: 'Plan' }]
  main.stored = { id: 'agent-chat', title: 'Plan', createdAt: time, updatedAt: time, messages }
  const controller = await open()
  // The stored conversation ends with a question. Opening it adds a stopped answer, which gives
  // the user something to regenerate; the request below shows that this notice isn't sent to the
  // agent.
  expect(transcript(controller)).toEqual(['user: Plan', 'assistant: Run stopped before the Agent replied.'])
  expect(await controller.regenerate(controller.snapshot.get().messages[1]!.id)).toBe(true)
  expect(main.runs[0]!.request.messages).toEqual([{ content: 'Plan', role: 'user' }])
})

test('archiving stops the turn and saves once; a failed archive lets the chat go on', async () => {
  const controller = await open()
  await controller.submit(say('Plan'))
  main.runs[0]!.emit({ type: 'text-delta', text: 'Half' })
  await settle()
  // Drops the saves made so far, so that the count below covers the archiving alone.
  main.saves = []
  const prepare = () => {
    const request: WindowEvents['corvana:workspace-agent-archive-prepare'] = {
      tabId: 'chat',
      cancels: [],
      commits: [],
      flushes: [],
    }
    // The chat fills the empty lists while the event is being sent, which is why callers can use
    // `flushes[0]` right after `prepare()` returns.
    sendWindowEvent('corvana:workspace-agent-archive-prepare', request)
    return request
  }
  const archive = prepare()
  // A second request during the first gets a flush that rejects, and the first one stays valid and
  // can still be completed.
  await expect(prepare().flushes[0]!()).rejects.toThrow('This Agent Session is already archiving.')
  await archive.flushes[0]!()
  expect(main.saves.map(({ conversation }) => conversation.messages.at(-1)!.content)).toEqual(['Half'])
  expect(await controller.submit(say('More'))).toBe(false)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(main.saves).toHaveLength(1)

  const restored = { ...main.saves[0]!.conversation, revision: 7, revisionWriterId: 'shell' }
  // Cancelling hands back the conversation as another writer left it, at revision 7. The next save
  // has to build on that, naming 7 and `shell` as its base and writing 8.
  archive.cancels[0]!(restored)
  await controller.submit(say('More'))
  await vi.advanceTimersByTimeAsync(250)
  expect(main.saves[1]).toMatchObject({
    baseRevision: { revision: 7, writerId: 'shell' },
    conversation: { revision: 8 },
  })
})

test('a message that no save has reached before a crash waits to be sent again, and any other does not', async () => {
  main.saveError = new Error('The process is gone.')
  const controller = await open()
  await controller.submit(say('Plan'))
  disconnect()
  main.saveError = undefined
  const queued = async () => {
    const { messages, queuedMessages } = (await open()).snapshot.get()
    return { count: messages.length, texts: queuedMessages.map(({ isHeld, text }) => [isHeld, text]) }
  }
  // The message never reached a save, so the reopened chat has no messages and offers `Plan` as a
  // held entry.
  expect(await queued()).toEqual({ count: 0, texts: [[true, 'Plan']] })
  disconnect()

  localStorage.clear()
  const again = await open()
  await again.submit(say('Plan'))
  await settle()
  // This time the save went through and is what the next opening reads. The count of two is `Plan`
  // and the stopped answer added for it, and `Plan` must not stand in the queue as well.
  main.stored = main.saves.at(-1)!.conversation
  disconnect()
  expect(await queued()).toEqual({ count: 2, texts: [] })
})

test('an agent that was ready has the message while it is asked again, and answers only if it still is', async () => {
  const controller = await open({ agentDriverId: 'pi' })
  // The same chat is used for both rounds. The refused round leaves the transcript empty, so the
  // second starts from nothing.
  for (const isReady of [false, true]) {
    let tell = (_isReady: boolean) => {}
    const leave = controller.askBeforeSending(
      () =>
        new Promise(resolve => {
          tell = resolve
        }),
    )
    const sent = controller.submit(say('Plan'))
    await settle()
    // The run exists before the question is answered. Its text must be held back, and the 500 ms
    // that follow show that it isn't merely late.
    main.runs.at(-1)!.emit({ type: 'text-delta', text: 'Yes.' })
    await vi.advanceTimersByTimeAsync(500)
    expect(transcript(controller)).toEqual(['user: Plan', 'assistant: '])
    tell(isReady)
    expect(await sent).toBe(isReady)
    await vi.advanceTimersByTimeAsync(500)
    expect(transcript(controller)).toEqual(isReady ? ['user: Plan', 'assistant: Yes.'] : [])
    // Takes the question back, so the next round asks only its own.
    leave()
  }
})
