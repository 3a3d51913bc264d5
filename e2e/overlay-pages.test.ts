import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type {} from '../src/shared/bridge-api.ts'
import { type Application, startApplication } from './support/application.ts'
import { makeHome } from './support/project.ts'

/** The pages of the small windows over the main one, used as a person uses them. One application serves all tests. */

let application: Application
let page: Page
let project: string
beforeAll(async () => {
  const home = makeHome()
  project = path.join(home, 'birds')
  const files = { 'crow.bin': 'x', 'crow.pdf': 'x', 'notes/raven.md': 'x', 'notes/rook.md': 'x' }
  // They are there before anybody asks for them, as for a user.
  const env = { CORVANA_E2E_ON_DEMAND: '' }
  application = startApplication({ content: { files }, env, home, project })
  await application.hearRequests()
  page = await application.window()
  await page.getByRole('button', { name: 'Create New' }).waitFor()
})
afterAll(() => application.dispose())

const shown = (view: string) =>
  expect.poll(() =>
    application.main(
      ({ BrowserWindow }, view) =>
        BrowserWindow.getAllWindows().some(one => one.webContents.getURL().includes(view) && one.isVisible()),
      view,
    ),
  )

/** Everything that the main window is told through one member of the bridge. */
async function hear(
  member:
    | 'onAgentReadinessDialogAction'
    | 'onImportFileDialogComplete'
    | 'onNewWorkspaceCreated'
    | 'onWorkspaceContextMenuAction',
): Promise<() => Promise<unknown[]>> {
  const heard = await page.evaluateHandle(member => {
    const heard: unknown[] = []
    window.browser[member]((payload: unknown) => heard.push(payload))
    return heard
  }, member)
  return () => heard.evaluate(heard => heard)
}

test('a confirmation says what will happen, and takes one answer', async () => {
  const view = 'native-workspace-close-dialog'
  const ask = (isUnasked: boolean) =>
    page.evaluate(
      isUnasked =>
        window.browser.openWorkspaceCloseDialog({
          isUnasked,
          kind: 'file',
          tabKind: 'document',
          title: 'Plan.md',
        }),
      isUnasked,
    )
  const dialog = await application.window(view)
  for (const [key, answer, isUnasked = false] of [
    ['Escape', 'cancel'],
    ['Enter', 'cancel'],
    ['Tab Enter', 'delete'],
    // The user was writing something else.
    ['a Space Enter Tab Tab Enter', 'delete', true],
    ['Escape', 'cancel', true],
  ] as const) {
    const answered = ask(isUnasked)
    await shown(view).toBe(true)
    await dialog.getByText('This note will be moved to the Trash.').waitFor()
    await dialog.locator(isUnasked ? '[role="alertdialog"]:focus' : 'button:focus').waitFor()
    for (const one of key.split(' ')) await dialog.keyboard.press(one)
    expect(await answered).toBe(answer)
    await shown(view).toBe(false)
  }
})

test('the context menu works from the keyboard, and a newer one replaces it', async () => {
  const view = 'native-workspace-context-menu'
  const chosen = await hear('onWorkspaceContextMenuAction')
  const file = { kind: 'file', path: '/p/a.md', name: 'a.md', canCopy: true, pinned: false }
  const openFor = (entry: unknown) =>
    page.evaluate(entry => window.browser.openWorkspaceContextMenu({ entry, x: 300, y: 200 }), entry)
  const menu = await application.window(view)

  await openFor(file)
  await shown(view).toBe(true)
  await openFor({ kind: 'tab-group', id: 'g', name: 'Trip', pinned: false })
  await menu.getByRole('menuitem', { name: 'Delete Group' }).waitFor()
  expect(await menu.getByRole('menu').count()).toBe(1)
  // The window was fitted to the whole menu.
  const roomBelow = async () => {
    const { height, y } = (await menu.getByRole('menu').boundingBox())!
    return (await menu.evaluate(() => window.innerHeight)) - y - height
  }
  await expect.poll(roomBelow).toBeGreaterThan(0)
  await menu.keyboard.press('Escape')
  await shown(view).toBe(false)

  await openFor(file)
  await shown(view).toBe(true)
  await menu.getByRole('menu').and(menu.locator(':focus')).waitFor()
  for (const name of ['Open in new task', 'Pin']) {
    await menu.keyboard.press('ArrowDown')
    await menu.locator(':focus', { hasText: name }).waitFor()
  }
  await menu.keyboard.press('Enter')
  await expect.poll(chosen).toEqual([{ action: { kind: 'pin' }, entry: file }])
  await shown(view).toBe(false)

  // Its window reaches further than the menu: a click there closes it, a right-click is meant for what lies below.
  const clicked = await page.evaluateHandle(() => {
    const places: number[][] = []
    window.addEventListener('contextmenu', ({ clientX, clientY }) => places.push([clientX, clientY]))
    return places
  })
  for (const button of ['left', 'right'] as const) {
    await openFor(file)
    await shown(view).toBe(true)
    await menu.getByRole('menu').click({ button: 'right', position: { x: 80, y: 2 } })
    await shown(view).toBe(true)
    await menu.mouse.click(20, 30, { button })
    await shown(view).toBe(false)
  }
  await expect.poll(() => clicked.evaluate(places => places)).toEqual([[300 - 56 + 20, 200 - 56 + 30]])
})

test('files of the project are found and handed over', async () => {
  const view = 'native-import-file-dialog'
  const imported = await hear('onImportFileDialogComplete')
  void page.evaluate(() => window.browser.openImportFileDialog({ projectId: 'p', groupId: 'g' }))
  const dialog = await application.window(view)
  await shown(view).toBe(true)
  const rows = dialog.getByRole('treeitem')
  await expect.poll(() => rows.allInnerTexts()).toEqual(['notes', 'crow.pdf'])
  await rows.first().click()
  const confirm = dialog.getByRole('button', { exact: true, name: 'Import' })
  expect(await confirm.isDisabled()).toBe(true)

  await dialog.getByRole('searchbox').fill('r')
  await expect.poll(() => rows.allInnerTexts()).toEqual(['notes', 'raven.md', 'rook.md', 'crow.pdf'])
  await dialog.getByRole('tree').focus()
  for (const key of ['Home', 'ArrowDown', 'Shift+ArrowDown']) await dialog.keyboard.press(key)
  await confirm.click()
  await expect.poll(imported).toEqual([
    {
      groupId: 'g',
      projectId: 'p',
      kind: 'workspace-file',
      filePaths: [path.join(project, 'notes/raven.md'), path.join(project, 'notes/rook.md')],
    },
  ])
  await shown(view).toBe(false)
})

test('the agent set-up follows its owner and hands back what the user chooses', async () => {
  const view = 'native-agent-readiness-dialog'
  const actions = await hear('onAgentReadinessDialogAction')
  const request = { ownerId: 'chat', driverId: 'codex', canConfigure: true } as const
  await page.evaluate(
    request => window.browser.openAgentReadinessDialog({ ...request, state: 'loginRequired' }),
    request,
  )
  const dialog = await application.window(view)
  await dialog.getByRole('heading', { name: 'Codex · Sign in to continue' }).waitFor()
  await shown(view).toBe(true)
  // The end of a sentence that the user was writing when it came chooses nothing.
  await dialog.locator('[role="alertdialog"]:focus').waitFor()
  for (const key of ['a', 'Space', 'Enter', 'Tab', 'Tab', 'Enter']) await dialog.keyboard.press(key)
  await expect.poll(actions).toEqual([{ ownerId: 'chat', action: 'login' }])
  await page.evaluate(
    request => window.browser.updateAgentReadinessDialog({ ...request, state: 'checking' }),
    request,
  )
  await expect.poll(() => dialog.getByRole('button', { name: 'Check again' }).isDisabled()).toBe(true)
  await dialog.keyboard.press('Escape')
  await expect.poll(actions).toHaveLength(2)
  await shown(view).toBe(false)
})

test('a window whose page fails can be closed, and works the next time', async () => {
  const view = 'native-workspace-close-dialog'
  const dialog = await application.window(view)
  await dialog.waitForFunction(() => document.body.style.backgroundColor === 'transparent')
  // A question of an unknown kind can't be drawn. The main process lets none through, so it comes from inside.
  await application.main(({ BrowserWindow }) => {
    const window = BrowserWindow.getAllWindows().find(one =>
      one.webContents.getURL().includes('native-workspace-close-dialog'),
    )
    window?.webContents.send('workspace-close-dialog:request', { kind: 'none', title: '' })
  })
  const close = dialog.getByRole('button', { name: 'Close' })
  await close.waitFor()
  const answered = page.evaluate(() =>
    window.browser.openWorkspaceCloseDialog({ kind: 'clear-all', title: '' }),
  )
  await shown(view).toBe(true)
  await close.click()
  expect(await answered).toBe('cancel')
  await close.waitFor({ state: 'detached' })

  const again = page.evaluate(() => window.browser.openWorkspaceCloseDialog({ kind: 'clear-all', title: '' }))
  await dialog.getByRole('button', { name: 'Clear all' }).click()
  expect(await again).toBe('delete')
})

test('an overlay page loads little script', async () => {
  for (const view of ['native-workspace-context-menu', 'native-new-workspace-dialog']) {
    const overlay = await application.window(view)
    await overlay.waitForLoadState('networkidle')
    const scripts = await overlay.evaluate(() =>
      performance
        .getEntriesByType('resource')
        .map(entry => entry.name)
        .filter(name => name.endsWith('.js')),
    )
    expect(scripts.length).toBeGreaterThan(1)
    const dist = path.resolve(
      fileURLToPath(new URL('..', import.meta.url)),
      process.env.CORVANA_DIST || 'dist',
    )
    const compressed = scripts
      .map(name => readFileSync(path.join(dist, 'renderer/assets', path.basename(new URL(name).pathname))))
      .reduce((sum, script) => sum + gzipSync(script).length, 0)
    expect(compressed, view).toBeLessThan(300 * 1024)
  }
})

test('a workspace is created with a name and a folder, once', async () => {
  const view = 'native-new-workspace-dialog'
  const created = await hear('onNewWorkspaceCreated')
  const folder = path.join(application.home, 'ravens')
  mkdirSync(folder)
  await application.main(({ dialog }, chosen) => {
    dialog.showOpenDialog = async () => ({ canceled: false, filePaths: [chosen] })
  }, folder)
  void page.evaluate(() => window.browser.openNewWorkspaceDialog())
  const dialog = await application.window(view)
  await shown(view).toBe(true)
  await dialog.getByRole('button', { name: 'Add folder' }).click()
  await dialog.getByText('Your work will live in').waitFor()
  const name = dialog.getByRole('textbox', { name: 'Workspace name' })
  await name.fill(' Ravens ')
  await name.evaluate(input => {
    const { form } = input as HTMLInputElement
    form?.requestSubmit()
    form?.requestSubmit()
  })
  await expect.poll(created).toEqual([{ name: 'Ravens', rootPath: folder }])
  await shown(view).toBe(false)

  // The next one starts empty, and a failure is said.
  void page.evaluate(() => window.browser.openNewWorkspaceDialog())
  await shown(view).toBe(true)
  await expect.poll(() => name.inputValue()).toBe('')
  mkdirSync(path.join(folder, '.corvana/inside'), { recursive: true })
  await application.main(
    ({ dialog }, chosen) => {
      dialog.showOpenDialog = async () => ({ canceled: false, filePaths: [chosen] })
    },
    path.join(folder, '.corvana/inside'),
  )
  await dialog.getByRole('button', { name: 'Add folder' }).click()
  await dialog.getByText('Your work will live in').waitFor()
  await dialog.getByRole('button', { name: 'Create workspace' }).click()
  await dialog.getByRole('alert').waitFor()
  expect(await created()).toHaveLength(1)

  // Its window is gone when the folder turns out to be of no use: the main window says so.
  const foreign = path.join(application.home, 'foreign')
  mkdirSync(path.join(foreign, '.corvana'), { recursive: true })
  writeFileSync(path.join(foreign, '.corvana/other.json'), '{}')
  await application.main(({ dialog }, chosen) => {
    dialog.showOpenDialog = async () => ({ canceled: false, filePaths: [chosen] })
  }, foreign)
  await dialog.getByRole('button', { name: 'Clear selected folder' }).click()
  await dialog.getByRole('button', { name: 'Add folder' }).click()
  await dialog.getByText('Your work will live in').waitFor()
  await dialog.getByRole('button', { name: 'Create workspace' }).click()
  await page.getByRole('alertdialog', { name: 'Could not open workspace' }).waitFor()
})
