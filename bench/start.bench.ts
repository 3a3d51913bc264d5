/*
 * Times how long the application takes from launch to its first contentful paint, with a bare
 * Electron window as the yardstick. Both go through the same helper and the same measurement, in
 * turns, so a slow spell of the machine falls on both. The medians of nine runs each are then
 * compared with a limit of 1.5.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { compare } from './figures.ts'

/** The least that any application on this host has to do: one window with one line of text. */
function startBareWindow(): Application {
  const home = mkdtempSync(path.join(tmpdir(), 'corvana-bench-'))
  // The module type is what lets main.js below use import.
  writeFileSync(path.join(home, 'package.json'), '{ "name": "bare", "version": "1.0.0", "type": "module" }')
  writeFileSync(path.join(home, 'page.html'), '<p>Bare</p>')
  writeFileSync(
    path.join(home, 'main.js'),
    `import { app, BrowserWindow } from 'electron'
     app.whenReady().then(() => new BrowserWindow({ width: 1400, height: 800 }).loadFile('${home}/page.html'))
     app.on('window-all-closed', () => app.quit())`,
  )
  return startApplication({ home, main: path.join(home, 'main.js') })
}

/** From the start of the process to the first thing that a person sees. */
async function timeToFirstPaint(start: () => Application): Promise<number> {
  // Wall-clock time, because the paint is reported by another process: timeOrigin plus startTime
  // is also in milliseconds since the epoch, so the two can be subtracted.
  const started = Date.now()
  const application = start()
  try {
    const page = await application.page(({ pathname }) => pathname.endsWith('.html'))
    const painted = () =>
      page.evaluate(() => {
        const [paint] = performance.getEntriesByName('first-contentful-paint')
        // Zero stands for "not painted yet" and keeps the poll below asking.
        return paint ? performance.timeOrigin + paint.startTime : 0
      })
    await expect.poll(painted, { timeout: 20_000, interval: 50 }).toBeGreaterThan(0)
    return (await painted()) - started
  } finally {
    // Runs even when the poll gives up, so no window lives on into the next run.
    await application.dispose()
  }
}

it('shows the first paint soon after the start', async () => {
  const times = { ours: [] as number[], baseline: [] as number[] }
  for (let run = 0; run < 9; run++) {
    times.baseline.push(await timeToFirstPaint(startBareWindow))
    times.ours.push(await timeToFirstPaint(startApplication))
  }
  // Index 4 is the middle of nine sorted values; it has to change along with the number of runs.
  const median = (values: number[]) => values.toSorted((a, b) => a - b)[4] as number
  compare('start to first paint', {
    ours: median(times.ours),
    baseline: median(times.baseline),
    limit: 1.5,
  })
})
