import { app, type BrowserWindow, type WebContents } from 'electron'
import { userDataPath } from '../base/app-paths.ts'
import { writeFileAtomically } from '../base/atomic-write.ts'
import { askInPause } from './typing-pause.ts'
import { ABORTED_LOAD } from './window-diagnostics.ts'

interface PageEnd {
  reason: string
  exitCode: number
}

/** The file's path, or nothing when it could not be written. */
async function saveCrashReport(end: PageEnd): Promise<string | undefined> {
  const file = userDataPath('renderer-crash.json')
  const report = { time: new Date().toISOString(), version: app.getVersion(), ...end }
  console.error('[renderer-crash]', report)
  try {
    await writeFileAtomically(file, JSON.stringify(report, null, 2))
    return file
  } catch (error) {
    console.error('Failed to save renderer crash report', error)
    return undefined
  }
}

/** Pages whose process was ended so that they load anew. */
const ended = new WeakSet<WebContents>()

/** Ends a page that no longer answers, and loads it again. */
export function loadAnew(page: WebContents): void {
  ended.add(page)
  page.forcefullyCrashRenderer()
}

/** Offers to load the page again when its process has ended under the user's hands. */
export function offerReloadAfterCrash(window: BrowserWindow, beforeReload: () => void): void {
  const page = window.webContents
  let recovering = false

  const recover = async (end: PageEnd) => {
    if (recovering) return
    recovering = true
    try {
      const reportPath = await saveCrashReport(end)
      if (window.isDestroyed()) return
      const response = await askInPause(window, {
        type: 'error',
        title: 'Corvana',
        message: 'The page is unavailable',
        detail: [
          `Reason: ${end.reason} (${end.exitCode})`,
          'Reload to restore saved content. Unsaved changes may be lost.',
          ...(reportPath ? [`Diagnostic report: ${reportPath}`] : []),
        ].join('\n'),
        buttons: ['Reload', 'Later'],
        defaultId: 0,
        cancelId: 1,
      })
      if (response !== 0 || window.isDestroyed()) return
      beforeReload()
      page.reload()
    } catch (error) {
      console.error('Renderer recovery failed', error)
    } finally {
      recovering = false
    }
  }

  page.on('render-process-gone', (_event, { reason, exitCode }) => {
    if (ended.delete(page)) {
      beforeReload()
      page.reload()
    } else if (reason !== 'clean-exit') recover({ reason, exitCode })
  })
  page.on('did-fail-load', (_event, code, _description, _url, isMainFrame) => {
    // While developing, a page that fails to load is being worked on.
    if (app.isPackaged && isMainFrame && code !== ABORTED_LOAD) {
      recover({ reason: 'load-failed', exitCode: code })
    }
  })
}
