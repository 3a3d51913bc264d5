/*
 * Connects a window's page and the app's process events to a `RendererDiagnostics` log that writes
 * to one file in the user data folder. Page events become records, and process memory is sampled
 * beside them. Sampling alone never causes a write: the samples wait in memory until a record of
 * something wrong schedules one.
 */
import { app, type BrowserWindow } from 'electron'
import { userDataPath } from '../base/app-paths.ts'
import { writeFileAtomically } from '../base/atomic-write.ts'
import { finishBeforeExit } from '../base/unfinished-work.ts'
import { RendererDiagnostics } from './renderer-diagnostics.ts'
import { consoleErrorEvent, showsErrorScreen } from './renderer-events.ts'

const SAMPLE_INTERVAL_MS = 30_000
/** A load that another one replaced; nothing went wrong. */
export const ABORTED_LOAD = -3

/** Records what goes wrong with the window's page, from its creation to its end. */
export function recordWindowDiagnostics(window: BrowserWindow, onErrorScreen: () => void): void {
  const page = window.webContents
  const diagnostics = new RendererDiagnostics({
    version: app.getVersion(),
    platform: process.platform,
    write: content => writeFileAtomically(userDataPath('renderer-diagnostics.json'), content),
  })
  const sample = () =>
    diagnostics.sample(app.getAppMetrics().map(({ pid, type, memory }) => ({ pid, type, memory })))
  const childGone = (_event: unknown, { type, reason, exitCode }: Electron.Details) =>
    diagnostics.record({ kind: 'child-process-gone', type, reason, exitCode })

  // The first sample is taken at once, as the interval brings its own only after 30 seconds. Ten
  // are kept, which reach back about four and a half minutes, or less when a hang adds extra ones.
  sample()
  const sampling = setInterval(sample, SAMPLE_INTERVAL_MS)
  sampling.unref()
  // This listener sits on the app, which outlives the window, so it has to be removed on close.
  app.on('child-process-gone', childGone)

  page.on('unresponsive', () => {
    sample()
    diagnostics.record({ kind: 'unresponsive' })
  })
  page.on('responsive', () => diagnostics.record({ kind: 'responsive' }))
  page.on('render-process-gone', (_event, { reason, exitCode }) => {
    // Adds the memory figures of this moment to the write that the next record schedules.
    sample()
    diagnostics.record({ kind: 'render-process-gone', reason, exitCode })
  })
  page.on('preload-error', () => diagnostics.record({ kind: 'preload-error' }))
  page.on('did-fail-load', (_event, code, _description, _url, isMainFrame) => {
    // A frame inside the page may fail to load without being recorded.
    if (isMainFrame && code !== ABORTED_LOAD) diagnostics.record({ kind: 'load-failed', code })
  })
  page.on('did-finish-load', () => diagnostics.record({ kind: 'loaded' }))
  page.on('console-message', entry => {
    if (entry.level !== 'error') return
    const event = consoleErrorEvent(entry)
    if (showsErrorScreen(event)) onErrorScreen()
    diagnostics.record(event)
  })

  window.once('closed', () => {
    clearInterval(sampling)
    app.off('child-process-gone', childGone)
    // The delayed write's timer is unreferenced and wouldn't keep the process alive, so a waiting
    // write is started now and its promise handed on.
    finishBeforeExit(diagnostics.flush())
  })
}
