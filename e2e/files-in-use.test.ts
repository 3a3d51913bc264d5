import {
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Application } from './support/application.ts'
import type { ProjectContent } from './support/project.ts'
import { shareApplication } from './support/shared-application.ts'

/** What happens to files while they are looked at and worked on. */

const shared = shareApplication()
let application: Application
let folder: string
let page: Page

const at = (name: string) => path.join(folder, name)
const textOf = (name: string) => (existsSync(at(name)) ? readFileSync(at(name), 'utf8') : undefined)
const row = (name: string) =>
  page
    .getByRole('tree', { name: 'Project files' })
    .getByRole('treeitem', { name: new RegExp(`^(Expand |Collapse )?${name}$`) })
const shownTitle = () => page.locator('section:not([inert]) header h1').innerText()
const editor = () => page.locator('section:not([inert]) .ProseMirror').first()

async function open(files: ProjectContent['files']): Promise<void> {
  ;({ application, folder, page } = await shared.open({ files }))
  await page
    .locator('[data-sidebar-section-panel]:not([inert])')
    .getByRole('button', { exact: true, name: 'Files' })
    .click()
  await row(Object.keys(files!)[0]!.split('/')[0]!).waitFor()
}

async function write(text: string): Promise<void> {
  await editor().getByRole('paragraph').last().click()
  await page.keyboard.press('Control+End')
  await page.keyboard.type(text)
}

test('files are deleted one after the other with the keyboard, whatever is shown in their place', async () => {
  await open({
    'Elsewhere/Note.md': '# Note',
    'Pictures/a.txt': 'a',
    'Pictures/b.txt': 'b',
    'Pictures/c.txt': 'c',
  })
  await row('Elsewhere').click()
  await row('Note.md').click()
  await expect.poll(shownTitle).toBe('Note')
  await row('Elsewhere').click()
  await row('Pictures').click()
  await row('a.txt').click()
  await expect.poll(shownTitle).toBe('a.txt')
  for (const next of ['b.txt', 'c.txt']) {
    await page.keyboard.press('Delete')
    const dialog = await application.window('native-workspace-close-dialog')
    await dialog.getByRole('button', { exact: true, name: 'Delete' }).click()
    await row(next).and(page.locator(':focus')).waitFor()
    await expect.poll(shownTitle).toBe('Note')
    expect(await row(next).and(page.locator(':focus')).count()).toBe(1)
  }
  expect(readdirSync(at('Pictures'))).toEqual(['c.txt'])
  expect(existsSync(at('Elsewhere/Note.md'))).toBe(true)
  expect(await row('Elsewhere').getAttribute('aria-expanded')).toBe('false')
  expect(await page.getByText('“a.txt” was moved or deleted.').count()).toBe(0)
})

test('hundreds of files are deleted together, also where one can’t be', async () => {
  const names = Array.from({ length: 200 }, (_, index) => `${1000 + index}.txt`)
  await open(Object.fromEntries(names.map(name => [name, ''])))
  await row('1000.txt').click()
  await page.keyboard.press('Shift+End')
  await page.keyboard.press('Delete')
  const dialog = await application.window('native-workspace-close-dialog')
  await dialog.getByText('Are you sure you want to delete these 200 files?').waitFor()
  rmSync(at('1100.txt'))
  symlinkSync('nowhere', at('1100.txt'))
  await dialog.getByRole('button', { exact: true, name: 'Delete' }).click()
  await page.getByRole('alert').getByText('This file or folder is no longer available.').waitFor()
  expect(readdirSync(folder)).toEqual(['.corvana', '1100.txt'])
  expect(readdirSync(path.join(application.home, '.local/share/Trash/files'))).toHaveLength(199)
})

test('who has clicked a row in a list writes in what it shows', async () => {
  await open({ 'One.md': '# One\n\nText', 'Two.md': '# Two\n\nText' })
  for (const name of ['Two', 'One']) {
    await row(`${name}.md`).click()
    await row(`${name}.md`).and(page.locator(':focus')).waitFor()
    await page.keyboard.type('at once ')
    await expect.poll(() => textOf(`${name}.md`)).toContain('at once')
    await row(`${name}.md`).hover()
    await page.getByRole('button', { name: `Open ${name}.md in new task` }).click()
    await page.locator('[data-sidebar-section-panel=tasks]:not([inert])').waitFor()
    await page.getByRole('button', { exact: true, name: 'Files' }).click()
  }
  await page.getByRole('button', { exact: true, name: 'Tasks' }).click()
  const task = (name: string) => page.locator('[data-task-node-id]').filter({ hasText: name })
  for (const name of ['Two', 'One']) {
    await task(name).click()
    await editor().and(page.locator(':focus')).waitFor()
    await page.keyboard.type('later ')
    await expect.poll(() => textOf(`${name}.md`)).toContain('later')
  }
  // In a list there is nothing to undo, and what was written beside it isn't meant.
  await task('One').focus()
  await page.keyboard.press('Control+z')
  await page.waitForTimeout(1000)
  expect(textOf('One.md')).toContain('later')
  await task('One').hover()
  await page.getByRole('button', { name: 'Close One' }).click()
  const dialog = await application.window('native-workspace-close-dialog')
  await dialog.getByRole('button', { exact: true, name: 'Close' }).click()
  await task('Two').and(page.locator(':focus')).waitFor()
  expect(readdirSync(folder).filter(name => name.endsWith('.md'))).toEqual(['One.md', 'Two.md'])
})

test('an undo key in the files takes back nothing, and nothing in the note beside them', async () => {
  await open({ 'Archive/': '', 'Note.md': '# Note\n\nText', 'other.txt': '' })
  await row('Note.md').click()
  await write(' typed')
  await expect.poll(() => textOf('Note.md')).toContain('Text typed')
  const undo = () =>
    application.main(({ Menu }) => {
      const edit = Menu.getApplicationMenu()!.items.find(item => item.label === 'Edit')!
      edit.submenu!.items.find(item => item.label === 'Undo')!.click()
    })
  // The row that has the keyboard goes along.
  await row('other.txt').hover()
  await page.mouse.down()
  await row('Archive').hover()
  await page.mouse.up()
  await expect.poll(() => existsSync(at('Archive/other.txt'))).toBe(true)
  await row('other.txt').waitFor({ state: 'detached' })
  await page.keyboard.press('Control+z')
  await undo()
  await page.waitForTimeout(1000)
  expect(textOf('Note.md')).toContain('Text typed')
  await editor().click()
  await undo()
  await expect.poll(() => textOf('Note.md')).not.toContain('typed')
})

test('a note whose file goes keeps its words, and makes no file again by itself', async () => {
  await open({ 'Note.md': '# Note\n\nText', 'Other.md': '# Other' })
  await row('Other.md').click()
  await expect.poll(shownTitle).toBe('Other')
  await row('Note.md').click()
  await write(' one')
  await expect.poll(() => textOf('Note.md')).toContain('Text one')
  const line = page.getByRole('alert').filter({ hasText: 'This file was moved or deleted.' })

  // Typed before anything tells that the file is gone.
  await page.keyboard.type(' two')
  renameSync(at('Note.md'), path.join(folder, '../away.md'))
  await line.waitFor()
  await page.keyboard.type(' three')
  await page.waitForTimeout(1500)
  expect([existsSync(at('Note.md')), await shownTitle()]).toEqual([false, 'Note'])

  // The file comes back with another's words.
  writeFileSync(at('Note.md'), '# Note\n\nText one\n\nTheirs\n')
  await expect.poll(() => textOf('Note.md')).toMatch(/Text one two three\n\nTheirs/)
  await line.waitFor({ state: 'detached' })

  await page.keyboard.type(' four')
  rmSync(at('Note.md'))
  await line.getByRole('button', { name: 'Save' }).click()
  await expect.poll(() => textOf('Note.md')).toMatch(/Text one two three four\n\nTheirs/)
  await line.waitFor({ state: 'detached' })

  await page.keyboard.type(' five')
  rmSync(at('Note.md'))
  await line.getByRole('button', { name: 'Discard my changes' }).click()
  await expect.poll(shownTitle).toBe('Other')
  expect(existsSync(at('Note.md'))).toBe(false)
})

test('words that can’t be saved stay, however many other files are looked at', async () => {
  const others = Array.from({ length: 31 }, (_, index) => `${100 + index}.txt`)
  await open({ ...Object.fromEntries(others.map(name => [name, name])), 'Note.md': '# Note\n\nText' })
  await row('Note.md').click()
  await write(' one')
  await expect.poll(() => textOf('Note.md')).toContain('Text one')
  rmSync(at('Note.md'))
  await page.keyboard.type(' two')
  await page.getByRole('alert').filter({ hasText: 'This file was moved or deleted.' }).waitFor()
  for (const name of others) {
    await row(name).click()
    await expect.poll(shownTitle).toBe(name)
  }
  writeFileSync(at('Note.md'), '# Note\n\nText one\n')
  await row('Note.md').click()
  await editor().getByText('Text one two').waitFor()
  await expect.poll(() => textOf('Note.md')).toContain('Text one two')
})

test('what was opened while the project’s folder was away works as soon as it is back', async () => {
  const kinds = ['canvas', 'document', 'multi-table', 'design-system', 'agent'] as const
  ;({ application, folder, page } = await shared.open({
    files: { '.corvana/tabs/document.md': '# Draft\n\nStored words\n' },
    tabs: kinds.map(kind => ({ id: kind, kind, title: kind })),
  }))
  const away = path.join(folder, '../away')
  renameSync(folder, away)
  const task = (id: string) => page.locator(`[data-task-node-id="tab:${id}"]`)
  const problem = page.getByText('Unable to load').filter({ visible: true })
  for (const kind of kinds) {
    await task(kind).click()
    const told = page.getByText(`Unable to load this ${NOUNS[kind]}`).filter({ visible: true })
    await told.first().waitFor()
  }
  await task('multi-table').click()
  renameSync(away, folder)
  // The one that is looked at, and then each of the others.
  await expect.poll(() => problem.count()).toBe(0)
  for (const kind of kinds) {
    await task(kind).click()
    await expect.poll(() => problem.count()).toBe(0)
  }
  await task('document').click()
  await editor().getByText('Stored words').waitFor()

  // What is written while the folder is away is stored with its return.
  renameSync(folder, away)
  await write(' and more')
  const line = page.getByRole('alert').filter({ hasText: 'This workspace folder is no longer available.' })
  await line.waitFor()
  renameSync(away, folder)
  await line.waitFor({ state: 'detached', timeout: 10_000 })
  expect(textOf('.corvana/tabs/document.md')).toContain('Stored words and more')
  // The Tasks are stored beside it, in a turn of their own.
  const notice = page.getByText("Your latest changes to the Tasks weren't saved")
  await expect.poll(() => notice.count(), { timeout: 5000 }).toBe(0)
})

test('a file stays open while the project’s folder is away, and shows what is there when it is back', async () => {
  await open({ 'a.txt': 'old words', 'plans/b.txt': '' })
  await row('a.txt').click()
  await page.getByText('old words').waitFor()
  const away = path.join(folder, '../away')
  renameSync(folder, away)
  await page.getByText('Unable to read this project folder.').waitFor()
  await row('plans').click()
  const retry = page.getByRole('treeitem', { name: 'Retry plans' })
  await retry.waitFor()
  writeFileSync(path.join(away, 'a.txt'), 'new words')
  renameSync(away, folder)
  await page.getByText('new words').waitFor()
  await retry.waitFor({ state: 'detached' })
  await expect.poll(shownTitle).toBe('a.txt')
})

test('the files begin without one after a restart, and come back to the last one within a run', async () => {
  await open({ 'One.md': '# One', 'Two.md': '# Two' })
  await row('Two.md').click()
  await expect.poll(shownTitle).toBe('Two')
  const section = (name: string) =>
    page
      .locator('[data-sidebar-section-panel]:not([inert])')
      .getByRole('button', { exact: true, name })
      .click()
  await section('Tasks')
  await section('Files')
  await expect.poll(shownTitle).toBe('Two')
  ;({ application, page } = await shared.startAgain())
  await page.getByText('Select or create a file from Home to get started.').waitFor()
  await row('One.md').waitFor()
})

const NOUNS = {
  agent: 'conversation',
  canvas: 'canvas',
  'design-system': 'design system',
  document: 'document',
  'multi-table': 'table',
}
