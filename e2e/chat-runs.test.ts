/*
 * Drives the whole application through its window and checks what becomes of messages, queues and
 * drafts when turns are stopped, steered, broken or cut off by a crash. A test names scenarios for
 * the scripted agent, acts through roles and labels, and compares the page with the conversation
 * files in the project. A message such as "scenario:work" picks the scenario of that name, other
 * messages get "default". startChat sets the module's `application` and `folder`, so helpers that
 * read the disk need a chat started first. The last test starts an application of its own, because
 * there the agent must be missing at first.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Locator, Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import type { AgentConversation } from '../src/shared/conversation.ts'
import { type Application, startApplication } from './support/application.ts'
import { notePassingTexts } from './support/passing-texts.ts'
import { makeHome } from './support/project.ts'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication({ scriptedAgent: true })
let application: Application
let folder: string

/**
 * Resolved from this module's address, so the path holds whatever the working directory is.
 */
const standIn = fileURLToPath(new URL('./agents/codex.mjs', import.meta.url))

/** A new chat in a new project, with an agent that plays the given scenarios. */
async function startChat(scenarios: object[]): Promise<Page> {
  // The statement below assigns to the module's variables. Without its parentheses the opening
  // brace would start a block, and without its leading semicolon it would be read as a call
  // continuing this line.
  const opened = await shared.open({ scenarios })
  ;({ application, folder } = opened)
  return openChat(opened.page)
}

/**
 * Separate from startChat, since the last test brings a page from an application it has started
 * itself.
 */
async function openChat(page: Page): Promise<Page> {
  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Chat' }).click()
  return page
}

const log = (page: Page) => page.getByRole('log')
/**
 * Polled, because focus may move a moment after the action that causes it.
 */
const focused = (field: Locator) =>
  expect.poll(() => field.evaluate(element => element === document.activeElement)).toBe(true)
const task = (page: Page, name: string) => page.getByRole('treeitem', { exact: true, name })

async function send(page: Page, text: string): Promise<void> {
  // The box is named differently while a turn runs, so the pattern takes either name and a message
  // can be sent or queued by the same helper.
  const box = page.getByRole('textbox', { name: /^(Tell the Agent|Queue the next message)/ })
  await box.fill(text)
  await box.press('Enter')
  // An empty box shows that the message was taken. Without this wait the next text could be filled
  // in too early and be cleared with the old one.
  await expect.poll(() => box.inputValue()).toBe('')
}

/**
 * A function and not a constant, because `folder` is known only once a test has opened its
 * project.
 */
const conversationFolder = () => path.join(folder, '.corvana/sessions/conversations')
/**
 * Reads the disk anew at each call, so it can be polled. It throws while the folder doesn't exist,
 * and its order is that of the file names: taking [0] is sound only in a project with one
 * conversation.
 */
const conversations = () =>
  readdirSync(conversationFolder())
    .filter(name => name.endsWith('.json'))
    .map(name => JSON.parse(readFileSync(path.join(conversationFolder(), name), 'utf8')) as AgentConversation)

test('a chat is named after its first request, then better, and never against the user', async () => {
  const page = await startChat([
    { name: 'default', title: 'Spring launch', titleAfterMs: 1000, steps: [{ text: 'Done.' }] },
  ])
  // Has to begin before the message is sent, since the first name stands only until the better
  // title replaces it.
  const passed = await notePassingTexts(page)
  await send(page, 'Please can you, outline the launch plan')
  await task(page, 'Spring launch').waitFor()
  // With the m flag ^ and $ match at line ends, so one recorded text must be exactly this: "Please
  // can you," is gone from the request.
  expect(await passed()).toMatch(/^outline the launch plan$/m)

  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Chat' }).click()
  await send(page, 'Find a venue')
  // Inert sections are passed over, which leaves the header of the chat in front.
  await page.locator('section:not([inert]) header button').first().dblclick()
  await focused(page.getByRole('textbox', { name: /^Rename/ }))
  await page.keyboard.type('Ven')
  // The better title arrives while the user types.
  await page.waitForTimeout(1500)
  // The 1500 ms wait outlasts the title's 1000 ms. Had the arriving title replaced the field's
  // text or taken its focus, "Ven" and "ues" would not add up to "Venues".
  await page.keyboard.type('ues')
  await page.keyboard.press('Enter')
  await task(page, 'Venues').waitFor()
  // Sorted, because the files come in the order of their names and not of the chats.
  await expect
    .poll(() =>
      conversations()
        .map(({ title }) => title)
        .sort(),
    )
    .toEqual(['Spring launch', 'Venues'])
})

test('a stopped turn says so, and what was queued is answered', async () => {
  const page = await startChat([
    {
      name: 'wait',
      steps: [{ event: { type: 'provider-retry', attempt: 1, maxRetries: 5 } }, { hang: 'until-stopped' }],
    },
    { name: 'default', steps: [{ text: 'You wrote: {{message}}' }] },
  ])
  const box = page.getByRole('textbox', { name: /^(Tell the Agent|Queue the next message)/ })
  // Filled without send(), as this message has to go off by the button that is clicked twice.
  await box.fill('scenario:wait')
  // The second click meets the button that stops the turn.
  await page.getByRole('button', { name: 'Send' }).dblclick()
  // The numbers come from the scripted event: attempt 1 of maxRetries 5.
  await log(page).getByText('Reconnecting... waiting for network (attempt 1/5)').waitFor()
  await send(page, 'And now?')
  await page.keyboard.type('Half a')
  await page.getByRole('button', { name: 'Stop generating' }).click()
  // Nobody clicks into the box again after the stop button, so these letters arrive only if the
  // box has the focus once more.
  await page.keyboard.type(' thought')
  await log(page).getByText('Run stopped before the Agent replied.').waitFor()
  // Stopping the turn releases the queue: "And now?" starts a turn of its own, answered by the
  // default scenario.
  await log(page).getByText('You wrote: And now?').waitFor()
  // The draft was typed in two halves around the stop, and neither the stop nor the queued message
  // going out may clear it.
  await expect.poll(() => box.inputValue()).toBe('Half a thought')
})

const queued = (page: Page) => page.getByRole('list', { name: 'Queued messages' }).getByRole('listitem')

test('what is written during a turn waits, is arranged, comes back, or goes into the turn', async () => {
  const page = await startChat([
    {
      name: 'work',
      steer: { accepted: true, afterMs: 200 },
      steps: [
        { text: 'Working.' },
        { waitForSteer: true },
        { text: 'Now: {{message}}' },
        { hang: 'until-stopped' },
      ],
    },
    { name: 'default', steps: [{ text: 'You wrote: {{message}}' }] },
  ])
  // An agent that tells by an event when it takes a steered message up.
  await page.getByRole('button', { name: /model:/ }).click()
  await page.getByRole('menuitem', { name: 'Claude Agent' }).click()
  await page.getByRole('menuitemradio', { name: 'Sonnet' }).click()
  await page.getByRole('button', { name: 'Claude Agent, model: Sonnet' }).waitFor()
  // Whoever has chosen goes on writing.
  await focused(page.getByRole('textbox', { name: /^Tell the Agent/ }))
  await page.keyboard.type('scenario:work')
  await page.keyboard.press('Enter')
  await log(page).getByText('Working.').waitFor()
  // Each send is awaited before the next, which fixes the order of the queue as One, Two, Three.
  for (const text of ['One', 'Two', 'Three']) await send(page, text)
  await expect.poll(() => queued(page).count()).toBe(3)
  // Both places are measured before the mouse goes down, because the entries may shift during the
  // drag.
  const [handle, top] = await Promise.all([
    page.getByRole('button', { name: 'Reorder queued message: Three' }).boundingBox(),
    queued(page).first().boundingBox(),
  ])
  await page.mouse.move(handle!.x + 5, handle!.y + 5)
  await page.mouse.down()
  // Ten steps make a series of moves instead of one jump, so the list can follow the pointer. Only
  // the height changes, from the handle of "Three" to the top entry.
  await page.mouse.move(handle!.x + 5, top!.y + 5, { steps: 10 })
  await page.mouse.up()
  // An entry's text may hold more than the message, so each is only searched for its word, while
  // the array still checks order and number.
  await expect
    .poll(() => queued(page).allInnerTexts())
    .toEqual(['Three', 'One', 'Two'].map(text => expect.stringContaining(text)))
  // For 50 ms a click counts as the end of the drag. No hand is that quick.
  await page.waitForTimeout(100)

  await queued(page)
    .filter({ hasText: 'One' })
    .getByRole('button', { name: /^Recall/ })
    .click()
  const box = page.getByRole('textbox', { name: /^Queue the next message/ })
  await expect.poll(() => box.inputValue()).toBe('One')
  // The scenario waits at waitForSteer, and the steered text then takes the place of {{message}}:
  // "Three" gives "Now: Three".
  await queued(page).filter({ hasText: 'Three' }).getByRole('button', { name: 'Steer now' }).click()
  await log(page).getByText('Now: Three').waitFor()
  // The steered message stands in the log once, and the recalled "One" and the waiting "Two"
  // don't.
  await expect
    .poll(() => log(page).getByRole('article', { name: 'You' }).allInnerTexts())
    .toEqual(['scenario:work', 'Three'])
  // Three were queued, "One" was recalled and "Three" steered, so "Two" is left.
  await expect.poll(() => queued(page).count()).toBe(1)

  // The recalled "One" has to leave the box, as ArrowUp is to be tried on an empty one.
  await box.fill('')
  await page.getByRole('button', { name: 'Stop generating' }).click()
  await log(page).getByText('You wrote: Two').waitFor()
  // In the empty box the arrow brings back the message sent last, which is "Two" from the queue.
  await page.getByRole('textbox', { name: /^Tell the Agent/ }).press('ArrowUp')
  await expect.poll(() => page.getByRole('textbox').inputValue()).toBe('Two')
})

test('an agent that breaks costs one answer, and a crash of the application leaves nothing at work', async () => {
  const page = await startChat([
    { name: 'break', steps: [{ text: 'Half' }, { throw: 'Gone.' }] },
    {
      name: 'work',
      steps: [
        { text: 'Looking.' },
        { event: { type: 'tool-started', toolCallId: '1', toolName: 'bash', input: { command: 'sleep 9' } } },
        { hang: 'until-stopped' },
      ],
    },
    { name: 'default', steps: [{ text: 'You wrote: {{message}}' }] },
  ])
  await send(page, 'scenario:break')
  await log(page).getByText("Couldn't complete this request. Please try again.").waitFor()
  await send(page, 'Again')
  await log(page).getByText('You wrote: Again').waitFor()
  // The first Retry belongs to the broken answer. "Again" and its reply come after it, hence the 2
  // messages in the warning, and Cancel keeps them.
  await log(page).getByRole('button', { name: 'Retry' }).first().click()
  await page.getByText('The 2 messages after it will be removed.').waitFor()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await send(page, 'scenario:work')
  // The tool call has to be on disk before the kill, or there might be no unfinished work to find
  // after the restart.
  await expect.poll(() => conversations()[0]?.messages.at(-1)?.toolCalls).toHaveLength(1)
  await application.kill()

  // The old `page` ended with its process, so everything from here on goes through the new one.
  const { page: again } = await shared.startAgain()
  await log(again).getByText('Looking.').waitFor()
  await log(again).getByText('This answer was cut off').waitFor()
  // A count of 0 would also hold for a page still loading. It means something here because the
  // restored answer was awaited first.
  await expect.poll(() => again.getByRole('button', { name: 'Stop generating' }).count()).toBe(0)
  await expect.poll(() => again.getByText(/running/i).count()).toBe(0)
  await send(again, 'Still there?')
  await log(again).getByText('You wrote: Still there?').waitFor()
})

test('a crash right after a message was sent costs neither it nor what was queued and typed since', async () => {
  // 10,000 rounds of 20 ms take at least 200 seconds, so the turn is still running when the
  // application is killed.
  const page = await startChat([
    { name: 'default', steps: [{ repeat: 10_000, steps: [{ text: 'word ' }, { wait: 20 }] }] },
  ])
  await send(page, 'Keep this')
  // Until the first save the folder may not exist. The check answers undefined then, and the poll
  // goes on.
  const stored = () =>
    existsSync(conversationFolder()) ? conversations()[0]?.messages[0]?.content : undefined
  // Far sooner than the first pause of an agent that makes none for minutes.
  await expect.poll(stored, { interval: 20, timeout: 3000 }).toBe('Keep this')
  // The inner function runs in the page and can't see variables of the test, so the words are
  // handed over as an argument.
  const kept = (words: string) =>
    page.evaluate(words => Object.values(localStorage).some(text => text.includes(words)), words)
  await page.getByRole('textbox').pressSequentially('Then that')
  // The draft must be kept before Enter turns it into a queued message, so both ways of surviving
  // are tried.
  await expect.poll(() => kept('Then that')).toBe(true)
  await page.getByRole('textbox').press('Enter')
  await queued(page).filter({ hasText: 'Then that' }).waitFor()
  await page.getByRole('textbox').pressSequentially('And this')
  await expect.poll(() => kept('And this')).toBe(true)
  // Nobody sees the disk take it; but no more than a second may be lost.
  await new Promise(resolve => setTimeout(resolve, 1000))
  await application.kill()
  const { page: again } = await shared.startAgain()
  // One check for each state a message can be in: sent, queued and still in the box.
  await log(again).getByText('Keep this').waitFor()
  await queued(again).filter({ hasText: 'Then that' }).waitFor()
  await expect.poll(() => again.getByRole('textbox').inputValue()).toBe('And this')
})

test('what an agent has written is there after quitting in the middle of it', async () => {
  const page = await startChat([
    { name: 'default', steps: [{ repeat: 10_000, steps: [{ text: 'word ' }, { wait: 20 }] }] },
  ])
  await send(page, 'Go on')
  const thought = 'Typed while the answer streams in, and not a letter is lost.'
  const box = page.getByRole('textbox', { name: /^Queue the next message/ })
  await box.fill('Then that')
  await box.press('Enter')
  // The keys come at 20 ms, the pace of the agent's words, so typing and streaming constantly
  // interleave.
  await box.pressSequentially(thought, { delay: 20 })
  expect(await box.inputValue()).toBe(thought)
  // 300 words at 20 ms each need at least 6 seconds, which is why the timeout is set to 15.
  await expect.poll(() => log(page).innerText(), { timeout: 15_000 }).toMatch(/(word ){300}/)
  // It never was quiet for a moment, and yet some of it is stored already.
  await expect.poll(() => conversations()[0]?.messages).toHaveLength(2)
  // Counted before quitting. More words may come in until the application ends, so the stored
  // number may be larger but not smaller.
  const written = (await log(page).innerText()).match(/word/g)!.length
  await application.quit()
  expect(conversations()[0]!.messages[1]!.content.match(/word/g)!.length).toBeGreaterThanOrEqual(written)
  const { page: again } = await shared.startAgain()
  await expect.poll(() => again.getByRole('textbox').inputValue()).toBe(thought)
  await queued(again).filter({ hasText: 'Then that' }).waitFor()
})

test('a conversation that was changed elsewhere is not overwritten', async () => {
  const page = await startChat([{ name: 'default', steps: [{ text: 'You wrote: {{message}}' }] }])
  await send(page, 'One')
  await log(page).getByText('You wrote: One').waitFor()
  await expect.poll(() => conversations()[0]?.messages.length).toBe(2)
  // Until the page has nothing more to save.
  const revision = () => conversations()[0]?.revision
  // The page counts as quiet when the stored revision stays the same for a second. A save still to
  // come would overwrite the foreign file or blur whose change was met.
  const isQuiet = async () => {
    const before = revision()
    await page.waitForTimeout(1000)
    return revision() === before
  }
  await expect.poll(isQuiet).toBe(true)
  const [stored] = conversations()
  // The same conversation, one revision ahead and signed by another writer: if 4 is stored, this
  // is 5.
  const foreign = { ...stored!, revision: stored!.revision! + 1, revisionWriterId: 'another' }
  // A new array, because the spread above is shallow and pushing would change `stored` as well.
  foreign.messages = [...foreign.messages, { role: 'user', content: 'From elsewhere' }]
  writeFileSync(path.join(conversationFolder(), `${foreign.id}.json`), JSON.stringify(foreign))

  await send(page, 'Two')
  await page.getByText("Conversation wasn't saved").waitFor()
  // The page's own version is kept as a second conversation, told apart by the end of its title.
  const copy = () => conversations().find(({ title }) => title.endsWith('(Recovered copy)'))
  await expect.poll(() => copy()?.messages.map(({ content }) => content)).toContain('You wrote: Two')
  // The whole object is compared, so not even the revision of the foreign file may have moved.
  expect(conversations().find(({ id }) => id === foreign.id)).toEqual(foreign)
})

test('nothing is sent into nothing: the agent has to be installed and signed in first', async () => {
  const home = makeHome()
  // Nothing exists at CODEX_BIN yet. The link made further down is what installs the agent.
  const env = { CODEX_BIN: path.join(home, 'codex'), CODEX_HOME: path.join(home, 'codex-home') }
  mkdirSync(env.CODEX_HOME)
  application = startApplication({ env, home, project: path.join(home, 'atlas') })
  // Registered right after the start, so the application is disposed of even when a later step
  // fails.
  onTestFinished(() => application.dispose())
  const page = await openChat(await application.window())
  const setup = await application.window('native-agent-readiness-dialog')
  await setup.getByText('Codex · CLI not installed').waitFor()
  // It has opened by itself, and holds nobody up who goes on to another Task.
  await setup.keyboard.press('Control+t')
  await page.getByRole('heading', { name: 'Corvana' }).waitFor()
  await page.keyboard.press('Control+1')
  const box = page.getByRole('textbox')
  await expect
    .poll(() => box.getAttribute('placeholder'))
    .toBe('Install Codex or Claude Code to chat with the Agent')
  await box.fill('scenario:stream')
  await box.press('Enter')
  // Enter has sent nothing and the button is disabled, while the text stays in the box for later.
  expect(await page.getByRole('button', { name: 'Send' }).isDisabled()).toBe(true)

  symlinkSync(standIn, env.CODEX_BIN)
  await setup.getByRole('button', { name: 'Check again' }).click()
  await setup.getByRole('button', { name: 'Sign in' }).click()
  await page.getByText('Codex · Waiting for login…').waitFor()
  // Installed but not signed in is not enough either: the log must stay without a single article.
  await box.press('Enter')
  expect(await log(page).getByRole('article').count()).toBe(0)
  writeFileSync(path.join(env.CODEX_HOME, 'login-answer'), 'accept')

  await expect.poll(() => page.getByRole('button', { name: 'Send' }).isEnabled()).toBe(true)
  // Nothing is typed again. "scenario:stream" has waited in the box since before the agent was
  // installed.
  await box.press('Enter')
  await log(page).getByText('Three.').waitFor()

  // Signed out elsewhere: the message comes back instead of failing.
  rmSync(path.join(env.CODEX_HOME, 'auth.json'))
  await box.fill('Again')
  await box.press('Enter')
  await page.getByText('Codex · Sign in to continue').waitFor()
  await expect.poll(() => box.inputValue()).toBe('Again')
  // Only "scenario:stream" counts. The returned "Again" must not also stand in the log.
  await expect.poll(() => log(page).getByRole('article', { name: 'You' }).count()).toBe(1)
})
