/*
 * Times how long a web page takes to show after Enter, against a bare view that loads the same
 * address, and then how long a click on a visited page's row takes until its view is visible. Each
 * page reports its own first frame by asking the local server for `/shown`, which calls whatever
 * function `shown` holds at that moment. There is one such function for all pages, so loads must
 * be timed one after the other. The pages opened on the way are those the second part returns to.
 */
import type * as Electron from 'electron'
import { it } from 'vitest'
import { shareApplication } from '../e2e/support/shared-application.ts'
import { Site } from '../e2e/support/site.ts'
import { within } from './figures.ts'

const RUNS = 9

/**
 * Sorts the given array in place. For the nine runs it takes index 4, the fifth smallest.
 */
const median = (times: number[]) => times.sort((one, other) => one - other)[Math.floor(times.length / 2)]!

const shared = shareApplication()

it('shows a page soon after Enter, and a visited one at once', async () => {
  let shown = () => {}
  const site = new Site((request, response) => {
    // The page asks for it with its first picture.
    if (request.url === '/shown') shown()
    response.setHeader('content-type', 'text/html')
    response.end(
      `<title>${request.url}</title><p>Hello</p><script>requestAnimationFrame(() => fetch('/shown'))</script>`,
    )
  })
  await site.start()
  try {
    const { application, page } = await shared.open()
    const timeUntilShown = async (load: () => Promise<unknown>) => {
      // The promise is set up before the load starts, so a quick page can't report before anything
      // waits for it. The load's own promise isn't awaited, since the first picture ends the
      // measurement.
      const seen = new Promise<void>(resolve => {
        shown = resolve
      })
      const start = performance.now()
      void load()
      await seen
      return performance.now() - start
    }

    for (const name of ['one', 'two']) {
      await page.getByRole('button', { exact: true, name: 'New task' }).click()
      await page.getByRole('combobox', { name: 'Search or enter address' }).fill(`${site.origin}/${name}`)
      await page.keyboard.press('Enter')
      await page.getByRole('treeitem', { name: `/${name}` }).waitFor()
    }
    await application.main(({ BrowserWindow, WebContentsView }) => {
      // With a session like that of any web page: the application's own serves its schemes besides.
      const bare = new WebContentsView({ webPreferences: { partition: 'bare' } })
      Object.assign(globalThis, { bare })
      BrowserWindow.getAllWindows()[0]!.contentView.addChildView(bare)
      bare.setBounds({ height: 700, width: 800, x: 0, y: 0 })
    })

    const times = { bare: [] as number[], ours: [] as number[] }
    const field = page.getByLabel('Browser address').filter({ visible: true })
    for (let run = 0; run < RUNS; run++) {
      const address = `${site.origin}/run${run}`
      times.bare.push(
        await timeUntilShown(() =>
          application.main((_electron, address) => {
            const { bare } = globalThis as unknown as { bare: Electron.WebContentsView }
            return bare.webContents.loadURL(address)
          }, address),
        ),
      )
      // The page before has the keyboard, until somebody presses elsewhere.
      await field.click()
      await field.fill(address)
      times.ours.push(await timeUntilShown(() => page.keyboard.press('Enter')))
    }
    const bare = median(times.bare)
    console.log(`A bare view shows a page after ${bare.toFixed(1)} ms.`)
    // The bare time is taken off, so only what the application adds counts: 120 ms against a bare
    // 40 ms gives 80.
    within('Enter until the page shows, beyond that', median(times.ours) - bare, 150)

    const switches: number[] = []
    for (let run = 0; run < RUNS; run++) {
      // Takes turns between `/one` and `/run8`, the last address entered, so each click goes to a
      // page that isn't the one in view.
      const name = run % 2 === 0 ? '/one' : `/run${RUNS - 1}`
      const start = await page.getByRole('treeitem', { name }).evaluate(row => {
        // Start and end are read in two processes. `Date.now()` is comparable between them, while
        // `performance.now()` counts from a different origin in each.
        const clicked = Date.now()
        for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click'])
          row.dispatchEvent(new MouseEvent(type, { bubbles: true }))
        return clicked
      })
      const end = await application.main(async ({ BrowserWindow }, name) => {
        const views = BrowserWindow.getAllWindows()[0]!.contentView.children as Electron.WebContentsView[]
        const view = views.find(({ webContents }) => webContents.getURL().endsWith(name))!
        while (!view.getVisible()) await new Promise(resolve => setTimeout(resolve, 1))
        return Date.now()
      }, name)
      switches.push(end - start)
    }
    within('Back to a visited page', median(switches), 100)
  } finally {
    await site.stop()
  }
})
