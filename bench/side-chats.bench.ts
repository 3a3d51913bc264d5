/*
 * Measures the chat beside a Task when the project holds 500 stored conversations: returning to a
 * Task, opening the history, and typing while other chats are being answered. The setup writes the
 * conversations and a script for the agent to disk before the application starts. The tests share
 * one window and run in order: each takes over the Task and the chat that the one before left
 * open.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { writeProject } from '../e2e/support/project.ts'
import { within } from './figures.ts'
import { writtenText } from './written-text.ts'

const CONVERSATIONS = 500
const BYTES_EACH = 200_000
const DELTAS = 20_000
const home = mkdtempSync(path.join(tmpdir(), 'corvana-side-chats-bench-'))
const project = path.join(home, 'atlas')
const note = (id: string, title: string) => ({ id, kind: 'document' as const, title })
const tabs = [note('document-1-1', 'Plan'), note('document-1-2', 'Venues'), note('document-1-3', 'Budget')]
let application: Application
let page: Page
afterAll(() => application?.dispose())

beforeAll(async () => {
  // Cut into pieces of 4, a text of 80,000 makes the 20,000 deltas, so an answer goes on for long
  // enough to type beside it.
  const scenarios = [{ name: 'default', steps: [{ text: writtenText(DELTAS * 4), chunk: 4 }] }]
  writeFileSync(path.join(home, 'agent.json'), JSON.stringify({ scenarios }))
  mkdirSync(project)
  writeProject(project, { activeTabId: tabs[0]!.id, tabs })
  const folder = path.join(project, '.corvana/sessions/conversations')
  mkdirSync(folder, { recursive: true })
  const content = writtenText(BYTES_EACH)
  for (let index = 0; index < CONVERSATIONS; index += 1) {
    // One minute apart, so that no two have the same time; minutes past 59 run over into hours,
    // and number 499 falls at 08:19.
    const time = new Date(Date.UTC(2026, 0, 1, 0, index)).toISOString()
    const conversation = {
      createdAt: time,
      id: `talk-${index}`,
      messages: [{ content, role: 'assistant' }],
      revision: 1,
      revisionWriterId: 'bench',
      scopeId: JSON.stringify(['tab', 'atlas', tabs[index % 3]!.id]),
      title: `Talk ${index}`,
      updatedAt: time,
    }
    writeFileSync(path.join(folder, `${conversation.id}.json`), JSON.stringify(conversation))
  }
  const env = { CORVANA_SCRIPTED_AGENT: path.join(home, 'agent.json') }
  application = startApplication({ env, home, project })
  page = await application.window()
  await dock().getByRole('textbox').waitFor()
})

const dock = () => page.getByRole('complementary', { name: 'Chat' })

/** Clicks in the page, and answers how long it took until something was there, painted. */
const timeUntil = (click: string, shown: string) =>
  page.evaluate(
    async ([click, shown]) => {
      // Clock, click and waiting all sit in the page, so the way between test and browser is not
      // counted.
      const start = performance.now()
      document.querySelector<HTMLElement>(click)!.click()
      while (!document.querySelector(shown)) await new Promise(requestAnimationFrame)
      await new Promise(resolve => setTimeout(resolve))
      return performance.now() - start
    },
    [click, shown] as [string, string],
  )

it('returns to a Task that was visited among hundreds of conversations', async () => {
  const taskOf = (title: string) => `[role=treeitem][title="${title}"]`
  // Visits both Tasks beforehand and ends on Plan, so that the measured round, which begins with
  // Venues, changes Task with each click and never opens one for the first time.
  for (const title of ['Venues', 'Plan']) {
    await page.getByRole('treeitem', { name: title }).click()
    await page.waitForTimeout(1500)
  }
  // Sections that are inert do not count, so a heading kept in the background cannot end the wait
  // too soon.
  const heading = (title: string) => `main section:not([inert]) h1 [title="${title}"]`
  const times: number[] = []
  for (const title of ['Venues', 'Plan', 'Venues', 'Plan', 'Venues']) {
    times.push(await timeUntil(taskOf(title), heading(title)))
    await page.waitForTimeout(300)
  }
  within('Returning to a visited Task', times.sort((a, b) => a - b)[2]!, 100)
})

/** Others are kept ready beside it. */
const SHOWN_CHAT = '[data-slot=workspace-chat-dock] [aria-hidden=false]'

it('shows the history of hundreds of conversations', async () => {
  const history = await timeUntil(
    `${SHOWN_CHAT} [aria-label="Conversation history"]`,
    `${SHOWN_CHAT} section li`,
  )
  within('History of 500 conversations', history, 300)
  // Leaves the chat with its text box showing, which the next test types into.
  await dock().getByRole('button', { name: 'Back to current conversation' }).click()
})

/** How long the slowest letter took from the press of its key until it was painted. */
async function slowestLetter(): Promise<number> {
  await page.evaluate(() => {
    const delays: number[] = []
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
  })
  await dock().getByRole('textbox').focus()
  // 68 letters at 60 ms each, so about four seconds of typing.
  await page.keyboard.type('Typed meanwhile. '.repeat(4), { delay: 60 })
  return page.evaluate(() => Math.max(0, ...(window as unknown as { delays: number[] }).delays))
}

it('types on while two chats that nobody sees are written', async () => {
  await page.getByRole('treeitem', { name: 'Budget' }).click()
  // Its own chat, one message of 200 KB, is drawn first.
  await dock().getByRole('article').first().waitFor()
  await page.waitForTimeout(1500)
  // Taken before anything is sent, since the answers would still be running afterwards. It is only
  // logged; the limit applies to the second figure.
  const baseline = await slowestLetter()
  for (const title of ['Plan', 'Venues']) {
    await page.getByRole('treeitem', { name: title }).click()
    const box = dock().getByRole('textbox')
    await box.fill('Write')
    await box.press('Enter')
    // The box empties once the message has been taken; leaving the Task before that could leave it
    // unsent.
    await expect.poll(() => box.inputValue()).toBe('')
  }
  // Back to the chat of the first measurement, so the two figures differ by the answers being
  // written and not by what is on show.
  await page.getByRole('treeitem', { name: 'Budget' }).click()
  const beside = await slowestLetter()
  console.log(`A typed letter while nothing runs, at worst: ${baseline.toFixed(1)} ms`)
  within('The same beside two unseen answers', beside, 100)
})
