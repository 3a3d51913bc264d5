/*
 * Plays a user's way through the settings of the running application: the Archive, the sidebar's
 * colour, a switch, and the renaming and removal of workspaces. Each test gets its start from
 * `shared.open()`, which can be given files and tabs, and then works through `page`; questions
 * that have a window of their own are fetched from `application`. Typing goes to whatever holds
 * the keyboard, so the right element must have it first. `startAgain()` yields a new page, on
 * which everything has to be looked up again.
 */
import { existsSync, mkdirSync, renameSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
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
  // The page that is shown now takes the keyboard, and would have the next key.
  await page.locator('main textarea:focus').waitFor()

  const settings = page.getByRole('button', { name: '打开设置' })
  // `press` gives the button the keyboard before it sends Enter. So it is the button that had the
  // focus when the settings opened, and the last step checks that it gets it back.
  await settings.press('Enter')
  await page.getByRole('button', { exact: true, name: 'Archive' }).press('Enter')
  await page.getByRole('button', { name: 'Restore' }).click()
  await page.getByText('Restored Spring launch.').waitFor()
  const search = page.getByRole('searchbox', { name: 'Search Archive' })
  await search.fill('x')
  await search.press('Escape')
  await expect.poll(() => search.inputValue()).toBe('')
  // Escape has two meanings here: in a filled search it empties the field, in an empty one it
  // leaves the settings. The poll in between keeps the second press from arriving while `x` is
  // still there and being spent on that.
  await search.press('Escape')
  await page.getByText('In Porto').waitFor()
  await expect.poll(() => settings.evaluate(button => button === document.activeElement)).toBe(true)
})

test('whoever clears up the Archive by keyboard goes on at the next entry, and then at the search', async () => {
  const titles = ['First', 'Second', 'Third']
  const { application, page } = await shared.open({
    files: Object.fromEntries(titles.map(title => [`.corvana/tabs/${title}.md`, `# ${title}\n\nWords`])),
    tabs: titles.map(title => ({ id: title, kind: 'document', title })),
  })
  for (const title of titles) {
    await page.getByRole('treeitem', { name: title }).hover()
    await page.getByRole('button', { name: `Close ${title}` }).click()
    const question = await application.window('native-workspace-close-dialog')
    await question.getByRole('button', { name: 'Delete' }).click()
    await page.getByRole('treeitem', { name: title }).waitFor({ state: 'detached' })
  }
  await page.getByRole('button', { name: '打开设置' }).press('Enter')
  await page.getByRole('button', { exact: true, name: 'Archive' }).press('Enter')
  const entry = (title: string) => page.getByRole('listitem').filter({ hasText: title })
  const focused = page.locator(':focus')

  // First was deleted earliest and stands below the other two. Restoring Second therefore hands
  // the keyboard to First, on the same kind of button, and deleting Third does so with Delete.
  // When First goes too, there is no entry to move to and the search takes over.
  await entry('Second').getByRole('button', { name: 'Restore' }).press('Enter')
  await entry('First').getByRole('button', { name: 'Restore' }).and(focused).waitFor()
  await entry('Third').getByRole('button', { name: 'Delete' }).press('Enter')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).press('Enter')
  await entry('First').getByRole('button', { name: 'Delete' }).and(focused).waitFor()
  await entry('First').getByRole('button', { name: 'Restore' }).press('Enter')
  await page.getByRole('searchbox', { name: 'Search Archive' }).and(focused).waitFor()
})

test('the colour of the sidebar follows the picker, and is there after a restart', async () => {
  const { page } = await shared.open()
  const openAppearance = async (page: Page) => {
    // A page that has just opened may still take the keyboard to its own field.
    await page.getByRole('button', { name: '打开设置' }).click()
    await page.getByRole('searchbox', { name: 'Search settings' }).fill('opacity')
    await page.getByRole('button', { exact: true, name: 'Opacity' }).press('Enter')
  }
  const glass = (page: Page) =>
    page
      .locator('[data-slot=workspace-sidebar]')
      .evaluate(sidebar => getComputedStyle(sidebar).backgroundImage)
  await openAppearance(page)
  await page.getByRole('button', { name: 'Pick custom color' }).press('Enter')
  const thumb = page.getByRole('slider', { name: 'Color position' })
  // It grows into its place.
  await thumb.locator('..').hover()
  const area = (await thumb.locator('..').boundingBox())!
  // Takes shares of the area: 0.5, 0.5 is its middle, and 2, -1 lies a whole width beyond the
  // right edge and a whole height above the upper one.
  const moveTo = (x: number, y: number) => page.mouse.move(area.x + area.width * x, area.y + area.height * y)
  await moveTo(0.5, 0.5)
  await page.mouse.down()
  await moveTo(1, 0.25)
  const during = await glass(page)
  await moveTo(2, -1)
  await expect.poll(() => glass(page)).not.toBe(during)
  await page.mouse.up()
  // The pointer was let go beyond the upper right corner, and the thumb has to stop in that
  // corner, at full saturation and brightness. One Shift step down from there takes ten, which
  // gives the 90% below.
  await thumb.press('Shift+ArrowDown')
  await expect.poll(() => thumb.getAttribute('aria-valuetext')).toBe('Saturation 100%, brightness 90%')
  await page.keyboard.press('Escape')
  await page.getByRole('slider', { name: 'Opacity' }).press('End')
  await page.getByText('50%').waitFor()
  const chosen = await glass(page)

  const { page: next } = await shared.startAgain()
  await expect.poll(() => glass(next)).toBe(chosen)
  await openAppearance(next)
  await next.getByText('50%').waitFor()
  const swatch = next.getByRole('button', { name: 'Pick custom color' })
  await expect.poll(() => swatch.getAttribute('aria-pressed')).toBe('true')
})

test('each press on a switch counts, and a button that was at work keeps the keyboard', async () => {
  const { page } = await shared.open()
  await page.getByRole('button', { name: '打开设置' }).click()
  const usageData = page.getByRole('switch', { name: 'Usage data collection' })
  await expect.poll(() => usageData.isEnabled()).toBe(true)
  await usageData.focus()
  // Faster than one is stored.
  await Promise.all(['Space', 'Space', 'Space'].map(key => page.keyboard.press(key)))
  await page.getByRole('button', { name: 'Provider' }).click()
  const rescan = page.getByRole('button', { name: 'Rescan' })
  await rescan.press('Enter')
  await expect.poll(() => rescan.isEnabled()).toBe(true)
  await expect.poll(() => rescan.evaluate(button => button === document.activeElement)).toBe(true)
  await page.getByRole('button', { name: 'General' }).click()
  await expect.poll(() => usageData.isEnabled()).toBe(true)
  // The switch begins as on, so three presses go off, on, off. Had one been swallowed, two would
  // have led back to `true`. It is read after a visit to another section, once it is enabled
  // again.
  expect(await usageData.getAttribute('aria-checked')).toBe('false')
})

test('a workspace is renamed and removed, and the window goes on in the next one that is there', async () => {
  const { application, folder, page } = await shared.open()
  const addWorkspace = async (name: string) => {
    const added = path.join(folder, '..', name)
    mkdirSync(added)
    // The system's folder dialog lies outside the page and can't be clicked from here, so
    // Electron's `dialog` gets a replacement that answers at once. The path is handed over as an
    // argument, since the callback works in the main process and not in this one.
    await application.main(({ dialog }, chosen) => {
      dialog.showOpenDialog = async () => ({ canceled: false, filePaths: [chosen] })
    }, added)
    await page.getByRole('button', { name: /^切换工作区/ }).click()
    await page.getByRole('menuitem', { name: 'New workspace' }).click()
    const form = await application.window('native-new-workspace-dialog')
    await form.getByRole('button', { name: 'Add folder' }).click()
    await form.getByText('Your work will live in').waitFor()
    await form.getByRole('button', { name: 'Create workspace' }).click()
    await page.getByRole('button', { name: `切换工作区：${name}` }).waitFor()
    return added
  }
  const openSettings = async () => {
    await page.getByRole('button', { name: /^切换工作区/ }).click()
    await page.getByRole('menuitem', { name: '打开当前工作区设置' }).click()
  }
  const remove = async () => {
    await page.getByRole('button', { exact: true, name: 'Remove' }).click()
    await page.getByRole('button', { name: 'Remove workspace' }).click()
  }
  const borealis = await addWorkspace('borealis')
  const corvus = await addWorkspace('corvus')

  await openSettings()
  await page.getByRole('button', { name: 'Rename corvus' }).press('Enter')
  await page.getByRole('textbox').and(page.locator(':focus')).waitFor()
  await page.keyboard.type('Crows')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Rename Crows' }).waitFor()

  // Both others have gone: it stays.
  await page.getByText(folder).waitFor()
  // Moving the folders makes both workspaces unavailable while the application still lists them.
  // `corvus` was added last and is the current one; its folder keeps that name although the
  // workspace is called Crows now.
  renameSync(borealis, `${borealis}-moved`)
  renameSync(folder, `${folder}-moved`)
  await remove()
  await page.getByText(/^This workspace was not removed\. “borealis” is unavailable/).waitFor()
  await page.getByRole('button', { name: 'Rename Crows' }).waitFor()

  // One is back: the window goes on there and says why not in the other.
  renameSync(`${folder}-moved`, folder)
  await remove()
  await page.getByText('Continued in “atlas”.').waitFor()
  await page.getByRole('button', { name: '切换工作区：atlas' }).waitFor()
  // Removing takes the workspace off the list and leaves its folder as it was.
  expect(existsSync(path.join(corvus, '.corvana/project.json'))).toBe(true)

  await openSettings()
  await page.getByText('Unavailable', { exact: true }).waitFor()
  // `borealis` is still moved away, so atlas has no successor. The clicks of `remove` are written
  // out because the warning between them has to be seen; after the second one the window has no
  // workspace and asks for a folder.
  await page.getByRole('button', { exact: true, name: 'Remove' }).click()
  await page.getByText(/^No other workspace is available/).waitFor()
  await page.getByRole('button', { name: 'Remove workspace' }).click()
  await page.getByRole('button', { name: 'Choose a folder' }).waitFor()
})
