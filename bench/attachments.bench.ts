/*
 * Starts the real application in a temporary home with an empty agent script, opens a new chat and
 * attaches files through its file input. Observers placed in the page mark when a file was chosen
 * and when the main thread was blocked; attach reads those marks once the file's chip is ready.
 * The middle of three files of 150 MiB is held to limits, for the time until ready and for
 * blocking beyond that of a small file. A plain copy with a hash is timed for the log.
 */
import { createHash, randomBytes } from 'node:crypto'
import { createReadStream, createWriteStream, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { pipeline } from 'node:stream/promises'
import { afterAll, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { within } from './figures.ts'

let application: Application
// If the start failed there is no application to dispose of.
afterAll(() => application?.dispose())

const MEBIBYTE = 1024 * 1024

it('attaches a file of 150 MiB while the window goes on', async () => {
  const home = mkdtempSync(path.join(tmpdir(), 'corvana-attach-'))
  const project = path.join(home, 'atlas')
  mkdirSync(project)
  writeFileSync(path.join(home, 'agent.json'), JSON.stringify({ scenarios: [] }))
  application = startApplication({
    env: { CORVANA_SCRIPTED_AGENT: path.join(home, 'agent.json') },
    home,
    project,
  })
  const page = await application.window()
  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Chat' }).click()
  await page.getByRole('textbox', { name: /^Tell the Agent/ }).waitFor()
  await page.evaluate(() => {
    const mark = (name: string) => performance.mark(name)
    // Turns every long task, one of 50 ms or more, into a mark that carries its duration. The
    // mark's own time is when the observer was told, which is after the task ended.
    new PerformanceObserver(list => {
      for (const { duration } of list.getEntries()) performance.mark('blocked', { detail: duration })
    }).observe({ entryTypes: ['longtask'] })
    // Listening in the capture phase sets the mark before handlers further down the page start
    // work on the file.
    document.addEventListener('change', () => mark('chosen'), true)
  })

  const attach = async (name: string, size: number) => {
    const file = path.join(home, name)
    writeFileSync(file, randomBytes(size))
    await page.locator('input[type=file]').setInputFiles(file)
    return page.evaluate(async chip => {
      // Ready means that an element titled with the file name exists and holds no status element
      // any more. Names must therefore differ between calls, or an earlier chip would answer at
      // once.
      const isReady = () => {
        const shown = document.querySelector(`[title="${chip}"]`)
        return shown && !shown.querySelector('[role=status]')
      }
      while (!isReady()) await new Promise(requestAnimationFrame)
      // Marks pile up over the calls; the last one belongs to the file just chosen.
      const { startTime } = performance.getEntriesByName('chosen').at(-1)!
      const ready = performance.now() - startTime
      // Long tasks are told a moment after they have ended.
      await new Promise(resolve => setTimeout(resolve, 300))
      const tasks = performance.getEntriesByName('blocked') as PerformanceMark[]
      const after = tasks.filter(task => task.startTime >= startTime).map(task => task.detail as number)
      // Without the 0, an attachment with no long task would give minus infinity.
      return { blocked: Math.max(0, ...after), ready }
    }, name)
  }
  // The first file of a window takes longer, and asking for its path stops the page for a moment on some hosts.
  await attach('first.bin', 1024)
  const small = await attach('small.bin', 1024)
  const large = []
  for (const name of ['1.bin', '2.bin', '3.bin']) large.push(await attach(name, 150 * MEBIBYTE))
  // Takes the middle of exactly three figures: 900, 700 and 800 give 800. It sorts the array it is
  // given.
  const middle = (figures: number[]) => figures.sort((a, b) => a - b)[1]!

  const start = performance.now()
  const hash = createHash('sha256')
  const source = createReadStream(path.join(home, '1.bin'), { highWaterMark: MEBIBYTE })
  source.on('data', chunk => hash.update(chunk))
  await pipeline(source, createWriteStream(path.join(home, 'copy.bin')))
  hash.digest('hex')
  console.log(`baseline, a copy with its hash: ${(performance.now() - start).toFixed(0)} ms`)
  within('a file of 150 MiB is attached', middle(large.map(({ ready }) => ready)), 2000)
  const blocked = middle(large.map(({ blocked }) => blocked))
  // Blocking of 120 ms against 70 ms for the small file counts as 50. If the small one blocked
  // longer, the result is 0.
  within('the window stands still longer than for a small one', Math.max(0, blocked - small.blocked), 100)
})
