/*
 * Times the chat of the running application: how soon a conversation of 1,000 messages shows its
 * newest and takes another, and how the page keeps up with an answer in 20,000 pieces while
 * someone types. The setup creates two chats through the interface, quits the application and
 * rewrites the file of one to make it long. Each test then starts the application again on the
 * same home and project and finds those chats there. The times are taken inside the page, so the
 * way between test and browser is left out.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import type { AgentConversation, ConversationMessage } from '../src/shared/conversation.ts'
import { within } from './figures.ts'
import { writtenText } from './written-text.ts'

const DELTAS = 20_000
const MESSAGES = 1000
const home = mkdtempSync(path.join(tmpdir(), 'corvana-chat-bench-'))
const project = path.join(home, 'atlas')
let application: Application
afterEach(() => application.quit())
// If the setup fails before the first start, there is no application to dispose of.
afterAll(() => application?.dispose())

function start(): Promise<Page> {
  const env = { CORVANA_SCRIPTED_AGENT: path.join(home, 'agent.json') }
  application = startApplication({ env, home, project })
  return application.window()
}

/**
 * More than one chat can be in the page at once; a section marked `inert` takes no input and is
 * passed over.
 */
const messageBox = (page: Page) => page.locator('main section:not([inert])').getByRole('textbox')

async function send(page: Page, text: string): Promise<void> {
  await messageBox(page).fill(text)
  await page.locator('main section:not([inert])').getByRole('button', { name: 'Send' }).click()
}

/** A new chat, named after its first message. */
async function startChat(page: Page, message: string): Promise<void> {
  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Chat' }).click()
  await send(page, message)
  await page.getByRole('treeitem', { name: message }).waitFor()
}

beforeAll(async () => {
  mkdirSync(project)
  // 80,000 characters in chunks of 4 make the 20,000 deltas. The closing words are a step of their
  // own without a chunk size, because the second test looks for them whole in a single message.
  const text = writtenText(DELTAS * 4)
  const scenarios = [
    { name: 'flood', steps: [{ text, chunk: 4 }, { text: '\n\nThe very end.' }] },
    { name: 'default', steps: [{ text: 'Yes.' }] },
  ]
  writeFileSync(path.join(home, 'agent.json'), JSON.stringify({ scenarios }))
  const page = await start()
  await startChat(page, 'Long talk')
  await startChat(page, 'Short talk')
  await page.getByRole('log').last().getByText('Yes.').waitFor()
  await page.waitForTimeout(500)
  // The files may be changed only after the application has quit, since a running one could save
  // its own state over them.
  await application.quit()

  const folder = path.join(project, '.corvana/sessions/conversations')
  for (const name of readdirSync(folder)) {
    const file = path.join(folder, name)
    const conversation = JSON.parse(readFileSync(file, 'utf8')) as AgentConversation
    if (conversation.title !== 'Long talk') continue
    // The spread keeps the id, the title and all else the application wrote; just the messages are
    // swapped.
    writeFileSync(file, JSON.stringify({ ...conversation, messages: longTalk() }))
  }
})

/**
 * Questions have even positions and answers odd ones, so the last, 999, is an answer and carries
 * the marker. Answers run from 400 to 2,000 characters before it: position 17 leaves 8 when
 * divided by 9 and gets 400 + 8 × 200.
 */
function longTalk(): ConversationMessage[] {
  return Array.from({ length: MESSAGES }, (_, index) => {
    if (index % 2 === 0) return { role: 'user', content: `Question ${index}: what comes next?` }
    const content = writtenText(400 + (index % 9) * 200)
    return { role: 'assistant', content: index === MESSAGES - 1 ? `${content}\n\nThe newest.` : content }
  })
}

/** Does something in the page and answers how long it took until the transcript ended with the text, painted. */
function timeUntilShown(page: Page, text: string, begin: 'click-task' | 'press-send'): Promise<number> {
  return page.evaluate(
    async ([text, begin]) => {
      const button =
        begin === 'click-task'
          ? document.querySelector<HTMLElement>('[role=treeitem][title="Long talk"]')
          : document.querySelector<HTMLElement>('main section:not([inert]) [aria-label="Send"]')
      // The clock starts right before the click. For `press-send` the message must already be in
      // the box.
      const start = performance.now()
      button!.click()
      const isShown = () => {
        const rows = document.querySelectorAll('main section:not([inert]) [role=log] article')
        // Two rows are looked at, because a message just sent may already have the row of its
        // answer below it.
        return [...rows].slice(-2).some(row => row.textContent?.includes(text))
      }
      while (!isShown()) await new Promise(requestAnimationFrame)
      // The next task comes after the painting of this frame.
      await new Promise(resolve => setTimeout(resolve))
      return performance.now() - start
    },
    [text, begin] as const,
  )
}

it(`opens a conversation of ${MESSAGES} messages and takes one more`, async () => {
  const page = await start()
  // Only the short chat still has this answer, as the messages of the long one were replaced.
  // Seeing it means the application has started with the long chat not yet on show.
  await page.getByRole('log').getByText('Yes.').waitFor()
  await page.waitForTimeout(1000)
  within('the newest message after opening', await timeUntilShown(page, 'The newest.', 'click-task'), 500)
  const times: number[] = []
  for (const text of ['One more', 'And one', 'The last one']) {
    await messageBox(page).fill(text)
    times.push(await timeUntilShown(page, text, 'press-send'))
    await page.getByRole('button', { name: 'Send' }).waitFor()
    await page.waitForTimeout(300)
  }
  // The middle one of three, so a single slow or quick message does not decide.
  within('one more message', times.sort((a, b) => a - b)[1]!, 50)
})

it(`draws ${DELTAS} deltas while the user types`, async () => {
  const page = await start()
  // The last event is known by its text, so what the port brings is read along.
  await page.addInitScript(() => {
    // The original is kept before it is replaced; the replacement calls it and would otherwise
    // call itself without end.
    const { addEventListener } = MessagePort.prototype
    MessagePort.prototype.addEventListener = function (this: MessagePort, type: string, ...rest: unknown[]) {
      const note = ({ data }: MessageEvent) => {
        // Several listeners may see the same message, and the first to see it sets the time.
        const isLast = !('lastEventAt' in window) && String(data).includes('The very end.')
        if (isLast) Object.assign(window, { lastEventAt: performance.now() })
      }
      // Listeners run in the order they were added. Adding the note first takes the time before
      // the page begins its own work on the message.
      if (type === 'message') addEventListener.call(this, type, note as EventListener)
      return Reflect.apply(addEventListener, this, [type, ...rest])
    }
  })
  // An init script takes effect from the next load on, and `start` has already loaded this page.
  await page.reload()
  await page.getByRole('treeitem', { name: 'Short talk' }).click()
  await page.waitForTimeout(1000)
  await page.evaluate(() => {
    const delays: number[] = []
    // Looks once a frame and stops at the end of the answer. `shownAt` is both the time and the
    // sign for the typing loop outside to stop.
    const look = () => {
      const last = [...document.querySelectorAll('main section:not([inert]) [role=log] article')].at(-1)
      if (last?.textContent?.slice(-40).includes('The very end.')) {
        Object.assign(window, { shownAt: performance.now() })
      } else requestAnimationFrame(look)
    }
    // From the press of a key until its letter is painted.
    new PerformanceObserver(list =>
      // The click that led there has events of its own.
      delays.push(
        ...list.getEntries().flatMap(({ duration, name }) => (name.startsWith('key') ? duration : [])),
      ),
    ).observe({
      durationThreshold: 16,
      type: 'event',
    } as PerformanceObserverInit)
    Object.assign(window, { delays })
    look()
  })
  await send(page, 'scenario:flood')
  await messageBox(page).focus()
  const isShown = () => page.evaluate(() => 'shownAt' in window)
  // The question is asked between phrases, each of 17 letters 60 ms apart, so about a second of
  // typing lies between two looks and the page is rarely disturbed by them.
  while (!(await isShown())) await page.keyboard.type('Typed meanwhile. ', { delay: 60 })
  const { delays, late } = await page.evaluate(() => {
    const times = window as unknown as { delays: number[]; lastEventAt: number; shownAt: number }
    return { delays: times.delays, late: times.shownAt - times.lastEventAt }
  })
  within('all of it after the last event', late, 1000)
  // Events quicker than 16 ms are not reported, so the list may be empty. The 0 then stands in,
  // where `Math.max` of nothing would give minus infinity.
  within('the longest wait for a typed letter', Math.max(0, ...delays), 100)
  // A letter lost or out of place while the page was busy breaks the pattern.
  expect(await messageBox(page).inputValue()).toMatch(/^(Typed meanwhile. )+$/)
})
