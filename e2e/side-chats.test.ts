/*
 * Holds conversations in the chat dock beside a page, with a scripted agent to answer, and follows
 * them over page changes, restarts, foreign writes and a closed panel. A message that begins with
 * `scenario:` and a name gets the steps of that scenario, others get `default`. A `waitForGo` step
 * halts until the test calls `shared.letGo()`, which leaves time to act while an answer is still
 * due. What the user sees is checked through the locators at the top, what is on disk through
 * `stored` and `read`.
 */
import { readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { AgentConversation } from '../src/shared/conversation.ts'
import type { WorkspaceTab } from '../src/shared/workspace-record.ts'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication({ scriptedAgent: true })

const note = (id: string, title: string): WorkspaceTab => ({ id, kind: 'document', title })
const tabs = [note('document-1-1', 'Plan'), note('document-1-2', 'Venues')]

/**
 * `{{message}}` is replaced by what was sent, so a quick answer tells which message it belongs to.
 * The titles become the names of the chats, by which the tests find them in the tabs and the
 * history.
 */
const scenarios = [
  { name: 'slow', title: 'Slow answer', steps: [{ waitForGo: true }, { text: 'Slowly done.' }] },
  { name: 'default', title: 'Quick answer', steps: [{ text: 'Quickly done: {{message}}' }] },
]

const dock = (page: Page) => page.getByRole('complementary', { name: 'Chat' })
const log = (page: Page) => dock(page).getByRole('log')
/**
 * The field has another name while an answer runs, when a message is queued instead of sent. Both
 * must match, or no second message could be written during `scenario:slow`.
 */
const box = (page: Page) => dock(page).getByRole('textbox', { name: /^(Ask about|Queue the next)/ })
const chat = (page: Page, name: string) => dock(page).getByRole('tab', { name })
const press = (page: Page, name: string) => dock(page).getByRole('button', { exact: true, name }).click()
const actions = (page: Page, title = '') =>
  dock(page).getByRole('button', { name: `Conversation actions ${title}` })
const task = (page: Page, name: string) => page.getByRole('treeitem', { name }).first()
const status = (page: Page, name: string) => task(page, name).locator('[data-agent-session-status]')

async function send(page: Page, text: string): Promise<void> {
  await box(page).fill(text)
  await box(page).press('Enter')
  await expect.poll(() => box(page).inputValue()).toBe('')
}

/**
 * One file per conversation, in the order of the directory. Whoever compares contents has to sort
 * them, or be sure that there is just one file.
 */
const stored = (folder: string) => {
  const conversations = path.join(folder, '.corvana/sessions/conversations')
  return readdirSync(conversations)
    .filter(name => name.endsWith('.json'))
    .map(name => path.join(conversations, name))
}
const read = (file: string) => JSON.parse(readFileSync(file, 'utf8')) as AgentConversation

test('chats beside a page finish while the user is elsewhere, and are there after a restart', async () => {
  const { folder, page } = await shared.open({ activeTabId: tabs[0]!.id, scenarios, tabs })
  await send(page, 'scenario:slow first')
  await send(page, 'then this')
  await press(page, 'New chat')
  await send(page, 'scenario:slow second')
  // Both chats are called Slow answer by now. Closing the first tab must end neither its held
  // answer nor the queued `then this`, as the files show below.
  await chat(page, 'Slow answer').first().focus()
  await page.keyboard.press('Home')
  await page.keyboard.press('Delete')
  await expect.poll(() => dock(page).getByRole('tab').count()).toBe(1)

  await task(page, 'Venues').click()
  await status(page, 'Plan').and(page.locator('[data-agent-session-status="running"]')).waitFor()
  await expect.poll(() => log(page).innerText()).not.toContain('slow')
  // Releases both chats at once. The first gives its slow answer and goes on to the queued
  // message, so it ends with `Quickly done: then this`; the second ends with `Slowly done.`
  // Sorted, the quick one comes first.
  shared.letGo()
  await status(page, 'Plan').and(page.locator('[data-agent-session-status="completed"]')).waitFor()
  // Between two answers of one chat the other may be done for a moment.
  await expect
    .poll(() =>
      stored(folder)
        .map(file => read(file).messages.at(-1)?.content)
        .sort(),
    )
    .toEqual([expect.stringContaining('Quickly done'), 'Slowly done.'])

  const again = (await shared.startAgain()).page
  await task(again, 'Plan').click()
  await log(again).getByText('Slowly done.').waitFor()
  // The tab of the first chat was closed, so it is opened from the history, where both have the
  // same name and the older one stands last. `Quickly done` occurs in that one alone, as the
  // answer to the queued message.
  await press(again, 'Conversation history')
  await dock(again)
    .getByRole('button', { name: /^Slow answer/ })
    .last()
    .click()
  await log(again).getByText('Quickly done').waitFor()
})

test('a conversation is deleted while it streams, archived, and found from another page', async () => {
  const { folder, page } = await shared.open({ activeTabId: tabs[0]!.id, scenarios, tabs })
  await send(page, 'Keep this')
  await log(page).getByText('Quickly done').waitFor()
  await press(page, 'New chat')
  await send(page, 'scenario:slow never mind')
  await chat(page, 'Slow answer').waitFor()
  await expect.poll(() => stored(folder).length).toBe(2)

  const act = async (title: string, action: string) => {
    await actions(page, title).first().focus()
    await page.keyboard.press('Enter')
    await page.getByRole('menuitem', { name: action }).click()
  }
  await press(page, 'Conversation history')
  await act('Slow answer', 'Delete')
  await expect.poll(() => stored(folder).length).toBe(1)
  shared.letGo()
  // There is nothing to poll for here, as the count is 1 already. The released agent gets half a
  // second in which a late save could bring the deleted file back, and then the folder is looked
  // at once more.
  await page.waitForTimeout(500)
  expect(stored(folder)).toHaveLength(1)
  // It was the one that is shown, and the next one begins.
  await box(page).and(page.locator(':focus')).waitFor()
  await press(page, 'Close Task')

  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Chat' }).click()
  await page.getByRole('textbox', { name: /^Tell the Agent/ }).fill('scenario:slow A Task of its own')
  await page.keyboard.press('Enter')
  await expect.poll(() => stored(folder).length).toBe(2)
  await task(page, 'Venues').click()
  await press(page, 'Conversation history')
  await expect.poll(() => actions(page).count()).toBe(2)
  const elsewhere = dock(page).getByRole('region', { name: 'Elsewhere in this workspace' })
  await elsewhere.getByRole('button', { name: 'Quick answer' }).first().click()
  await page.getByRole('heading', { name: 'Plan' }).first().waitFor()
  await log(page).getByText('Quickly done').waitFor()

  // Delete on a tab closes it and keeps the conversation, which is why the history can still offer
  // it for archiving.
  await chat(page, 'Quick answer').focus()
  await page.keyboard.press('Delete')
  await press(page, 'Conversation history')
  await act('Quick answer', 'Archive')
  await expect.poll(() => actions(page).count()).toBe(1)
  // Archiving marks the file with `archivedAt` and leaves it in the folder, so there are still
  // two. `sort` compares the booleans by their text, which puts `false` first.
  const archived = () => stored(folder).map(file => read(file).archivedAt !== undefined)
  await expect.poll(() => archived().sort()).toEqual([false, true])
})

test('what somebody else wrote meanwhile is kept beside the user’s own words', async () => {
  const { folder, page } = await shared.open({ activeTabId: tabs[0]!.id, scenarios, tabs })
  await send(page, 'One')
  await chat(page, 'Quick answer').waitFor()
  await expect.poll(() => read(stored(folder)[0]!).messages.at(-1)?.content).toContain('Quickly done')
  const [file] = stored(folder)
  // What is still to be saved of the answer comes soon after it.
  let conversation: AgentConversation
  // Goes on until the revision has stood still for 600 milliseconds: if it is 3 and then 4,
  // another round follows. A save by the application after the foreign write would upset the
  // conflict that is being set up here.
  do {
    conversation = read(file!)
    await page.waitForTimeout(600)
  } while (read(file!).revision !== conversation.revision)
  // A higher revision with a different writer looks as if another program had saved in between.
  // The application still knows the earlier revision when it comes to save `Two`, and has to keep
  // its own words in a copy.
  const changed = { ...conversation, revision: conversation.revision! + 5, revisionWriterId: 'other' }
  // Written aside and then renamed, so that a reader gets either the old file or the whole new
  // one. The name ends in `.new`, which `stored` passes over.
  writeFileSync(`${file}.new`, JSON.stringify(changed))
  renameSync(`${file}.new`, file!)
  await send(page, 'Two')
  await page.getByText("Conversation wasn't saved").waitFor()
  await press(page, 'Conversation history')
  const own = dock(page).getByRole('region', { name: 'This task' })
  await own.getByRole('button', { name: 'Quick answer (Recovered copy)' }).first().waitFor()
})

test('who closes a chat right behind a letter writes on in the one that is shown next', async () => {
  const { page } = await shared.open({ activeTabId: tabs[0]!.id, scenarios, tabs })
  await send(page, 'One')
  await press(page, 'New chat')
  await box(page).click()
  await page.keyboard.type('Tw')
  await dock(page).getByRole('button', { name: 'Close Task' }).last().click()
  // There must be no wait between the click and this, as the haste is what is tested. `Tw` belongs
  // to the closed chat, so the next field has to hold `Three` and nothing in front of it.
  await page.keyboard.type('Three')
  await expect.poll(() => box(page).inputValue()).toBe('Three')
})

test('who moves the edge of the panel while he writes in a note writes on there', async () => {
  const { page } = await shared.open({ activeTabId: tabs[0]!.id, scenarios, tabs })
  const text = page.locator('section:not([inert]) .bn-editor')
  await text.click()
  await page.keyboard.type('One')
  const { x } = (await dock(page).getByRole('separator').boundingBox())!
  await page.mouse.move(x + 4, 300)
  await page.mouse.down()
  await page.mouse.move(x - 60, 340, { steps: 3 })
  await page.mouse.up()
  await page.keyboard.type(' two\n')
  await expect.poll(() => text.innerText()).toContain('One two')
  expect(await box(page).inputValue()).toBe('')
})

test('the panel holds at its minimum, closes, and makes room in a narrow window', async () => {
  const files = { 'Notes.md': '# Notes' }
  const { application, page } = await shared.open({ activeTabId: tabs[0]!.id, files, scenarios, tabs })
  const width = async () => Math.round((await dock(page).boundingBox())?.width ?? 0)
  const isOpen = () => page.locator('[data-chat-expanded=true]').count()
  await expect.poll(width).toBe(350)
  const drag = async (by: number) => {
    const handle = (await dock(page).getByRole('separator').boundingBox())!
    await page.mouse.move(handle.x + 4, 300)
    await page.mouse.down()
    await page.mouse.move(handle.x + 4 + by / 2, 300)
    await page.mouse.move(handle.x + 4 + by, 300)
    await page.mouse.up()
  }
  // The separator is the panel's left edge, so a move to the right makes the panel narrower. It is
  // at its minimum of 350 already: 150 more change nothing, while 230 are far enough to close it.
  await drag(150)
  await expect.poll(width).toBe(350)
  await drag(230)
  await expect.poll(isOpen).toBe(0)
  await page.getByRole('button', { name: 'Open chat' }).click()
  await expect.poll(width).toBe(350)
  await expect.poll(() => box(page).evaluate(field => field === document.activeElement)).toBe(true)

  const resize = (size: number) =>
    application.main(({ BrowserWindow }, size) => {
      BrowserWindow.getAllWindows()[0]!.setSize(size, 800)
    }, size)
  const sidebar = () => page.locator('[data-slot="workspace-sidebar"][aria-hidden="false"]').count()
  await resize(900)
  // The first number is the chat, the second the sidebar. At 900 the chat gives way, at 640 the
  // sidebar does too, and at 1300 both return without a click.
  await expect.poll(async () => [await isOpen(), await sidebar()]).toEqual([0, 1])
  await resize(640)
  await expect.poll(async () => [await isOpen(), await sidebar()]).toEqual([0, 0])
  await resize(1300)
  await expect.poll(async () => [await isOpen(), await sidebar()]).toEqual([1, 1])

  // A file that is only looked at has one that waits to be asked for; a chat has none.
  await page.getByRole('button', { exact: true, name: 'Files' }).click()
  await page.getByRole('treeitem', { name: 'Notes' }).click()
  await expect.poll(isOpen).toBe(0)
  await page.getByRole('button', { name: 'Open chat' }).click()
  await expect.poll(isOpen).toBe(1)
})

test('other views write into the chat: a rewrite in the background, and a request of a canvas', async () => {
  const { page } = await shared.open({ activeTabId: tabs[0]!.id, scenarios, tabs })
  await press(page, 'Collapse chat')
  // Asks for a rewrite from within the page and resolves at the first phase other than
  // `streaming`. The listener is in place before the request goes out, so no early phase is
  // missed. However many pieces stream in, the `Set` leaves one `streaming` in the list.
  const heard = (text: string) =>
    page.evaluate(
      text =>
        new Promise(resolve => {
          const phases: unknown[] = []
          window.addEventListener('corvana:inline-rewrite-result', event => {
            const { phase, ...rest } = (event as CustomEvent).detail
            phases.push(phase)
            if (phase !== 'streaming') resolve({ ...rest, phases: [...new Set(phases)] })
          })
          const detail = { inlineRewriteId: 'one', openChat: false, text }
          window.dispatchEvent(new CustomEvent('corvana:submit-chat', { detail }))
        }),
      text,
    )
  expect(await heard('Shorter')).toMatchObject({
    phases: ['streaming', 'result'],
    replacement: expect.stringContaining('Shorter'),
  })
  // This agent finishes without a word. No text streams in, so `error` is the single phase that is
  // heard.
  shared.play([{ name: 'default', steps: [{ event: { type: 'done' } }] }])
  expect(await heard('Nothing')).toMatchObject({
    errorText: 'AI 没有返回可用于改写的文字。',
    phases: ['error'],
  })
  expect(await page.locator('[data-chat-expanded=true]').count()).toBe(0)

  shared.play(scenarios)
  await page.evaluate(() => {
    const detail = { source: 'canvas', text: 'scenario:slow Draw a bird' }
    window.dispatchEvent(new CustomEvent('corvana:submit-chat', { detail }))
  })
  await dock(page).getByRole('article', { name: 'scenario:slow Draw a bird, Running' }).waitFor()
  shared.letGo()
  await dock(page).getByRole('article', { name: 'scenario:slow Draw a bird, Completed' }).waitFor()
  await log(page).getByText('Slowly done.').waitFor()
})

test('the agent works on the page that it was asked beside, also when the user has turned to another', async () => {
  const title = (name: string) => [
    { callTool: 'multitable_update_title', arguments: { title: name } },
    { text: `${name}: {{result}}` },
  ]
  const { page } = await shared.open({
    activeTabId: 'multi-table-1-1',
    scenarios: [
      { name: 'first', steps: [{ waitForGo: true }, ...title('Guests')] },
      { name: 'default', steps: title('Invited guests') },
    ],
    tabs: [
      { id: 'multi-table-1-1', kind: 'multi-table', title: 'People' },
      { id: 'multi-table-1-2', kind: 'multi-table', title: 'Costs' },
    ],
  })
  // The first request is held and the second queues up behind it, so both tools run while Costs is
  // shown. People becomes Guests and then Invited guests; if the tools took the page in front
  // instead, the row Costs would be renamed.
  await send(page, 'scenario:first name it')
  await send(page, 'more exactly')
  await task(page, 'Costs').click()
  shared.letGo()
  await task(page, 'Invited guests').waitFor()
  expect(await task(page, 'Costs').count()).toBe(1)
})

test('each agent that waits for an answer has its notice, which leads to its question', async () => {
  const form = { properties: {}, type: 'object' }
  const ask = [{ waitForGo: true }, { ask: '{{message}}', form }, { text: '{{result}}' }]
  const { page } = await shared.open({
    activeTabId: tabs[0]!.id,
    scenarios: [{ name: 'default', steps: ask }],
    tabs: [...tabs, note('document-1-3', 'Guests')],
  })
  await send(page, 'Book the hall?')
  await task(page, 'Venues').click()
  await send(page, 'Call the baker?')
  await task(page, 'Guests').click()
  shared.letGo()
  const notices = page.getByText('needs your confirmation in the conversation.')
  await expect.poll(() => notices.count()).toBe(2)
  const answered = []
  // `left` is how many notices remain after each answer. Which one comes first isn't fixed, so the
  // user's messages are gathered and sorted at the end; finding both proves that each Show led to
  // a conversation of its own.
  for (const left of [1, 0]) {
    await page.getByRole('button', { name: 'Show' }).first().click()
    const dialog = page.getByRole('dialog')
    await dialog.getByRole('button', { name: 'Allow' }).click()
    await log(page).getByText('accept').waitFor()
    answered.push(await log(page).getByRole('article', { name: 'You' }).innerText())
    await expect.poll(() => notices.count()).toBe(left)
  }
  expect(answered.sort()).toEqual([
    expect.stringContaining('Book the hall?'),
    expect.stringContaining('Call the baker?'),
  ])
})

test('the keyboard goes where the user turns to', async () => {
  const others: WorkspaceTab[] = ['First', 'Second'].map((title, index) => ({
    id: `agent-1-${index}`,
    kind: 'agent',
    title,
  }))
  const { page } = await shared.open({ activeTabId: others[0]!.id, scenarios, tabs: [...others, ...tabs] })
  const shown = page.locator('#workspace-page-frame section:not([inert], [inert] *)').first()
  // A field yields its text, an element without `value` yields undefined. The `''` below therefore
  // says that an empty field has the keyboard, and no longer the note that was clicked before.
  const focused = () => page.evaluate(() => (document.activeElement as HTMLInputElement | null)?.value)
  const isWriting = () =>
    shown.evaluate(section => {
      const { activeElement } = document
      return section.contains(activeElement) && activeElement!.matches('textarea, [contenteditable=true]')
    })
  const order = await page
    .getByRole('treeitem')
    .evaluateAll(rows => rows.map(row => row.getAttribute('aria-label')))
  for (const [index, title] of order.entries()) {
    await page.keyboard.press(`Control+${index + 1}`)
    await shown.getByRole('button', { exact: true, name: title! }).first().waitFor()
    await expect.poll(isWriting, { message: title! }).toBe(true)
    await page.keyboard.type(`on ${title}`)
  }
  await page.keyboard.press('Control+Shift+BracketLeft')
  await page.keyboard.press('Control+Shift+BracketLeft')
  await expect.poll(isWriting).toBe(true)
  await page.keyboard.press('Control+w')
  await expect.poll(() => page.getByRole('treeitem').count()).toBe(3)
  await expect.poll(isWriting).toBe(true)

  await task(page, 'Plan').click()
  await page.keyboard.press('Control+t')
  await page.getByRole('region', { name: 'New task' }).waitFor()
  await expect.poll(focused).toBe('')
  await page.keyboard.type('Begin')
  await expect.poll(focused).toBe('Begin')

  await task(page, 'Plan').click()
  await box(page).click()
  // The keyboard is in the box that goes away with the panel, and has to return to the note.
  await press(page, 'Collapse chat')
  await expect.poll(isWriting).toBe(true)
})
