import { expect, test } from 'vitest'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication()

test('a deleted note comes back from the Archive, which stays until the user leaves it', async () => {
  const { application, page } = await shared.open()
  await page.getByRole('button', { name: 'New Page' }).click()
  await page.getByRole('textbox', { name: /^Rename/ }).fill('Spring launch')
  await page.keyboard.press('Enter')
  const editor = page.locator('.bn-editor[contenteditable="true"]')
  await expect.poll(() => editor.evaluate(element => element === document.activeElement)).toBe(true)
  await page.keyboard.type('In Porto')
  await page.getByRole('treeitem', { name: 'Spring launch' }).waitFor()
  await page.keyboard.press('Control+w')
  const question = await application.window('native-workspace-close-dialog')
  await question.getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('treeitem', { name: 'Spring launch' }).waitFor({ state: 'detached' })

  const settings = page.getByRole('button', { name: '打开设置' })
  await settings.press('Enter')
  await page.getByRole('button', { exact: true, name: 'Archive' }).press('Enter')
  await page.getByRole('button', { name: 'Restore' }).click()
  await page.getByText('Restored Spring launch.').waitFor()
  const search = page.getByRole('searchbox', { name: 'Search Archive' })
  await search.fill('x')
  await search.press('Escape')
  expect(await search.inputValue()).toBe('')
  await search.press('Escape')
  await page.getByText('In Porto').waitFor()
  await expect.poll(() => settings.evaluate(button => button === document.activeElement)).toBe(true)
})
