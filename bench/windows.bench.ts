/*
 * Times five small windows of the application, from the request in the main window's page to the
 * `show` event in the main process. The windows are made ahead, so first their pages must have
 * finished loading. Then each is asked for five times, closed again after each showing, and its
 * median is held against one limit.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import type {} from '../src/shared/bridge-api.ts'
import { within } from './figures.ts'

const LIMIT_MS = 200
const RUNS = 5

/** How the main window's page asks for each window. */
const REQUESTS: Record<string, () => void> = {
  'native-workspace-context-menu': () =>
    void window.browser.openWorkspaceContextMenu({ entry: null, x: 300, y: 300 }),
  'native-workspace-close-dialog': () =>
    void window.browser.openWorkspaceCloseDialog({ kind: 'clear-all', title: '' }),
  'native-new-workspace-dialog': () => void window.browser.openNewWorkspaceDialog(),
  'native-import-file-dialog': () => void window.browser.openImportFileDialog({ projectId: 'p' }),
  'native-agent-readiness-dialog': () =>
    void window.browser.openAgentReadinessDialog({
      ownerId: 'bench',
      driverId: 'codex',
      state: 'checking',
      canConfigure: false,
    }),
}

/** When the window next appears, and hides it again a moment later. */
function nextShow(application: Application, view: string): Promise<number> {
  return application.main(({ BrowserWindow }, view) => {
    const window = BrowserWindow.getAllWindows().find(one => one.webContents.getURL().includes(view))
    if (!window) throw new Error(`${view} wasn't made ahead.`)
    return new Promise<number>(resolve =>
      window.once('show', () => {
        resolve(Date.now())
        setTimeout(() => window.close(), 50)
      }),
    )
  }, view)
}

it('shows the small windows as soon as they are asked for', async () => {
  const application = startApplication()
  try {
    await application.hearRequests()
    const page = await application.window()
    await page.getByRole('region', { name: 'Home' }).waitFor()
    for (const view of Object.keys(REQUESTS))
      await (await application.window(view)).waitForLoadState('networkidle')

    for (const [view, request] of Object.entries(REQUESTS)) {
      const times: number[] = []
      for (let run = 0; run < RUNS; run++) {
        // The window closes 50 ms after it shows. This longer pause keeps that closing out of the
        // next round.
        await sleep(200)
        // Not awaited here: the promise resolves only once the window shows, which the request
        // below brings about.
        const shown = nextShow(application, view)
        // The request is sent as source text, so the functions in `REQUESTS` can use only what the
        // page itself has, and no variables from here. The last expression, `asked`, is what comes
        // back.
        const asked = await page.evaluate(`const asked = Date.now(); (${request})(); asked`)
        times.push((await shown) - Number(asked))
      }
      times.sort((a, b) => a - b)
      within(view, times[Math.floor(RUNS / 2)]!, LIMIT_MS)
    }
  } finally {
    await application.dispose()
  }
})
