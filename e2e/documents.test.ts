/*
 * Follows documents through the whole application: a new note from its name to a restart, a
 * foreign file that is edited while another program writes to it, and undo from the application's
 * menu. Input comes from real keys and from paste events made in the page, which go to whatever
 * has the focus, so a test has to bring the cursor to the right place before it pastes. Results
 * are read from the page and from the disk, where a new note lies in a folder of the application's
 * own inside the project.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication()

/**
 * Reads the first Markdown file among the stored tabs, which is enough for a test with a single
 * note. An empty string means that none is there yet, so a poll on it simply tries again.
 */
function storedNote(folder: string): string {
  const tabs = path.join(folder, '.corvana/tabs')
  const note = readdirSync(tabs).find(name => name.endsWith('.md'))
  return note ? readFileSync(path.join(tabs, note), 'utf8') : ''
}

/**
 * Takes the texts by their MIME type, so a test can offer HTML and plain text together as a
 * browser does. They are passed as an argument because the function runs in the page and cannot
 * see variables of the test.
 */
function paste(page: Page, copied: Record<string, string>): Promise<void> {
  return page.evaluate(texts => {
    const clipboardData = new DataTransfer()
    for (const [type, text] of Object.entries(texts)) clipboardData.setData(type, text)
    const event = new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData })
    document.activeElement!.dispatchEvent(event)
  }, copied)
}

/** As a screenshot comes from the clipboard. */
function pastePicture(page: Page): Promise<void> {
  return page.evaluate(() => {
    const picture = Uint8Array.from(atob('R0lGODlhAQABAAAAACwAAAAAAQABAAA='), byte => byte.charCodeAt(0))
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([picture], 'a.gif', { type: 'image/gif' }))
    const paste = new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData })
    document.activeElement!.dispatchEvent(paste)
  })
}

test('a note is named, written and saved without a click, and there again after a restart', async () => {
  const { folder, page } = await shared.open()
  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Note' }).focus()
  // Whoever types on without a pause loses no letter, neither in the menu that closes nor between name and text.
  await page.keyboard.press('Enter')
  await page.keyboard.type('Plans')
  await page.keyboard.press('Enter')
  const editor = page.locator('.bn-editor[contenteditable="true"]')
  await page.keyboard.type('Ship it, snake_case and all')
  await page.keyboard.press('Enter')
  await editor.getByText('Ship it, snake_case and all').waitFor()
  await pastePicture(page)
  // The picture has to be in the page with a source, but need not be visible, before typing goes
  // on below it.
  await editor.locator('img[src]').waitFor({ state: 'attached' })
  await page.keyboard.type('Below the picture')
  await page.keyboard.press('Enter')
  await page.keyboard.type('---')
  await editor.getByRole('separator').waitFor()
  // The pattern also holds what must not happen: the underscore gets no backslash, the picture is
  // stored as a reference and not as data, and the blocks keep the order in which they were
  // entered.
  await expect
    .poll(() => storedNote(folder))
    .toMatch(
      /^# Plans\n\nShip it, snake_case and all\n\n!\[a\.gif\]\(asset:\S+\)\n\nBelow the picture\n\n---\n/,
    )
  await page.getByRole('treeitem', { name: 'Plans' }).waitFor()

  await page.emulateMedia({ colorScheme: 'dark' })
  await page.locator('.bn-container[data-color-scheme="dark"]').waitFor()

  const { page: next } = await shared.startAgain()
  await next.locator('.bn-editor').getByRole('heading', { name: 'Plans' }).waitFor()
  await next.getByText('Ship it, snake_case and all').waitFor()
})

test('a file from elsewhere keeps what was written there, through edits, pastes and other programs', async () => {
  const { folder, page } = await shared.open()
  const file = path.join(folder, 'README.md')
  // Gathers spellings that a plain rewrite of the document would lose: Windows line ends, a
  // comment before the title, asterisks as bullets, underscores for bold, and a paragraph broken
  // over two lines.
  const readme = (...lines: string[]) =>
    ['<!-- badges -->', '# Atlas', '', '* one', '* two', '', 'Two __wrapped__', 'lines.', '', ...lines].join(
      '\r\n',
    )
  writeFileSync(file, readme('Last.', ''))
  await page.getByRole('button', { exact: true, name: 'Files' }).click()
  await page.getByRole('treeitem', { name: 'README.md' }).click()
  const saved = () => readFileSync(file, 'utf8')

  await page.getByText('Last.').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' Mine')
  // Plays another program that writes between two keystrokes, starting from what the disk holds at
  // that moment. Both changes have to survive: 'TWO' from outside and 'Last. Mine.' from the
  // editor.
  writeFileSync(file, saved().replace('* two', '* TWO'))
  await page.keyboard.type('.')
  await expect.poll(saved).toBe(readme('Last. Mine.', '').replace('* two', '* TWO'))

  // A browser writes the page's looks into what it copies.
  const look = 'color: rgb(31, 35, 40); font-weight: 400; text-align: start'
  const html = `<h2 style="${look}; font-weight: 600">How to</h2><p style="${look}">Run <a href="https://a.b/">it</a></p>`
  await page.keyboard.press('Enter')
  await paste(page, { 'text/html': html, 'text/plain': 'How to\nRun snake_case_it' })
  await page.keyboard.press('Enter')
  await paste(page, { 'text/plain': '-rw-r--r--  1 root  2 * 3 * 4 <b>\n| a | b |' })
  // The HTML is preferred to the plain text beside it: the link is there, the colours and weights
  // are not. The line ends stay those of the file.
  await expect.poll(saved).toContain('\r\n\r\n## How to\r\n\r\nRun [it](https://a.b/)\r\n\r\n')

  // The target exists before the link is pasted, so that the click at the end of the test can open
  // it.
  writeFileSync(path.join(folder, 'guide.md'), '# The guide\n')
  await paste(page, { 'text/plain': '[Guide](guide.md)' })
  await expect.poll(saved).toContain('[Guide](guide.md)')

  // The last key of a table leads out of it.
  await page.keyboard.press('Enter')
  await paste(page, { 'text/plain': '| a |\n|---|\n| 1 |' })
  await page.keyboard.press('ArrowDown')
  await page.keyboard.type('Below')
  // 'Below' has to be a paragraph of its own after an empty line, and the file still has to end
  // with a Windows line end.
  await expect.poll(saved).toMatch(/\| 1 \|\r\n\r\nBelow\r\n$/)

  await page.getByRole('link', { name: 'Guide' }).click()
  await page.getByRole('heading', { name: 'The guide' }).waitFor()
})

test("the Edit menu undoes the shown note's changes, and in a field what was typed there", async () => {
  const { application, page } = await shared.open()
  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Note' }).click()
  const title = page.getByRole('textbox', { name: /^Rename/ })
  await title.fill('Plans')
  await page.keyboard.press('Enter')
  const editor = page.locator('.bn-editor[contenteditable="true"]')
  await expect.poll(() => editor.evaluate(element => element === document.activeElement)).toBe(true)
  // The editor puts it in by itself: the platform's own Undo, which knows only typing, leaves it.
  await paste(page, { 'text/plain': 'Ship it' })
  // Runs in the main process, where the menu lives, and clicks the entry there. The label is
  // handed over as an argument, since the function cannot reach the test's variables.
  const choose = (label: string) =>
    application.main(({ Menu }, label) => {
      const edit = Menu.getApplicationMenu()!.items.find(item => item.label === 'Edit')
      edit!.submenu!.items.find(item => item.label === label)!.click()
    }, label)
  const text = () => editor.innerText()

  await expect.poll(text).toContain('Ship it')
  // Without the focus in the editor, Undo still has to reach the note that is shown.
  await editor.evaluate(element => (element as HTMLElement).blur())
  await choose('Undo')
  await expect.poll(text).not.toContain('Ship it')
  await choose('Redo')
  await expect.poll(text).toContain('Ship it')

  await page.getByRole('treeitem', { name: 'Plans' }).dblclick()
  // Waits until the name field has the focus, since both the typing and the choice of what Undo
  // applies to depend on it.
  await title.and(page.locator(':focus')).waitFor()
  await page.keyboard.type('Other')
  await choose('Undo')
  await expect.poll(() => title.inputValue()).not.toContain('Other')
  // The undo in the field must not have touched the note behind it.
  expect(await text()).toContain('Ship it')
})
