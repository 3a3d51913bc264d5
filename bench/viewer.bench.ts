import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { launchBrowser } from '../e2e/support/built-page.ts'
import { compare, within } from './figures.ts'
import { median, timeEachKey } from './key-times.ts'

const SIZE = { width: 1400, height: 800 }
const SMALL = { width: 350, height: 200 }
const LETTERS = 40
const SCROLLING_MS = 3000

/** Enough text to scroll in, below the field that is typed into. */
const fill = (page: Page) =>
  page.evaluate(() => {
    const field =
      document.querySelector('input') ?? document.body.appendChild(document.createElement('input'))
    // In a field that is full, one more letter changes nothing that could be seen.
    field.style.width = '600px'
    for (let line = 0; line < 1500; line++) {
      const text = `${line}: The quick brown fox jumps over the lazy dog. `.repeat(1 + (line % 3))
      document.body.appendChild(document.createElement('p')).textContent = text
    }
    field.focus()
  })

interface Measured {
  /** From the key to what it shows. */
  type(): Promise<number>
  /** The time from picture to picture while the page scrolls. */
  scroll(): Promise<number>
}

let application: Application
let browser: Browser
/** Draws as the one that the application runs on. */
let bare: Browser
beforeAll(async () => {
  const main = path.join(import.meta.dirname, '../e2e/fixtures/platform/main.mjs')
  application = startApplication({ main, viewer: true })
  browser = await launchBrowser(application.home)
  bare = await launchBrowser(application.home, ['--use-angle=swiftshader'])
})
afterAll(async () => {
  await Promise.all([browser.close(), bare.close()])
  await application.dispose()
})

/** Turns the wheel as evenly as a hand does, which doesn't wait until a page has followed. */
async function scrollIn(page: Page, count: () => number | Promise<number>): Promise<number> {
  const devTools = await page.context().newCDPSession(page)
  const turn = { type: 'mouseWheel', x: 600, y: 400, deltaX: 0, deltaY: 20 } as const
  const [before, start] = [await count(), performance.now()]
  while (performance.now() - start < SCROLLING_MS) {
    devTools.send('Input.dispatchMouseEvent', turn).catch(() => {})
    await sleep(16)
  }
  const time = performance.now() - start
  return time / ((await count()) - before)
}

/** The least: a page whose pictures the browser sends to somebody who only counts them. */
async function openBarePictures(viewport: typeof SIZE): Promise<Measured> {
  const page = await bare.newPage({ viewport })
  await fill(page)
  const devTools = await page.context().newCDPSession(page)
  let pictures = 0
  let pictured = () => {}
  devTools.on('Page.screencastFrame', ({ sessionId }) => {
    pictures++
    pictured()
    void devTools.send('Page.screencastFrameAck', { sessionId })
  })
  await devTools.send('Page.startScreencast', { format: 'png' })
  return {
    async type() {
      const start = performance.now()
      const seen = new Promise<void>(resolve => {
        pictured = resolve
      })
      await Promise.all([seen, page.keyboard.press('a')])
      return performance.now() - start
    },
    scroll: () => scrollIn(page, () => pictures),
  }
}

async function openViewer(): Promise<Measured> {
  const address = await vi.waitFor(() => /http:\S+/.exec(application.output)![0], 10_000)
  const viewer = await browser.newPage({ viewport: SIZE })
  await viewer.addInitScript(() => {
    const measured = Object.assign(window, { pictures: 0, taken: 0 })
    let pressed = 0
    let last: unknown
    addEventListener('keydown', () => (pressed = performance.now()), true)
    for (const name of ['drawImage', 'putImageData'] as const) {
      const { prototype } = CanvasRenderingContext2D
      const draw = prototype[name] as (...all: unknown[]) => void
      prototype[name] = function (this: CanvasRenderingContext2D, ...all: unknown[]) {
        draw.apply(this, all)
        // One picture may change several places.
        if (all[0] !== last) measured.pictures++
        last = all[0]
        if (pressed) measured.taken = performance.now() - pressed
        pressed = 0
      }
    }
  })
  await viewer.goto(address)
  const page = await application.page(({ pathname }) => pathname.endsWith('/page.html'))
  await fill(page)
  await expect.poll(() => viewer.locator('canvas').count()).toBe(1)
  return {
    async type() {
      // Two letters may take equally long.
      await viewer.evaluate(() => Object.assign(window, { taken: 0 }) && undefined)
      await viewer.keyboard.press('a')
      const taken = () => viewer.evaluate(() => (window as unknown as { taken: number }).taken)
      await expect.poll(taken, { interval: 10, timeout: 5000 }).toBeGreaterThan(0)
      return taken()
    },
    scroll: () =>
      scrollIn(viewer, () => viewer.evaluate(() => (window as unknown as { pictures: number }).pictures)),
  }
}

it('shows a letter soon after its key, and scrolls as smoothly as pictures can', async () => {
  const plain = await browser.newPage({ viewport: SIZE })
  await fill(plain)
  const keys = Array.from({ length: LETTERS }, () => 'a')
  console.log(`a letter on a plain page: ${median(await timeEachKey(plain, keys)).toFixed(1)} ms`)

  const small = await openBarePictures(SMALL)
  const letters: number[] = []
  for (let letter = 0; letter < LETTERS; letter++) letters.push(await small.type())
  console.log(`a bare picture of a letter in a small window: ${median(letters).toFixed(1)} ms`)

  const ways = { baseline: await openBarePictures(SIZE), ours: await openViewer() }
  const times = { baseline: [] as number[], ours: [] as number[] }
  for (let letter = 0; letter < LETTERS; letter++) {
    for (const name of ['baseline', 'ours'] as const) times[name].push(await ways[name].type())
  }
  // As soon as on a plain page it can't be: the baseline is what the browser alone takes until it hands out a picture.
  // None of that is waiting for the next frame, which begins with the key and is drawn after 6 ms. The rest grows with the
  // window, as the small one shows: 9 ms to draw all of it without a graphics card and to read that back, 10 to copy it,
  // most of it for memory that comes fresh from the system, 8 to pack it and 4 to hand it over.
  compare('a typed letter', { ours: median(times.ours), baseline: median(times.baseline), limit: 1.5 })
  const [baseline, ours] = [await ways.baseline.scroll(), await ways.ours.scroll()]
  console.log(`a bare picture while it scrolls: ${baseline.toFixed(1)} ms`)
  // 25 a second. The host asks the browser for 30, so that what moves for long leaves the machine to others.
  within('a picture while it scrolls', ours, 40)
})
