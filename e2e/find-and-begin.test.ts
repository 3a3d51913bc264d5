import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Application } from './support/application.ts'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication({ scriptedAgent: true })

const button = (page: Page, name: string) => page.getByRole('button', { exact: true, name })
const task = (page: Page, name: string) => page.getByRole('treeitem', { exact: true, name })
/** Whether a window over the main one is on screen. Until then its page may still show what it did the last time. */
const isOpen = (application: Application, view: string) =>
  application.main(
    ({ BrowserWindow }, view) =>
      BrowserWindow.getAllWindows().some(
        window => window.isVisible() && window.webContents.getURL().includes(view),
      ),
    view,
  )

test('the search finds Tasks in closed groups and files, also such as appear meanwhile', async () => {
  const { application, folder, page } = await shared.open({
    activeTabId: 'other',
    files: { 'trip/Budget.md': '# Budget', 'trip/budget.bin': '' },
    groups: [{ id: 'g', tabIds: ['route'], title: 'Porto' }],
    tabs: [
      { id: 'other', kind: 'document', title: 'Other' },
      { id: 'route', kind: 'document', title: 'Route plan' },
    ],
  })
  const isShown = () => isOpen(application, 'native-global-tab-search')
  await button(page, 'Search tasks or files').click()
  const search = await application.window('native-global-tab-search')
  const field = search.getByRole('combobox', { name: 'Search tasks or files' })
  const rows = () => search.getByRole('option').allInnerTexts()
  const open = async () => {
    await button(page, 'Search tasks or files').click()
    await expect.poll(isShown).toBe(true)
    await expect.poll(() => field.inputValue()).toBe('')
  }

  await expect.poll(isShown).toBe(true)
  await expect.poll(rows).toHaveLength(3)
  await field.fill('porto plan')
  await expect.poll(rows).toEqual([expect.stringMatching(/^Route plan\s+Porto/)])
  await search.keyboard.press('Enter')
  await task(page, 'Route plan').waitFor()
  await expect
    .poll(() =>
      page.evaluate(() => document.activeElement?.matches('section:not([inert]) [contenteditable]')),
    )
    .toBe(true)
  await expect.poll(isShown).toBe(false)

  await open()
  await field.fill('budget')
  await expect.poll(rows).toEqual([expect.stringContaining('trip/Budget.md')])
  writeFileSync(path.join(folder, 'budget 2.md'), '')
  await expect.poll(rows).toHaveLength(2)
  await search.keyboard.press('Escape')
  await expect.poll(isShown).toBe(false)

  // Faster than the window opens.
  await button(page, 'Search tasks or files').click()
  await page.keyboard.type('tripp')
  await page.keyboard.press('Backspace')
  await expect.poll(() => field.inputValue()).toBe('trip')
  // Faster than anything can be found.
  await field.fill('trip/budget')
  await search.keyboard.press('Enter')
  await task(page, 'Budget').waitFor()
  await open()
  await field.fill('nothing like it')
  await search.getByText('No matching tasks or files').waitFor()
})

test('a note becomes a file of the project with its last letter, and leaves the Tasks', async () => {
  const { application, folder, page } = await shared.open({ files: { 'docs/old.md': '' } })
  await button(page, 'New Page').click()
  await page.getByRole('textbox', { name: /^Rename/ }).fill('Spring launch')
  await page.keyboard.press('Enter')
  const editor = page.locator('.bn-editor[contenteditable="true"]')
  await expect.poll(() => editor.evaluate(element => element === document.activeElement)).toBe(true)
  await page.keyboard.type('In Porto, at the river')
  await button(page, 'Save to Files').click()

  const dialog = await application.window('native-save-to-files-dialog')
  const name = dialog.getByRole('textbox', { name: 'File name' })
  await expect.poll(() => name.inputValue()).toBe('Spring launch')
  expect(await button(dialog, 'Save').isDisabled()).toBe(true)
  await dialog.getByTitle('Choose a folder in Location first.').waitFor()

  // Cancelled in the system's dialog, everything stays.
  await button(dialog, 'Save to Another Location').click()
  await expect.poll(() => button(dialog, 'Save to Another Location').isEnabled()).toBe(true)
  expect(await name.inputValue()).toBe('Spring launch')

  await dialog.getByRole('treeitem', { name: 'atlas' }).click()
  await button(dialog, 'New Folder').click()
  await dialog.getByRole('textbox', { name: 'Folder name' }).fill('DOCS')
  await dialog.keyboard.press('Enter')
  await dialog.getByText('A file or folder with that name already exists.').first().waitFor()
  await dialog.getByRole('textbox', { name: 'Folder name' }).fill('plans')
  await dialog.keyboard.press('Enter')
  await expect
    .poll(() => dialog.getByRole('treeitem', { name: 'plans' }).getAttribute('aria-selected'))
    .toBe('true')
  await name.press('Enter')
  await task(page, 'Spring launch').waitFor({ state: 'detached' })
  expect(readFileSync(path.join(folder, 'plans/Spring launch.md'), 'utf8')).toContain(
    'In Porto, at the river',
  )

  const { page: next } = await shared.startAgain()
  await button(next, 'New Page').waitFor()
  expect(await task(next, 'Spring launch').count()).toBe(0)

  // Without a sidebar there is no row to name a note in: its text begins with the name.
  await button(next, 'Toggle sidebar').click()
  await button(next, 'New Page').click()
  await next.keyboard.type('Summer')
  await next.keyboard.press('Enter')
  await next.keyboard.type('In Faro')
  await next.locator('.bn-editor:visible').getByRole('heading', { name: 'Summer' }).waitFor()
  await next
    .locator('.bn-editor:visible')
    .getByText(/^In Faro$/)
    .waitFor()
})

test('a new tab becomes a web page, a search or a chat in its place', async () => {
  const { application, page } = await shared.open({
    scenarios: [{ name: 'default', steps: [{ text: 'On it: {{message}}' }] }],
  })
  const openNewTab = async () => {
    await button(page, 'New tab').click()
    const list = await application.window('native-command-dialog')
    await expect.poll(() => isOpen(application, 'native-command-dialog')).toBe(true)
    await expect.poll(() => list.getByRole('option').count()).toBe(8)
    await list.keyboard.press('End')
    await list.keyboard.press('Enter')
    await page.getByRole('heading', { name: '今天想推进什么？' }).waitFor()
  }
  await openNewTab()
  await button(page, 'Browser').click()
  await page.getByRole('textbox', { name: '搜索关键词' }).fill('localhost:3000')
  await page.getByText('将打开 localhost:3000').waitFor()
  await page.keyboard.press('Enter')
  await task(page, 'localhost:3000').waitFor()

  await openNewTab()
  await button(page, 'Browser').click()
  await button(page, '浏览器搜索方式').click()
  await button(page, '+ 添加自定义搜索方式').click()
  await page.getByRole('textbox', { name: '自定义搜索方式名称' }).fill('Docs')
  await page.getByRole('textbox', { name: '自定义搜索 URL' }).fill('https://docs.example.com/')
  await page.keyboard.press('Enter')
  await page.getByText('请输入名称和包含 {{query}} 的 http(s) 搜索 URL。').waitFor()
  await page.getByRole('textbox', { name: '自定义搜索 URL' }).fill('https://docs.example.com/?q={{query}}')
  await page.keyboard.press('Enter')
  await page.getByRole('checkbox', { name: 'Google' }).click()
  await page.keyboard.press('Escape')
  await page.getByRole('textbox', { name: '搜索关键词' }).fill('blue whale')
  await page.keyboard.press('Enter')
  await task(page, 'Docs: blue whale').waitFor()

  await openNewTab()
  await page.getByRole('textbox', { name: 'Agent 任务' }).fill('Plan the trip')
  await page.keyboard.press('Enter')
  await page.getByRole('log').getByText('On it: Plan the trip').waitFor()
  await expect.poll(() => page.getByRole('heading', { name: '今天想推进什么？' }).count()).toBe(0)
})
