import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import type { WindowEvents } from '../src/renderer/base/window-events.ts'
import type { WorkspaceRecord } from '../src/shared/workspace-record.ts'
import { type Application, startApplication } from './support/application.ts'
import type { ProjectContent } from './support/project.ts'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication({ scriptedAgent: true })
let application: Application

const row = (page: Page, name: string) => page.getByRole('treeitem', { exact: true, name })
const titles = (page: Page) =>
  page.getByRole('treeitem').evaluateAll(rows => rows.map(item => item.getAttribute('aria-label')))
const shownTitle = (page: Page) => page.locator('section:not([inert]) header button').first()

/** Opens a folder beside the project through the switcher. */
async function openFolder(page: Page, folder: string): Promise<string> {
  mkdirSync(folder, { recursive: true })
  await application.main(({ dialog }, chosen) => {
    dialog.showOpenDialog = async () => ({ canceled: false, filePaths: [chosen] })
  }, folder)
  await page.getByRole('button', { name: /^切换工作区/ }).click()
  await page.getByRole('menuitem', { name: 'New workspace' }).click()
  const dialog = await application.window('native-new-workspace-dialog')
  await dialog.getByRole('button', { name: 'Add folder' }).click()
  await dialog.getByText('Your work will live in').waitFor()
  await dialog.getByRole('button', { name: 'Create workspace' }).click()
  await page.getByRole('button', { name: `切换工作区：${path.basename(folder)}` }).waitFor()
  return folder
}

async function start(content?: ProjectContent): Promise<{ folder: string; page: Page }> {
  const opened = await shared.open(content)
  application = opened.application
  return opened
}

/** Creates a Task with the menu; a title field that opens is left as it is. */
async function create(page: Page, kind: string, title?: string): Promise<void> {
  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { exact: true, name: kind }).click()
  if (kind === 'New Chat' || kind === 'New Browser') return
  const field = page.getByRole('textbox', { name: /^Rename/ })
  if (title) await field.fill(title)
  await field.press(title ? 'Enter' : 'Escape')
  await field.waitFor({ state: 'detached' })
}

/** Answers the confirmation that the application asks, and gives back its question. */
async function answer(button: string): Promise<string> {
  const dialog = await application.window('native-workspace-close-dialog')
  const question = await dialog.getByRole('heading').innerText()
  await dialog.getByRole('button', { exact: true, name: button }).click()
  return question
}

/** What another part of the page would ask of the workspace. */
function send<Name extends keyof WindowEvents>(page: Page, name: Name, detail: WindowEvents[Name]) {
  const event = { detail, name }
  return page.evaluate(
    ({ detail, name }) => {
      window.dispatchEvent(new CustomEvent(name, { detail }))
    },
    event as { detail: unknown; name: string },
  )
}

function recordFile(folder: string): string {
  return path.join(folder, '.corvana/workspace.json')
}
const record = (folder: string): WorkspaceRecord => JSON.parse(readFileSync(recordFile(folder), 'utf8'))
const projectIdOf = (folder: string): string =>
  JSON.parse(readFileSync(path.join(folder, '.corvana/project.json'), 'utf8')).projectId
const idOf = (folder: string, title: string) => record(folder).tabs!.find(tab => tab.title === title)!.id

test('the Tasks come back as they were, and a project that is gone is said to be', async () => {
  application = startApplication()
  onTestFinished(() => application.dispose())
  const page = await application.window()
  const folder = path.join(application.home, 'atlas')
  mkdirSync(folder)
  await application.main(({ dialog }, chosen) => {
    dialog.showOpenDialog = async () => ({ canceled: false, filePaths: [chosen] })
  }, folder)
  await page.getByRole('region', { name: 'Home' }).getByRole('button', { name: 'Open project' }).click()
  await page.getByRole('button', { name: '切换工作区：atlas' }).waitFor()
  for (let count = 0; count < 3; count += 1) await create(page, 'New Chat')
  await create(page, 'New Note')
  await create(page, 'New Note')
  await expect
    .poll(() => titles(page))
    .toEqual(['Untitled', 'Untitled', 'New Chat 3', 'New Chat 2', 'New Chat 1'])
  await expect.poll(() => record(folder).tabs).toHaveLength(5)
  await row(page, 'New Chat 2').click()
  await expect.poll(() => record(folder).activeTabId).toBe(idOf(folder, 'New Chat 2'))
  // The second of two quick changes still waits to be written when the page goes.
  await page.evaluate(
    tabId => {
      const retitle = (title: string) => {
        const detail = { tabId, title }
        window.dispatchEvent(new CustomEvent('corvana:workspace-tab-title-change', { detail }))
      }
      retitle('First')
      setTimeout(() => {
        retitle('Last')
        location.reload()
      }, 150)
    },
    idOf(folder, 'New Chat 1'),
  )
  await expect.poll(() => record(folder).tabs!.map(tab => tab.title)).toContain('Last')
  await application.quit()

  application = startApplication({ home: application.home })
  const again = await application.window()
  await expect.poll(() => titles(again)).toEqual(['Untitled', 'Untitled', 'New Chat 3', 'New Chat 2', 'Last'])
  await expect.poll(() => shownTitle(again).innerText()).toBe('New Chat 2')
  // The loading screen may be gone before anyone looks, so the page notes by itself that it was there.
  await again.addInitScript(() => {
    const note = () => {
      const screen = document.querySelector('[role=status]')
      if (screen) document.documentElement.dataset.loadingScreen ??= screen.ariaLabel ?? ''
    }
    new MutationObserver(note).observe(document, { childList: true, subtree: true })
  })
  await again.reload()
  await expect.poll(() => titles(again)).toHaveLength(5)
  expect(await again.locator('html').getAttribute('data-loading-screen')).toBe('Restoring your session')

  renameSync(folder, `${folder}-moved`)
  await again.reload()
  const problem = again.getByRole('region', { name: 'Home' }).getByRole('alert')
  await problem
    .getByText('The last project could not be restored. Choose a project folder or reopen a recent project.')
    .waitFor()
  renameSync(`${folder}-moved`, folder)
  await problem.getByRole('button', { name: 'Retry' }).click()
  await expect.poll(() => titles(again)).toHaveLength(5)
})

test('what a newer version has saved says so, and stays as it is', async () => {
  const chat = { id: 'agent-1700000000000-0', kind: 'agent' as const, title: 'New Chat 1' }
  const name = `.corvana/sessions/conversations/agent-${chat.id}.json`
  const content = { activeTabId: chat.id, files: { [name]: '{"schemaVersion":2}' }, tabs: [chat] }
  const { folder, page } = await start(content)
  await page.getByText('This conversation was saved by a newer version of Corvana.').waitFor()
  const newer = JSON.stringify({ ...record(folder), schemaVersion: 2 })
  writeFileSync(recordFile(folder), newer)
  await create(page, 'New Chat')
  await page.getByText('This workspace was saved by a newer version of Corvana.').waitFor()

  // Its changes can't be saved, so it is asked whether to leave.
  await application.main(({ dialog }) => {
    dialog.showMessageBoxSync = () => 1
  })
  await page.reload()
  const home = page.getByRole('region', { name: 'Home' })
  await home.getByText('This workspace was saved by a newer version of Corvana.').waitFor()
  await home.getByRole('button', { name: /^atlas/ }).click()
  await home.getByText('“atlas” was saved by a newer version of Corvana.').waitFor()
  expect(readFileSync(path.join(folder, name), 'utf8')).toBe('{"schemaVersion":2}')
  expect(readFileSync(recordFile(folder), 'utf8')).toBe(newer)
})

test('a closed note comes back with its text and into its group', async () => {
  const { folder, page } = await start()
  await create(page, 'New Group', 'Launch')
  await row(page, 'Launch').hover()
  await page.getByRole('button', { name: '向Launch添加资源' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Note' }).click()
  await page.getByRole('textbox', { name: 'Rename Untitled' }).fill('Plan')
  await page.keyboard.press('Enter')
  await create(page, 'New Note')

  // Nobody wrote into this one: it closes without a question.
  await page.keyboard.press('Control+w')
  await expect.poll(() => titles(page)).toEqual(['Launch', 'Plan'])

  await expect.poll(() => record(folder).tabs).toHaveLength(1)
  const noteId = idOf(folder, 'Plan')
  await row(page, 'Plan').click()
  await page.locator('.bn-editor[contenteditable="true"]').filter({ visible: true }).click()
  await page.keyboard.press('Control+End')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Ship it.')
  await page.keyboard.press('Control+w')
  expect(await answer('Delete')).toBe('Are you sure you want to delete this note?')
  await expect.poll(() => titles(page)).toEqual(['Launch'])

  await page.keyboard.press('Control+Shift+t')
  await expect.poll(() => titles(page)).toEqual(['Launch', 'Plan'])
  await expect.poll(() => record(folder).groups?.[0]?.tabIds).toEqual([noteId])
  await page.locator('section:not([inert])').getByText('Ship it.').waitFor()
})

test('all Tasks are cleared after a question, and the user’s files stay', async () => {
  const { folder, page } = await start()
  writeFileSync(path.join(folder, 'mine.md'), 'mine')
  await create(page, 'New Canvas', 'Sketch')
  await create(page, 'New Chat')
  const clear = async () => {
    await page.getByRole('button', { name: 'Recent actions' }).click()
    await page.getByRole('menuitem', { name: 'Clear all' }).click()
  }
  await clear()
  expect(await answer('Cancel')).toBe('Are you sure you want to clear all tasks?')
  expect(await titles(page)).toHaveLength(2)
  await clear()
  await answer('Clear all')
  await expect.poll(() => titles(page)).toEqual([])
  await page.getByRole('region', { name: 'New task' }).waitFor()
  expect(readdirSync(folder).sort()).toEqual(['.corvana', 'mine.md'])
  // The canvas can be reopened.
  await page.keyboard.press('Control+Shift+t')
  await expect.poll(() => titles(page)).toEqual(['Sketch'])
})

test('the number keys choose Tasks as the sidebar lists them', async () => {
  const { page } = await start()
  for (const title of ['One', 'Two', 'Three']) await create(page, 'New Canvas', title)
  await row(page, 'One').click()
  await page.getByRole('button', { name: 'Task actions' }).filter({ visible: true }).click()
  await page.getByRole('menuitem', { name: 'Pin to task' }).click()
  await create(page, 'New Group', 'Group')
  await row(page, 'Group').hover()
  await page.getByRole('button', { name: '向Group添加资源' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Chat' }).click()

  const shownByKeys = async (...expected: string[]) => {
    for (const [index, title] of expected.entries()) {
      await page.keyboard.press(`Control+${index + 1}`)
      await expect.poll(() => shownTitle(page).innerText()).toBe(title)
    }
    await page.waitForTimeout(100)
    expect(await shownTitle(page).innerText()).toBe(expected.at(-1))
  }
  await expect.poll(() => titles(page)).toEqual(['One', 'Group', 'New Chat 1', 'Three', 'Two'])
  await shownByKeys('One', 'New Chat 1', 'Three', 'Two')
  // The keyboard is in the drawing, where tools have keys, and on no button beside it.
  await page.locator('section:not([inert]) [role=application]:focus').waitFor()
  await row(page, 'Group').click()
  await shownByKeys('One', 'Three', 'Two', 'Two')
})

test('of two projects chosen quickly only the second opens', async () => {
  const { folder, page } = await start()
  const second = await openFolder(page, path.join(folder, '../borealis'))
  // No chat: one without an agent would open the agent's set-up over the menu.
  await create(page, 'New Canvas', 'Sketch')
  const third = await openFolder(page, path.join(folder, '../corona'))
  const choose = async (name: string) => {
    await page.getByRole('button', { name: /^切换工作区/ }).click()
    await page.getByRole('menuitem', { name }).click()
  }
  await choose('borealis')
  await choose('atlas')
  await page.getByRole('button', { name: '切换工作区：atlas' }).waitFor()
  await create(page, 'New Canvas', 'Only here')
  await expect.poll(() => record(folder).tabs?.map(tab => tab.title)).toEqual(['Only here'])
  expect(record(second).tabs?.map(tab => tab.title)).toEqual(['Sketch'])
  expect(record(third).tabs ?? []).toEqual([])
  const current = JSON.parse(readFileSync(path.join(application.userData, 'workspace.json'), 'utf8'))
  expect(current.rootPath).toBe(folder)
})

test('words that can’t be saved hold their workspace until they are saved or discarded', async () => {
  const { folder, page } = await start({
    files: { '.corvana/tabs/note.md': '# Note\n\nStored', 'Plan.md': '# Plan\n\nBegun' },
    tabs: [
      { id: 'note', kind: 'document', title: 'Note' },
      { id: 'other', kind: 'document', title: 'Other' },
    ],
  })
  const choose = async (name: string) => {
    await page.getByRole('button', { name: /^切换工作区/ }).click()
    await page.getByRole('menuitem', { name }).click()
  }
  await openFolder(page, path.join(folder, '../borealis'))
  await choose('atlas')
  await row(page, 'Note').click()
  const text = page.locator('section:not([inert]) .ProseMirror').first().getByText('Stored')
  await text.click()
  await page.keyboard.press('End')
  const away = path.join(folder, '../away')
  renameSync(folder, away)
  // No editor has tried to save it yet.
  await page.keyboard.type(' and new')
  // Nor is it the one that is shown.
  await page.getByRole('treeitem', { name: 'Other' }).click()
  await choose('borealis')
  await page.getByText('Some changes are not saved yet').waitFor()
  await text.waitFor()
  renameSync(away, folder)
  const stored = () => readFileSync(path.join(folder, '.corvana/tabs/note.md'), 'utf8')
  await expect.poll(stored, { timeout: 20_000 }).toContain('Stored and new')

  // A file that is only looked at holds it, too, and who wants to take it off the list.
  await page.getByRole('button', { exact: true, name: 'Files' }).click()
  await row(page, 'Plan.md').click()
  const plan = page.locator('section:not([inert]) .ProseMirror').first().getByText('Begun')
  await plan.click()
  renameSync(folder, away)
  await page.keyboard.type('gone ')
  await page.getByRole('button', { exact: true, name: 'Tasks' }).click()
  await choose('打开当前工作区设置')
  // Messages lie over the buttons.
  await page.getByRole('button', { exact: true, name: 'Remove' }).press('Enter')
  await page.getByRole('button', { name: 'Remove workspace' }).click()
  await plan.waitFor()
  const line = page.getByRole('alert').filter({ hasText: 'Your latest changes are not saved.' })
  await line.getByRole('button', { name: 'Discard my changes' }).press('Enter')
  await choose('borealis')
  await page.getByRole('button', { name: '切换工作区：borealis' }).waitFor()
  renameSync(away, folder)
  expect(readFileSync(path.join(folder, 'Plan.md'), 'utf8')).toBe('# Plan\n\nBegun')
})

test('who turns to another application on the same folder finds what was begun in the first', async () => {
  const { folder, page } = await start()
  const storedTitles = () => record(folder).tabs?.map(tab => tab.title)
  await create(page, 'New Canvas', 'Ours')
  await expect.poll(storedTitles).toContain('Ours')
  const other = startApplication({ project: folder })
  onTestFinished(() => other.dispose())
  const otherPage = await other.window()
  await row(otherPage, 'Ours').waitFor()
  await create(otherPage, 'New Canvas', 'Theirs')
  await expect.poll(storedTitles).toContain('Theirs')

  const turnTo = (to: Page) => to.evaluate(() => void window.dispatchEvent(new Event('focus')))
  await turnTo(page)
  await row(page, 'Theirs').waitFor()
  // What is closed here for good doesn't come back from there.
  await row(page, 'Theirs').click()
  await page.keyboard.press('Control+w')
  await answer('Delete')
  await row(page, 'Theirs').waitFor({ state: 'detached' })
  await create(page, 'New Canvas', 'Later')
  await expect.poll(storedTitles).toContain('Later')
  // Nor does what was being looked at there stay.
  await turnTo(otherPage)
  await expect.poll(() => titles(otherPage)).toEqual(['Later', 'Ours'])
  await otherPage.locator('section:not([inert]) .tl-container').waitFor()
  await row(otherPage, 'Ours').press('F2')
  const name = otherPage.getByRole('textbox', { name: /^Rename/ })
  await name.fill('Everybody’s')
  await name.press('Enter')
  await expect.poll(storedTitles).toContain('Everybody’s')
  await turnTo(page)
  await expect.poll(() => titles(page)).toEqual(['Later', 'Everybody’s'])
})

test('a save that fails is told once, and the next change saves everything', async () => {
  const { folder, page } = await start()
  await create(page, 'New Chat')
  await expect.poll(() => record(folder).tabs).toHaveLength(1)
  const file = recordFile(folder)
  renameSync(file, `${file}.away`)
  mkdirSync(path.join(file, 'in-the-way'), { recursive: true })
  await create(page, 'New Chat')
  await create(page, 'New Chat')
  const message = page.getByText("Your latest changes to the Tasks weren't saved")
  await message.waitFor()
  expect(await message.count()).toBe(1)
  // Nor does the list go when the record can't be read again.
  await send(page, 'corvana:workspace-tabs-change', { projectId: projectIdOf(folder) })
  await page.waitForTimeout(300)
  expect(await titles(page)).toHaveLength(3)

  rmSync(file, { recursive: true })
  renameSync(`${file}.away`, file)
  await create(page, 'New Canvas', 'Sketch')
  await expect.poll(() => record(folder).tabs).toHaveLength(4)
  await message.waitFor({ state: 'detached' })
})

test('a file takes the name that was being written as the application quit', async () => {
  const { folder, page } = await start({ files: { 'Plan.md': '# Plan\n' } })
  const file = { name: 'Plan.md', path: path.join(folder, 'Plan.md') }
  await send(page, 'corvana:workspace-open-file-in-new-task', { file })
  // The first note brings its editor along, and a bar of its own above it.
  await page.locator('.bn-editor').waitFor()
  await shownTitle(page).dblclick()
  await page.getByRole('textbox', { name: 'Rename Plan' }).fill('Launch')
  const again = await shared.startAgain()
  application = again.application
  await row(again.page, 'Launch').waitFor()
  expect(readdirSync(folder).sort()).toEqual(['.corvana', 'Launch.md'])
  expect(record(folder).tabs?.[0]?.filePath).toBe(path.join(folder, 'Launch.md'))
})

test('the Task of a file goes with the file: a new name, and the trash', async () => {
  const { folder, page } = await start()
  const inFolder = (name: string) => path.join(folder, name)
  writeFileSync(inFolder('Plan.md'), '# Plan\n\nShip it.\n')
  writeFileSync(inFolder('Notes.md'), '# Notes\n')
  await send(page, 'corvana:workspace-open-file-in-new-task', {
    file: { name: 'Plan.md', path: inFolder('Plan.md') },
    requireWorkspaceContainment: true,
  })
  await row(page, 'Plan').waitFor()
  const editor = page.locator('.bn-editor[contenteditable="true"]')
  await editor.getByText('Ship it.').waitFor()

  await shownTitle(page).dblclick()
  const field = page.getByRole('textbox', { name: 'Rename Plan' })
  await field.fill('notes')
  await page.getByText('A file or folder with that name already exists.').waitFor()
  await field.press('Enter')
  await field.fill('Launch ')
  await row(page, 'Launch').waitFor()
  await field.press('Enter')
  await expect.poll(() => readdirSync(folder).sort()).toEqual(['.corvana', 'Launch.md', 'Notes.md'])
  await expect.poll(() => record(folder).tabs?.[0]?.filePath).toBe(inFolder('Launch.md'))

  // Its heading is its title too. What was typed last goes along into the trash, and nothing comes back.
  await editor.getByRole('heading').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' day')
  await row(page, 'Launch day').waitFor()
  await expect.poll(() => readdirSync(folder).sort()).toEqual(['.corvana', 'Launch day.md', 'Notes.md'])
  await expect.poll(() => record(folder).tabs?.[0]?.filePath).toBe(inFolder('Launch day.md'))
  await page.keyboard.press('End')
  await page.keyboard.press('Enter')
  await page.keyboard.type('At noon.')
  await page.getByRole('button', { name: 'Task actions' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  expect(await answer('Delete')).toBe('Are you sure you want to delete this note?')
  await expect.poll(() => titles(page)).toEqual([])
  await page.waitForTimeout(600)
  expect(readdirSync(folder).sort()).toEqual(['.corvana', 'Notes.md'])
  const trashed = path.join(application.home, '.local/share/Trash/files/Launch day.md')
  expect(readFileSync(trashed, 'utf8')).toMatch(/^# Launch day\n\nAt noon\.\s+Ship it\.\n$/)
})

test('a group stays whole when one of its chats can’t be archived', async () => {
  const { folder, page } = await start()
  await create(page, 'New Group', 'Launch')
  for (const kind of ['New Note', 'New Chat', 'New Chat']) {
    await row(page, 'Launch').hover()
    await page.getByRole('button', { name: '向Launch添加资源' }).click()
    await page.getByRole('menuitem', { exact: true, name: kind }).click()
    if (kind !== 'New Note') continue
    // The desktop host holds the page for this key, and a menu whose fading ends just then would never go.
    await page.getByRole('menu').waitFor({ state: 'detached' })
    await page.keyboard.press('Escape')
  }
  await expect.poll(() => record(folder).groups?.[0]?.tabIds).toHaveLength(3)
  const before = record(folder)
  const chats = path.join(folder, '.corvana/sessions/conversations')
  const [first, second] = ['New Chat 1', 'New Chat 2'].map(title =>
    path.join(chats, `agent-${idOf(folder, title)}.json`),
  ) as [string, string]
  const time = '2026-01-01T00:00:00.000Z'
  const conversation = {
    createdAt: time,
    id: `agent-${idOf(folder, 'New Chat 1')}`,
    messages: [{ content: 'Hello', role: 'user' }],
    revision: 1,
    title: 'Hello',
    updatedAt: time,
  }
  mkdirSync(chats, { recursive: true })
  writeFileSync(first, JSON.stringify(conversation))
  // A folder in the place of the second conversation can neither be read nor replaced.
  mkdirSync(path.join(second, 'in-the-way'), { recursive: true })

  await row(page, 'Launch').focus()
  await page.keyboard.press('Delete')
  await answer('Delete')
  await page.getByText("Group wasn't deleted").waitFor()
  expect(await titles(page)).toEqual(['Launch', 'Untitled', 'New Chat 1', 'New Chat 2'])
  expect(record(folder)).toEqual(before)
  const kept = JSON.parse(readFileSync(first, 'utf8'))
  expect(kept.messages).toEqual(conversation.messages)
  expect(kept).not.toHaveProperty('archivedAt')

  rmSync(second, { recursive: true })
  await row(page, 'Launch').focus()
  await page.keyboard.press('Delete')
  await answer('Delete')
  await expect.poll(() => titles(page)).toEqual([])
  expect(JSON.parse(readFileSync(first, 'utf8')).archivedWorkspace.tab.title).toBe('New Chat 1')
})
