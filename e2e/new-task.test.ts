import { readFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { WorkspaceRecord } from '../src/shared/workspace-record.ts'
import type { Application } from './support/application.ts'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication({ scriptedAgent: true })
let application: Application
let folder: string

const record = (): WorkspaceRecord =>
  JSON.parse(readFileSync(path.join(folder, '.corvana/workspace.json'), 'utf8'))
const newest = () => record().tabs!.at(-1)!

async function start(scenarios: object[]): Promise<Page> {
  const files = { 'notes/Quarterly plan.md': '# Quarterly plan\n' }
  const opened = await shared.open({ files, scenarios })
  ;({ application, folder } = opened)
  return opened.page
}

const openStartPage = (page: Page) => page.getByRole('button', { exact: true, name: 'New task' }).click()

test('the search field opens sites, searches, Tasks and files by keyboard alone', async () => {
  const page = await start([])
  const field = page.getByRole('combobox', { name: 'Search or enter address' })
  const options = page.getByRole('option')
  const names = () => options.evaluateAll(rows => rows.map(row => row.getAttribute('aria-label')))
  const marked = () => page.getByRole('option', { selected: true }).getAttribute('aria-label')

  await field.waitFor()
  await page.keyboard.press('Control+l')
  await expect.poll(() => field.evaluate(input => input === document.activeElement)).toBe(true)
  await page.keyboard.type('localhost:3000')
  await expect.poll(names).toEqual(['Open http://localhost:3000/', 'localhost:3000 - Google Search'])
  await page.keyboard.press('ArrowUp')
  await expect.poll(marked).toBe('localhost:3000 - Google Search')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect.poll(newest).toMatchObject({ title: 'localhost:3000', url: 'http://localhost:3000/' })

  await openStartPage(page)
  await field.fill('1.2.3')
  await expect.poll(names).toEqual(['1.2.3 - Google Search'])
  // An input method ends a word with Enter, too.
  await field.dispatchEvent('keydown', { key: 'Enter', keyCode: 229 })
  expect(await field.inputValue()).toBe('1.2.3')

  await field.fill('plan quarterly')
  await page.getByRole('option', { name: 'Open file Quarterly plan' }).waitFor()
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  await expect.poll(newest).toMatchObject({ filePath: path.join(folder, 'notes/Quarterly plan.md') })
  await openStartPage(page)
  await field.fill('quarterly')
  await page.getByRole('option', { name: /^Open task Quarterly plan/ }).waitFor()
})

test('a request becomes a chat, is sent once, also after a restart', async () => {
  const page = await start([{ name: 'default', steps: [{ text: 'You wrote: {{message}}' }] }])
  const firstLine = 'Find a hall for the spring launch in Porto or in Braga'
  const box = page.getByRole('textbox', { name: /^Tell the Agent/ })
  await box.fill(`${firstLine}\nfor 80 people`)
  await box.press('Enter')
  // Who doesn't wait for the chat has his next message in it, too.
  await page.keyboard.type('For March')
  await page.keyboard.press('Enter')
  await page.getByRole('log').getByText('You wrote: Find a hall').waitFor()
  await page.getByRole('log').getByText('You wrote: For March').waitFor()
  await expect.poll(newest).toMatchObject({ kind: 'agent' })
  // The keyboard goes along, for what comes to mind next.
  const next = (window: Page) => window.locator('main section:not([inert])').getByRole('textbox')
  await next(page).and(page.locator(':focus')).waitFor()
  await page.keyboard.type('And a band')
  await expect.poll(() => next(page).inputValue()).toBe('And a band')

  const { page: again } = await shared.startAgain()
  await again.getByRole('log').getByText('You wrote: Find a hall').waitFor()
  await expect.poll(() => again.getByRole('log').getByText('for 80 people').count()).toBe(2)
  await expect.poll(() => next(again).inputValue()).toBe('And a band')
  // He goes on where he was.
  await next(again).and(again.locator(':focus')).waitFor()
  await again.keyboard.type(' from here')
  await expect.poll(() => next(again).inputValue()).toBe('And a band from here')
})

test('every quick action creates its Task or opens its dialog', async () => {
  const page = await start([])
  const request = page.getByRole('textbox', { name: /^Tell the Agent/ })
  await request.fill('Half a thought')
  for (const [name, kind] of [
    ['New Page', 'document'],
    ['New Canvas', 'canvas'],
    ['New Database', 'multi-table'],
    ['Terminal', 'terminal'],
  ] as const) {
    await page.getByRole('region', { name: 'Tools' }).getByRole('button', { name }).click()
    await expect.poll(() => newest().kind).toBe(kind)
    await openStartPage(page)
  }
  // People look things up while they write.
  await expect.poll(() => request.inputValue()).toBe('Half a thought')
  await page.getByRole('button', { name: 'New Group' }).dblclick()
  await expect.poll(() => record().groups?.length).toBe(1)
  await page.getByRole('textbox', { name: 'Rename New Group' }).and(page.locator(':focus')).waitFor()
  await page.getByRole('button', { name: 'Import file' }).click()
  const dialog = await application.window('native-import-file-dialog')
  await dialog.getByRole('heading', { name: 'Import file' }).waitFor()
  expect(record().groups).toHaveLength(1)
})
