import { mkdirSync, readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import { type Application, startApplication } from './support/application.ts'

let application: Application
afterEach(() => application.dispose())

async function openProject(page: Page): Promise<string> {
  const folder = path.join(application.home, 'atlas')
  mkdirSync(folder, { recursive: true })
  await application.main(({ dialog }, chosen) => {
    dialog.showOpenDialog = async () => ({ canceled: false, filePaths: [chosen] })
  }, folder)
  await page.getByRole('button', { name: 'Open project' }).click()
  await page.getByRole('button', { name: 'Create New' }).waitFor()
  return folder
}

function storedNote(folder: string): string {
  const tabs = path.join(folder, '.corvana/tabs')
  const note = readdirSync(tabs).find(name => name.endsWith('.md'))
  return note ? readFileSync(path.join(tabs, note), 'utf8') : ''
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
  application = startApplication()
  const page = await application.window()
  const folder = await openProject(page)
  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Note' }).click()
  await page.getByRole('textbox', { name: /^Rename/ }).fill('Plans')
  await page.keyboard.press('Enter')
  const editor = page.locator('.bn-editor[contenteditable="true"]')
  await expect.poll(() => editor.evaluate(element => element === document.activeElement)).toBe(true)
  await page.keyboard.type('Ship it, snake_case and all')
  await page.keyboard.press('Enter')
  await pastePicture(page)
  await editor.locator('img[src]').waitFor({ state: 'attached' })
  await page.keyboard.type('Below the picture')
  await page.keyboard.press('Enter')
  await page.keyboard.type('---')
  await editor.getByRole('separator').waitFor()
  await expect
    .poll(() => storedNote(folder))
    .toMatch(
      /^# Plans\n\nShip it, snake_case and all\n\n!\[a\.gif\]\(asset:\S+\)\n\nBelow the picture\n\n---\n/,
    )
  await page.getByRole('treeitem', { name: 'Plans' }).waitFor()

  await page.emulateMedia({ colorScheme: 'dark' })
  await page.locator('.bn-container[data-color-scheme="dark"]').waitFor()

  await application.quit()
  application = startApplication({ home: application.home })
  const next = await application.window()
  await next.locator('.bn-editor').getByRole('heading', { name: 'Plans' }).waitFor()
  await next.getByText('Ship it, snake_case and all').waitFor()
})
