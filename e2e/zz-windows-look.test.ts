/*
 * Starts the application on a demo project and walks through its dialogs and context menu, saving
 * a picture of each and logging its window's state. Each step opens a view through
 * `window.browser` in the main page, then `shot` waits for that view's window, pictures it and
 * returns its page for the key presses that follow. Nothing is asserted, so the test fails only
 * when a step throws or times out.
 */
import { test } from 'vitest'
import type {} from '../src/shared/bridge-api.ts'
import { startApplication } from './support/application.ts'

test('look', async () => {
  const application = startApplication({ project: '/tmp/controls/demo' })
  try {
    const page = await application.window()
    await page.waitForLoadState()
    await new Promise(r => setTimeout(r, 1500))
    console.log('started', performance.now(), application.output)
    const shot = async (view: string, name: string) => {
      const w = await application.window(view)
      // Polls for up to 60 × 100 ms, about 6 s. A window that never shows doesn't end the run: it
      // is pictured and logged as it is.
      for (let i = 0; i < 60; i++) {
        await new Promise(r => setTimeout(r, 100))
        if (await application.main(({ BrowserWindow }, view) => BrowserWindow.getAllWindows().some(one => one.webContents.getURL().includes(view) && one.isVisible()), view)) break
      }
      await new Promise(r => setTimeout(r, 300))
      const errors: string[] = []
      await w.screenshot({ path: `/tmp/controls/w-${name}.png` })
      const b = await application.main(({ BrowserWindow }, view) => {
        const one = BrowserWindow.getAllWindows().find(one => one.webContents.getURL().includes(view))
        return one && { v: one.isVisible(), f: one.isFocused(), b: one.getBounds() }
      }, view)
      console.log(
        name,
        JSON.stringify(b),
        await w.evaluate(() => document.activeElement?.outerHTML.slice(0, 120)),
        errors,
      )
      return w
    }
    // Not awaited, so the picture and the Escape below go ahead even if this call stays pending
    // while the dialog is open.
    void page.evaluate(() =>
      window.browser.openWorkspaceCloseDialog({
        kind: 'file',
        title: 'Quarterly review.md',
        tabKind: 'document',
      }),
    )
    const close = await shot('native-workspace-close-dialog', 'close')
    await close.keyboard.press('Escape')
    await page.evaluate(() =>
      window.browser.openAgentReadinessDialog({
        ownerId: 'a',
        driverId: 'claude-code',
        state: 'notInstalled',
        canConfigure: true,
      }),
    )
    await shot('native-agent-readiness-dialog', 'agent')
    // Same owner and driver as the open call, with only `state` changed, to picture the dialog
    // after an update.
    await page.evaluate(() =>
      window.browser.updateAgentReadinessDialog({
        ownerId: 'a',
        driverId: 'claude-code',
        state: 'loggingIn',
        canConfigure: true,
      }),
    )
    const agent = await shot('native-agent-readiness-dialog', 'agent2')
    await agent.keyboard.press('Escape')
    await page.evaluate(() =>
      window.browser.openWorkspaceContextMenu({
        x: 300,
        y: 200,
        entry: { kind: 'tab-group', id: 'g', name: 'x', pinned: false },
      }),
    )
    const menu = await shot('native-workspace-context-menu', 'menu')
    await menu.keyboard.press('ArrowUp')
    // The menu is still visible, so the poll ends on its first pass and the picture follows after
    // about 100 + 300 ms.
    await shot('native-workspace-context-menu', 'menu2')
    await menu.keyboard.press('Escape')
    void page.evaluate(() => window.browser.openNewWorkspaceDialog())
    const create = await shot('native-new-workspace-dialog', 'create')
    // Must come before the click: the folder picker then answers at once with this path instead of
    // waiting for a person.
    await application.main(({ dialog }) => {
      dialog.showOpenDialog = async () => ({
        canceled: false,
        filePaths: ['/home/ada/Documents/Research on birds/2026'],
      })
    })
    await create.getByRole('button', { name: 'Add folder' }).click()
    await shot('native-new-workspace-dialog', 'create2')
    await create.keyboard.press('Escape')
    void page.evaluate(() => window.browser.openImportFileDialog({ projectId: 'p', groupTitle: 'Research' }))
    await shot('native-import-file-dialog', 'import')
    console.log(application.output)
  } finally {
    await application.dispose()
  }
})
