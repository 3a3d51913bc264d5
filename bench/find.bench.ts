/*
 * Checks the small windows that search for tasks and files: how much script each one loads, how
 * soon the search shows after a click, and how soon a result follows the last key. The click
 * happens in the main page, the typing in the search window's own page, and the main process
 * reports when a window is shown. The helper for that last part uses the shared `application`, so
 * it works only after the test has started it.
 */
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { crowdedProject } from './crowded-project.ts'
import { within } from './figures.ts'

let application: Application
afterAll(() => application?.dispose())

const MOST_SCRIPT_BYTES = 300_000
const middle = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)]!

/** The compressed size of every script that a page has loaded. */
async function scriptBytes(page: Page): Promise<number> {
  const names = await page.evaluate(() =>
    performance.getEntriesByType('resource').flatMap(({ name }) => (name.endsWith('.js') ? name : [])),
  )
  const dist = process.env.CORVANA_DIST ?? fileURLToPath(new URL('../dist', import.meta.url))
  // Only the file name is taken from the address, and the file is read from the build's assets
  // folder. The set counts a script once even if the page lists it several times.
  const files = new Set(names.map(name => path.join(dist, 'renderer/assets', path.basename(name))))
  // Compresses each file by itself and adds up the lengths, whatever compression the page was
  // served with.
  return [...files].reduce((sum, file) => sum + gzipSync(readFileSync(file)).length, 0)
}

/**
 * Answers the wall-clock time at which the window of `view` is shown next. The window has to exist
 * already, though it may be hidden, and the call has to come before whatever shows it, or the
 * event passes unheard.
 */
function nextShow(view: string): Promise<number> {
  return application.main(({ BrowserWindow }, view) => {
    const window = BrowserWindow.getAllWindows().find(one => one.webContents.getURL().includes(view))!
    return new Promise<number>(resolve => window.once('show', () => resolve(Date.now())))
  }, view)
}

it('finds a Task or a file among thousands at once', async () => {
  const home = mkdtempSync(path.join(tmpdir(), 'corvana-find-'))
  application = startApplication({ home, project: crowdedProject(home) })
  await application.hearRequests()
  const page = await application.window()
  await page.getByRole('button', { name: 'Search tasks or files' }).waitFor()
  for (const view of ['command-dialog', 'global-tab-search', 'save-to-files-dialog']) {
    const small = await application.window(`native-${view}`)
    // Scripts that are still loading would be missing from the sum, so this waits until the
    // network is quiet.
    await small.waitForLoadState('networkidle')
    const bytes = await scriptBytes(small)
    console.log(`${view}: ${Math.round(bytes / 1000)} KB of script (limit ${MOST_SCRIPT_BYTES / 1000} KB)`)
    expect(bytes, view).toBeLessThan(MOST_SCRIPT_BYTES)
  }

  const search = await application.window('native-global-tab-search')
  const timeToShow = async (view: string, ask: string) => {
    // Not awaited yet: the listener has to be on its way before the page is asked, and waiting
    // here would block the very click that shows the window.
    const shown = nextShow(view)
    // `ask` is source code that runs between taking the time and returning it, so the result is
    // the moment just before the request. `Date.now()` can be compared with the time from the main
    // process.
    const asked = Number(await page.evaluate(`const asked = Date.now(); ${ask}; asked`))
    return (await shown) - asked
  }
  const opening: number[] = []
  const bare: number[] = []
  for (let run = 0; run < 5; run += 1) {
    const click = `document.querySelector('[aria-label="Search tasks or files"]').click()`
    opening.push(await timeToShow('native-global-tab-search', click))
    // Hides the search again, since an open window would give no new `show` event to the next run.
    await search.evaluate('window.browser.closeGlobalTabSearch()')
    // The same way for a window that is given nothing.
    const ask = `void window.browser.openWorkspaceCloseDialog({ kind: 'clear-all', title: '' })`
    bare.push(await timeToShow('native-workspace-close-dialog', ask))
    const question = await application.window('native-workspace-close-dialog')
    await question.evaluate(`window.browser.completeWorkspaceCloseDialog('cancel')`)
  }
  // Printed for comparison only, as the share that any window needs; the limit applies to the
  // search.
  console.log(`a window without content: ${middle(bare).toFixed(0)} ms`)
  within('the search after the click', middle(opening), 200)

  await page.evaluate(`document.querySelector('[aria-label="Search tasks or files"]').click()`)
  const field = search.getByRole('combobox', { name: 'Search tasks or files' })
  // The first search waits until the files are listed.
  await field.fill('report 19999')
  await search.getByText('part 199/report 19999.txt').waitFor()
  const answers: number[] = []
  for (const number of [7711, 7712, 7713, 7714, 7715]) {
    // Enters the query without its last digit and outside the measured time. For 7711 the field
    // first holds "report 771", so the timed change is like one more key.
    await field.fill(`report ${Math.floor(number / 10)}`)
    answers.push(
      await search.evaluate(async wanted => {
        const input = document.querySelector('input')!
        // Takes the setter from the prototype, past any `value` property that was put on the input
        // itself. A library that tracks the value through such a property then still sees a change
        // when the event arrives.
        const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!
        const startedAt = performance.now()
        setValue.call(input, wanted)
        input.dispatchEvent(new Event('input', { bubbles: true }))
        // Only the first option counts, and it needs the full name: report 771.txt, which fits the
        // shorter query, does not end the wait for report 7711.txt.
        const isThere = () => document.querySelector('[role=option]')?.textContent?.includes(`${wanted}.txt`)
        while (!isThere()) await new Promise(requestAnimationFrame)
        return performance.now() - startedAt
      }, `report ${number}`),
    )
  }
  within('files after the last key', middle(answers), 150)
})
