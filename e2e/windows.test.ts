import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type {} from '../src/shared/bridge-api.ts'
import { type Application, startApplication } from './support/application.ts'
import { hangMainPage } from './support/hang.ts'
import { makeHome } from './support/project.ts'

/** The windows as the main process keeps them. One application serves all tests; the last two end it. */

let application: Application
let page: Page
let project: string
beforeAll(async () => {
  const home = makeHome()
  project = path.join(home, 'project')
  application = startApplication({ home, project })
  page = await application.window()
  await page.getByRole('button', { name: 'Create New' }).waitFor()
})
afterAll(() => application.dispose())

/** The window that shows the given view, as the main process sees it; the main window without one. */
const windowState = (view = '') =>
  application.main(({ BrowserWindow }, view) => {
    const window = BrowserWindow.getAllWindows().find(
      one =>
        (new URL(one.webContents.getURL() || 'about:blank').searchParams.get('corvanaView') ?? '') === view,
    )
    return window && { visible: window.isVisible(), focused: window.isFocused(), bounds: window.getBounds() }
  }, view)

/** The History menu as it reads, and the items that can be chosen. */
const historyMenu = () =>
  application.main(({ Menu }) =>
    Menu.getApplicationMenu()
      ?.items.find(item => item.label === 'History')
      ?.submenu?.items.filter(item => item.type !== 'separator')
      .map(item => `${item.label}${item.enabled ? '' : ' (off)'}`),
  )

/** Everything that the page is told through one member of the bridge, in order. */
async function hear(
  member: 'onWorkspaceHistoryRestore' | 'onWorkspaceShortcut',
): Promise<() => Promise<unknown[]>> {
  const heard = await page.evaluateHandle(member => {
    const heard: unknown[] = []
    window.browser[member](payload => heard.push(payload))
    return heard
  }, member)
  return () => heard.evaluate(heard => heard)
}

/** What can't be pressed because a press there moves the window. */
const moversOfTheWindow = () =>
  page.evaluate(() => {
    // The desktop adds up the strips in the page's order, whatever lies on top, and the last word counts.
    const areas = [...document.querySelectorAll<HTMLElement>('body *')].flatMap(element => {
      const { appRegion, visibility } = getComputedStyle(element) as CSSStyleDeclaration & {
        appRegion: string
      }
      if (appRegion === 'none' || visibility !== 'visible') return []
      return [{ area: element.getBoundingClientRect(), moves: appRegion === 'drag' }]
    })
    if (!areas.some(({ moves }) => moves)) return ['There is no strip at all.']
    return [...document.querySelectorAll<HTMLElement>('a, button, input, [role=separator]')].flatMap(
      element => {
        const { height, left, top, width } = element.getBoundingClientRect()
        const [x, y] = [left + width / 2, top + height / 2]
        const isOnTop = element.contains(document.elementFromPoint(x, y))
        const last = areas.findLast(
          ({ area }) => x >= area.left && x < area.right && y >= area.top && y < area.bottom,
        )
        return isOnTop && last?.moves ? [element.ariaLabel || element.textContent] : []
      },
    )
  })

test('a press on a button never moves the window', async () => {
  await page.getByPlaceholder('Enter URL or search...').waitFor()
  await page.getByRole('button', { name: 'Close', exact: true }).waitFor()
  await expect.poll(moversOfTheWindow).toEqual([])
  await page.getByRole('button', { name: 'Toggle sidebar' }).click()
  await expect.poll(moversOfTheWindow).toEqual([])
  await page.getByRole('button', { name: 'Toggle sidebar' }).click()
})

test('the History menu offers the closed Tasks, and the shortcut the newest', async () => {
  await expect
    .poll(historyMenu)
    .toEqual(['Reopen Closed Task (off)', 'Recently Closed (off)', 'No recently closed Tasks (off)'])
  const restored = await hear('onWorkspaceHistoryRestore')
  const shortcuts = await hear('onWorkspaceShortcut')
  await page.evaluate(async () => {
    await window.browser.setWorkspaceHistory([
      { id: 'b', title: `  ${'Plan '.repeat(40)}` },
      { id: 'a', title: 'Notes' },
    ])
    // One too many: the whole list is refused.
    await window.browser.setWorkspaceHistory(Array.from({ length: 21 }, () => ({ id: 'x', title: 'x' })))
  })
  await expect
    .poll(historyMenu)
    .toEqual(['Reopen Closed Task', 'Recently Closed (off)', 'Plan '.repeat(40).slice(0, 120), 'Notes'])
  await application.main(({ Menu }) => {
    const history = Menu.getApplicationMenu()?.items.find(item => item.label === 'History')
    history?.submenu?.items.find(item => item.label === 'Notes')?.click()
  })
  await expect.poll(restored).toEqual(['a'])
  await page.keyboard.press('Control+Shift+T')
  await expect.poll(shortcuts).toEqual(['reopen-closed-tab'])
  expect(await restored()).toEqual(['a'])
})

/** Ends the page's process. The command itself never gets an answer. */
async function crash(victim: Page): Promise<void> {
  const devTools = await victim.context().newCDPSession(victim)
  devTools.send('Page.crash').catch(() => {})
}

test('every caller of a confirmation gets an answer', async () => {
  const ask = (title: string) =>
    page.evaluate(title => window.browser.openWorkspaceCloseDialog({ kind: 'file', title }), title)
  // In one turn: the second comes before the first is shown.
  const both = await page.evaluateHandle(() =>
    ['first', 'second'].map(title => window.browser.openWorkspaceCloseDialog({ kind: 'file', title })),
  )
  expect(await both.evaluate(([first]) => first)).toBe('cancel')
  const view = 'native-workspace-close-dialog'
  await expect.poll(() => windowState(view)).toMatchObject({ visible: true })
  expect(await ask('while another is shown')).toBe('cancel')
  const dialog = await application.window(view)
  expect(await dialog.evaluate(() => window.browser.getWorkspaceCloseDialogRequest())).toEqual({
    kind: 'file',
    title: 'second',
  })
  await crash(dialog)
  expect(await both.evaluate(([, second]) => second)).toBe('cancel')
})

test('the context menu opens at the pointer for its own height, and only the newest one', async () => {
  const menus = await page.evaluateHandle(() => {
    const heard: unknown[] = []
    window.browser.onWorkspaceContextMenuOpen(({ entry }) => heard.push(entry))
    window.browser.onWorkspaceContextMenuClose(() => heard.push('closed'))
    window.browser.onWorkspaceContextMenuAction(({ action }) => heard.push(action))
    return heard
  })
  const view = 'native-workspace-context-menu'
  const group = { kind: 'tab-group', id: 'g', name: 'Trip', pinned: false }
  await page.evaluate(group => {
    window.browser.openWorkspaceContextMenu({ entry: null, x: 10, y: 10 })
    window.browser.openWorkspaceContextMenu({ entry: group, x: 300, y: 200 })
  }, group)
  await expect.poll(() => windowState(view)).toMatchObject({ visible: true })
  const menu = await application.window(view)
  const owner = (await windowState())?.bounds ?? { x: 0, y: 0 }
  await expect
    .poll(async () => {
      const { height } = (await menu.getByRole('menu').boundingBox())!
      const bounds = (await windowState(view))?.bounds
      return { ...bounds, height: bounds!.height - Math.ceil(height) }
    })
    .toEqual({ x: owner.x + 300 - 56, y: owner.y + 200 - 56, width: 340, height: 120 })
  await menu.getByRole('menuitem', { name: 'Ungroup' }).click()
  await expect.poll(() => menus.evaluate(heard => heard)).toEqual([group, 'closed', { kind: 'ungroup' }])
  await expect.poll(() => windowState(view)).toMatchObject({ visible: false })
})

test('a link opens as a Task or with its own program, and the window stays on its page', async () => {
  await application.hearRequests()
  const address = page.url()
  for (const url of [
    'file:///etc/passwd',
    'steam://run/1',
    'https://example.com/a',
    'mailto:ann@example.com',
  ]) {
    await page.evaluate(url => {
      document.querySelector('#link')?.remove()
      document.body.insertAdjacentHTML(
        'beforeend',
        `<a id="link" href="${url}" target="_blank" style="position:fixed;top:0;z-index:9999">Link</a>`,
      )
    }, url)
    await page.click('#link')
  }
  await page.evaluate(() => {
    window.location.href = 'https://example.com/b'
  })
  await expect
    .poll(() => application.main(({ recorded }) => recorded.external))
    .toEqual(['mailto:ann@example.com'])
  await page.getByRole('treeitem', { name: /example\.com/ }).waitFor()
  expect(await page.evaluate(() => window.browser.getFullscreen())).toBe(false)
  expect(page.url()).toBe(address)
})

test('a dialog that creates a workspace stays until that is done', async () => {
  await page.evaluate(() => void window.browser.openNewWorkspaceDialog())
  const view = 'native-new-workspace-dialog'
  const dialog = await application.window(view)
  await expect.poll(() => windowState(view)).toMatchObject({ focused: true, visible: true })
  await dialog.evaluate(async () => {
    window.browser.setNewWorkspaceDialogBusy(true)
    // Its answer tells that the message before it has arrived, too.
    await window.browser.resizeNewWorkspaceDialog(400)
  })
  await application.main(({ BrowserWindow }) => BrowserWindow.getFocusedWindow()?.close())
  await dialog.evaluate(() => window.browser.closeNewWorkspaceDialog())
  expect(await windowState(view)).toMatchObject({ visible: true })
  await dialog.evaluate(async () => {
    window.browser.setNewWorkspaceDialogBusy(false)
    await window.browser.closeNewWorkspaceDialog()
  })
  expect(await windowState(view)).toMatchObject({ visible: false })
})

test('the import dialog hands over files of the project alone', async () => {
  for (const file of ['a.md', 'b.canvas', '../outside.md']) writeFileSync(path.join(project, file), '')
  const results = await page.evaluateHandle(() => {
    const heard: unknown[] = []
    window.browser.onImportFileDialogComplete(result => heard.push(result))
    return heard
  })
  await page.evaluate(() => window.browser.openImportFileDialog({ projectId: 'proj_1', groupId: 'group_1' }))
  const view = 'native-import-file-dialog'
  const dialog = await application.window(view)
  const choose = (filePaths: string[]) =>
    dialog.evaluate(
      filePaths => window.browser.completeImportFileDialog({ kind: 'workspace-file', filePaths }),
      filePaths,
    )
  const [a, b, outside] = ['a.md', 'b.canvas', '../outside.md'].map(file => path.resolve(project, file)) as [
    string,
    string,
    string,
  ]
  await choose([outside])
  expect(await windowState(view)).toMatchObject({ visible: true })
  await choose([a, outside, b])
  expect(await windowState(view)).toMatchObject({ visible: false })
  await expect
    .poll(() => results.evaluate(heard => heard))
    .toEqual([{ projectId: 'proj_1', groupId: 'group_1', kind: 'workspace-file', filePaths: [a, b] }])
})

test('a page that refuses to go is asked about, and stays', async () => {
  await page.evaluate(() => {
    window.addEventListener('beforeunload', event => event.preventDefault())
  })
  // The browser asks only for pages that were used.
  await page.mouse.click(5, 5)
  const answerWith = (answer: number) =>
    application.main(({ dialog }, answer) => {
      dialog.showMessageBoxSync = () => {
        Object.assign(globalThis, { isAsked: true })
        return answer
      }
    }, answer)

  await answerWith(0)
  await application.main(({ app }) => app.quit())
  await expect.poll(() => application.main(() => 'isAsked' in globalThis)).toBe(true)
  await new Promise(resolve => setTimeout(resolve, 500))
  expect(await windowState()).toMatchObject({ visible: true })
  // No longer quitting: the overlay windows work as before.
  const asked = page.evaluate(() => window.browser.openWorkspaceCloseDialog({ kind: 'file', title: 'a.md' }))
  const dialog = await application.window('native-workspace-close-dialog')
  await expect.poll(() => windowState('native-workspace-close-dialog')).toMatchObject({ visible: true })
  await dialog.evaluate(() => window.browser.completeWorkspaceCloseDialog('delete'))
  expect(await asked).toBe('delete')

  await answerWith(1)
  expect(await application.quit()).toBe(0)
})

test('a crashed page comes back with what was saved, and leaves a report', async () => {
  await application.quit()
  application = startApplication({ home: application.home })
  page = await application.window()
  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { name: 'New Chat' }).click()
  const record = path.join(project, '.corvana/workspace.json')
  await expect.poll(() => readFileSync(record, 'utf8')).toContain('New Chat 1')
  const question = 'native-workspace-close-dialog'
  await page.evaluate(() => void window.browser.openWorkspaceCloseDialog({ kind: 'clear-all', title: '' }))
  await expect.poll(() => windowState(question)).toMatchObject({ visible: true })
  // Only now: a busy machine may take the page for one that hangs while it starts.
  await application.main(({ dialog }) => {
    const asked: unknown[] = []
    Object.assign(globalThis, { asked })
    dialog.showMessageBox = (async (...args: unknown[]) => {
      asked.push(args.at(-1))
      return { response: 0, checkboxChecked: false }
    }) as typeof dialog.showMessageBox
  })
  await crash(page)
  const report = path.join(application.userData, 'renderer-crash.json')
  const asked = () => application.main(() => (globalThis as unknown as { asked: object[] }).asked)
  await expect.poll(asked).toHaveLength(1)
  expect((await asked())[0]).toMatchObject({
    message: 'The page is unavailable',
    detail: expect.stringContaining(report),
    buttons: ['Reload', 'Later'],
  })
  expect(JSON.parse(readFileSync(report, 'utf8'))).toEqual({
    time: expect.stringMatching(/^\d{4}-/),
    version: expect.any(String),
    reason: expect.any(String),
    exitCode: expect.any(Number),
  })
  // The driver gives up on a page that has crashed, so the main process asks.
  const text = () =>
    application.main(({ BrowserWindow }) =>
      BrowserWindow.getAllWindows()[0]?.webContents.executeJavaScript('document.body.innerText'),
    )
  await expect.poll(text).toContain('New Chat 1')
  // Nobody would hear the answer to what the page had asked.
  await expect.poll(async () => (await windowState(question))?.visible).not.toBe(true)
})

test('a page that hangs is loaded anew without its Task, and holds up no quit', async () => {
  await application.quit()
  application = startApplication({ home: application.home })
  page = await application.window()
  const shownId = () =>
    JSON.parse(readFileSync(path.join(project, '.corvana/workspace.json'), 'utf8')).activeTabId
  const before = shownId()
  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { name: 'New Chat' }).click()
  await expect.poll(shownId).not.toBe(before)
  const title = await page.locator('[role=treeitem][aria-selected=true]').getAttribute('aria-label')
  // Only now, as above.
  await application.main(({ dialog }) => {
    dialog.showMessageBox = (async () => ({ response: 1, checkboxChecked: false })) as never
  })
  await hangMainPage(application)
  // The driver gives up on a page that has crashed, so the main process asks.
  const text = () =>
    application.main(({ BrowserWindow }) =>
      BrowserWindow.getAllWindows()[0]?.webContents.executeJavaScript('document.body.innerText'),
    )
  await expect.poll(() => text().catch(() => ''), { timeout: 40_000 }).toContain(`“${title}” isn't open`)
  // It answers yet as the quit begins.
  await hangMainPage(application, 'beforeunload')
  expect(await application.quit()).toBe(0)
})
