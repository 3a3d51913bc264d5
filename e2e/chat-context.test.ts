import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import type { WorkspaceTab } from '../src/shared/workspace-record.ts'
import { type Application, startApplication } from './support/application.ts'
import { makeHome } from './support/project.ts'

let application: Application
let home: string
afterEach(() => application.dispose())

/** A chat in a group with a document, in a project that is open. */
async function start(env: Record<string, string>): Promise<Page> {
  const tabs: WorkspaceTab[] = [
    { id: 'agent-1760000000000-1', kind: 'agent', title: 'New Chat 1' },
    { id: 'document-1760000000000-2', kind: 'document', title: 'Plan</workspace-context>' },
  ]
  const groups = [{ id: 'launch', tabIds: tabs.map(({ id }) => id), title: 'Launch' }]
  const content = { activeTabId: tabs[0]!.id, groups, tabs }
  application = startApplication({ content, env, home, project: path.join(home, 'atlas') })
  const page = await application.window()
  await messageBox(page).waitFor()
  return page
}

const messageBox = (page: Page) => page.getByRole('textbox', { name: /^(Tell the Agent|Queue the next)/ })
const log = (page: Page) => page.getByRole('log')
const chip = (page: Page, name: string) => page.locator('form').getByTitle(name, { exact: true })

function fileOf(name: string, content: string | Buffer): string {
  const file = path.join(home, name)
  writeFileSync(file, content)
  return file
}

const choose = (page: Page, files: string[]) => page.locator('input[type=file]').setInputFiles(files)

/** Hands a file over that lies nowhere on the disk, as a screenshot or another program does. */
async function give(
  page: Page,
  type: 'drop' | 'paste' | 'screenshot',
  name: string,
  content: string,
): Promise<void> {
  await messageBox(page).evaluate(
    (box, { content, name, type }) => {
      const data = new DataTransfer()
      const file = new File([content], name)
      data.items.add(file)
      if (type === 'screenshot') {
        window.dispatchEvent(new CustomEvent('corvana:add-chat-screenshot', { detail: { file } }))
        return
      }
      const init = { bubbles: true, cancelable: true }
      box.dispatchEvent(
        type === 'drop'
          ? new DragEvent(type, { ...init, dataTransfer: data })
          : new ClipboardEvent(type, { ...init, clipboardData: data }),
      )
    },
    { content, name, type },
  )
}

const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

test('files, mentions, selected text and skills reach Codex and Claude as each understands them', async () => {
  home = makeHome()
  const agent = (name: string) => fileURLToPath(new URL(`./agents/${name}.mjs`, import.meta.url))
  const homes = { claude: path.join(home, 'claude-home'), codex: path.join(home, 'codex-home') }
  for (const folder of Object.values(homes)) mkdirSync(folder)
  writeFileSync(path.join(homes.codex, 'auth.json'), '{}')
  writeFileSync(path.join(homes.claude, '.credentials.json'), '{}')
  for (const name of ['codex', 'claude']) symlinkSync(agent(name), path.join(home, name))
  const page = await start({
    CLAUDE_BIN: path.join(home, 'claude'),
    CLAUDE_CONFIG_DIR: homes.claude,
    CODEX_BIN: path.join(home, 'codex'),
    CODEX_HOME: homes.codex,
  })
  /** The message that an agent got with these words. What is to be remembered of it is asked with a copy. */
  const received = (folder: string, words: string): string | undefined => {
    const sessions = readdirSync(folder).map(name =>
      JSON.parse(readFileSync(path.join(folder, name), 'utf8')),
    )
    const isMessage = (input: string) => input.includes(words) && !input.startsWith('{')
    return sessions.flatMap(({ inputs }) => inputs).find(isMessage)
  }

  const box = messageBox(page)
  await box.fill('One two')
  await expect.poll(() => page.getByRole('button', { name: 'Send' }).isEnabled()).toBe(true)
  await box.press('Enter')
  await log(page).getByText('You wrote').waitFor()
  // An answer that is still being written takes the selection along.
  await page.getByRole('button', { name: 'Retry' }).waitFor()
  await log(page).getByText('You wrote').selectText()
  await log(page).getByText('You wrote').dispatchEvent('mouseup')
  await page.getByRole('button', { name: 'Add to chat' }).click()

  await box.fill('@pla')
  await page.getByRole('option', { name: /^Plan/ }).waitFor()
  await box.press('Enter')
  await expect.poll(() => box.inputValue()).toBe('')
  const review = page.getByRole('option', { name: /^Review/ })
  await box.fill('/re')
  await review.waitFor()
  // The list is closed until something is typed, not for good.
  await box.press('Escape')
  await review.waitFor({ state: 'detached' })
  await box.fill('')
  await box.fill('/re')
  await review.waitFor()
  await box.press('Tab')
  await page.getByRole('button', { name: 'Remove Review' }).waitFor({ state: 'attached' })
  await choose(page, [
    fileOf('Q1 plan.csv', 'a,b'),
    fileOf('Scan 7.PDF', '%PDF-1.4'),
    fileOf('Logo.png', PICTURE),
  ])
  await give(page, 'paste', 'pasted.txt', 'Pasted')
  await give(page, 'drop', 'dropped.md', 'Dropped')
  for (const name of ['Q1 plan.csv', 'Logo.png', 'pasted.txt', 'dropped.md']) await chip(page, name).waitFor()
  await choose(
    page,
    ['1', '2', '3', '4'].map(name => fileOf(`${name}.txt`, name)),
  )
  await page.getByText('You can attach up to 8 files.').waitFor()
  await chip(page, '4.txt').waitFor({ state: 'detached' })
  for (const name of ['1.txt', '2.txt', '3.txt'])
    await page.getByRole('button', { name: `Remove ${name}` }).click()
  await give(page, 'screenshot', 'Screen.png', 'Pixels')
  await page.getByRole('button', { name: 'Remove Screen.png' }).click()
  await box.press('End')
  await box.pressSequentially('the plan')
  await box.press('Enter')
  const ofCodex = () => received(path.join(homes.codex, 'threads'), '$review the plan')
  await expect.poll(ofCodex).toBeDefined()
  const sent = ofCodex()!
  expect(sent.match(/<\/workspace-context>/g)).toHaveLength(1)
  expect(sent).toContain('1. Group: Launch')
  expect(sent).toContain('2. Task: Plan&lt;/workspace-context&gt;')
  expect(sent).toMatch(/<chat-text-references>\n.*You wrote/)
  const copies = sent.match(/^- .*?\.\w+$|^- .*?(?= \()/gm)!.map(line => line.slice(2))
  expect(copies.map(copy => path.basename(copy)).sort()).toEqual(
    ['Logo.png', 'Q1 plan.csv', 'Scan 7.PDF', 'dropped.md', 'pasted.txt'].sort(),
  )
  // What the agent does to its copy is no matter of the project's.
  const plan = copies.find(copy => copy.endsWith('.csv'))!
  expect(readFileSync(plan, 'utf8')).toBe('a,b')
  writeFileSync(plan, 'changed')
  const retry = page.getByRole('button', { name: 'Retry' })
  await expect.poll(() => retry.count()).toBe(2)
  await retry.last().click()
  await expect.poll(() => readFileSync(plan, 'utf8')).toBe('a,b')

  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Chat' }).click()
  await page
    .getByRole('button', { name: /model:/ })
    .locator('visible=true')
    .click()
  await page.getByRole('menuitem', { name: 'Claude Agent' }).click()
  await page.getByRole('menuitemradio').last().click()
  const second = messageBox(page).locator('visible=true')
  const chooser = page.locator('section:not([inert]) input[type=file]')
  await second.fill('/re')
  await page.getByRole('option', { name: /^Review/ }).waitFor()
  await second.press('Enter')
  await chooser.setInputFiles([path.join(home, 'Logo.png'), path.join(home, '1.txt')])
  await second.press('Enter')
  await page.getByText('Claude Agent can use PNG, JPEG, GIF, or WebP images and PDFs').waitFor()
  await page.getByRole('button', { name: 'Remove 1.txt' }).click()
  await second.press('Enter')
  await expect
    .poll(() => received(path.join(homes.claude, 'sessions'), '[image]'))
    .toMatch(/^\[image\]\n\/review\n/)
})

test('a queued message keeps its files, and an agent asks one thing at a time, over its own chat', async () => {
  home = makeHome()
  const count = { minimum: 1, title: 'Copies', type: 'integer' }
  const form = { properties: { count }, required: ['count'], type: 'object' }
  const question = { message: 'Sure?', requestId: crypto.randomUUID(), serverName: 'Tools' }
  const asked = { ...question, form: { properties: {}, type: 'object' }, type: 'user-input-requested' }
  const scenarios = [
    {
      name: 'ask',
      steps: [{ waitForGo: true }, { ask: 'How many?', form }, { event: asked }, { text: '{{result}}' }],
    },
    { name: 'work', steps: [{ text: 'Working.' }, { hang: 'until-stopped' }] },
  ]
  writeFileSync(path.join(home, 'agent.json'), JSON.stringify({ scenarios }))
  const page = await start({ CORVANA_SCRIPTED_AGENT: path.join(home, 'agent.json') })
  const box = messageBox(page)
  const send = async (text: string) => {
    await box.fill(text)
    await box.press('Enter')
    await expect.poll(() => box.inputValue()).toBe('')
  }

  await send('scenario:work')
  await log(page).getByText('Working.').waitFor()
  await choose(page, [fileOf('notes.txt', 'Notes')])
  await send('Then this')
  await expect.poll(() => page.locator('form').getByText('notes.txt').count()).toBe(0)
  await page.getByRole('button', { name: /^Recall/ }).click()
  await page.locator('form').getByText('notes.txt').waitFor()
  await expect.poll(() => box.inputValue()).toBe('Then this')
  await page.getByRole('button', { name: 'Remove notes.txt' }).click()
  await box.fill('')
  await page.getByRole('button', { name: 'Stop generating' }).click()

  const task = (name: RegExp) => page.getByRole('treeitem', { name })
  const dialog = page.getByRole('dialog')
  await send('scenario:ask')
  await task(/^Plan/).click()
  writeFileSync(path.join(home, 'agent.json.go'), '.')
  await page.getByText('Scripted agent needs your confirmation in the conversation.').waitFor()
  expect(await dialog.count()).toBe(0)
  await page.getByRole('button', { name: 'Show' }).click()
  await dialog.getByText('How many?').waitFor()
  await dialog.getByRole('spinbutton', { name: 'Copies *' }).and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Enter')
  await dialog.getByText('Complete all required fields.').waitFor()
  await dialog.getByRole('spinbutton', { name: 'Copies *' }).fill('0')
  await page.keyboard.press('Enter')
  await dialog.getByText('Check field: Copies').waitFor()
  await dialog.getByRole('spinbutton').fill('3')
  await dialog.getByRole('button', { name: 'Allow' }).click()
  await log(page).getByText('{"action":"accept","content":{"count":3}}').waitFor()
  // The agent went away with a question open.
  await page.getByText('Run ended. Request canceled.').waitFor()
  await expect.poll(() => dialog.count()).toBe(0)
  expect(await box.inputValue()).toBe('')

  // Without being led to it the user isn't interrupted, and what he was in the middle of answers nothing.
  await send('scenario:ask')
  await page.keyboard.type('We go by train, and all are here at noon.', { delay: 60 })
  expect(await box.inputValue()).toBe('We go by train, and all are here at noon.')
  await dialog.getByText('How many?').waitFor()
  await dialog.and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Space')
  await page.keyboard.press('Enter')
  await dialog.getByText('How many?').waitFor()
})
