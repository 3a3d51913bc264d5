import path from 'node:path'
import type { Browser, CDPSession } from 'playwright-core'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { launchBrowser } from '../e2e/support/built-page.ts'
import { compare } from './figures.ts'

const SIZE = { width: 1400, height: 800 }
const LETTERS = 40

let application: Application
let browser: Browser
beforeAll(async () => {
  const main = path.join(import.meta.dirname, '../e2e/fixtures/platform/main.mjs')
  application = startApplication({ main, viewer: true })
  browser = await launchBrowser(application.home)
})
afterAll(async () => {
  await browser.close()
  await application.dispose()
})

/** The least: a page of the same size, whose picture the browser sends when a letter has come. */
async function openBarePage(): Promise<() => Promise<number>> {
  const page = await browser.newPage({ viewport: SIZE })
  await page.setContent('<input autofocus>')
  const devTools: CDPSession = await page.context().newCDPSession(page)
  let pictured = () => {}
  devTools.on('Page.screencastFrame', ({ sessionId }) => {
    pictured()
    void devTools.send('Page.screencastFrameAck', { sessionId })
  })
  await devTools.send('Page.startScreencast', { format: 'png' })
  return async () => {
    const start = performance.now()
    const seen = new Promise<void>(resolve => {
      pictured = resolve
    })
    await Promise.all([seen, page.keyboard.press('a')])
    return performance.now() - start
  }
}

async function openViewer(): Promise<() => Promise<number>> {
  const address = await vi.waitFor(() => /http:\S+/.exec(application.output)![0], 10_000)
  const viewer = await browser.newPage({ viewport: SIZE })
  await viewer.addInitScript(() => {
    let pressed = 0
    addEventListener('keydown', () => (pressed = performance.now()), true)
    const { prototype } = ImageBitmapRenderingContext
    const { transferFromImageBitmap: draw } = prototype
    prototype.transferFromImageBitmap = function (picture) {
      draw.call(this, picture)
      if (pressed) document.title = `${performance.now() - pressed}`
      pressed = 0
    }
  })
  await viewer.goto(address)
  const page = await application.page(({ pathname }) => pathname.endsWith('/page.html'))
  await page.focus('#text')
  await expect.poll(() => viewer.locator('canvas').count()).toBe(1)
  return async () => {
    // Two letters may take equally long.
    await viewer.evaluate(() => {
      document.title = ''
    })
    await viewer.keyboard.press('a')
    await expect.poll(() => viewer.title()).not.toBe('')
    return Number(await viewer.title())
  }
}

it('shows a letter soon after its key', async () => {
  const type = { baseline: await openBarePage(), ours: await openViewer() }
  const times = { baseline: [] as number[], ours: [] as number[] }
  for (let letter = 0; letter < LETTERS; letter++) {
    for (const name of ['baseline', 'ours'] as const) times[name].push(await type[name]())
  }
  const median = (values: number[]) => values.toSorted((a, b) => a - b)[LETTERS / 2]!
  compare('a typed letter', { ours: median(times.ours), baseline: median(times.baseline), limit: 2 })
})
