import path from 'node:path'
import type * as Electron from 'electron'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Application, startApplication } from './support/application.ts'
import { launchBrowser } from './support/built-page.ts'

/* A person at the viewer's page, in a browser of their own, and the small application of the platform's tests. */

let application: Application
let browser: Browser
let viewer: Page
let address: URL

beforeAll(async () => {
  const main = path.join(import.meta.dirname, 'fixtures/platform/main.mjs')
  application = startApplication({ main, viewer: true })
  browser = await launchBrowser(application.home)
  address = await vi.waitFor(() => new URL(/http:\S+/.exec(application.output)![0]), 10_000)
  const context = await browser.newContext({ viewport: { width: 700, height: 500 } })
  await context.grantPermissions(['clipboard-read', 'clipboard-write'], { origin: address.origin })
  viewer = await context.newPage()
  await viewer.goto(address.href)
  await viewer.locator('canvas').waitFor()
})
afterAll(async () => {
  await browser?.close()
  await application.dispose()
})

/** Where something of the application's page is in its picture. */
async function placeOf(selector: string): Promise<{ x: number; y: number }> {
  const page = await application.page(({ pathname }) => pathname.endsWith('/page.html'))
  const box = (await page.locator(selector).boundingBox())!
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 }
}

test('x', async () => {
  const page = await application.page(({ pathname }) => pathname.endsWith('/page.html'))
  console.log(await page.evaluate(() => [innerWidth, innerHeight]))
  const field = await placeOf('#text')
  await viewer.mouse.click(field.x, field.y)
  await viewer.keyboard.type('Hällo wörld')
  await expect.poll(() => page.inputValue('#text')).toBe('Hällo wörld')
  await page.evaluate(() => { for (const n of ['keydown','keyup','copy']) addEventListener(n, e => console.log(n, (e as KeyboardEvent).key, (e as KeyboardEvent).ctrlKey, e.defaultPrevented)) })
  page.on('console', m => console.log('PAGE', m.text()))
  await viewer.keyboard.press('Control+a')
  await new Promise(r => setTimeout(r, 1000))
  console.log('SEL', await page.evaluate(() => { const t = document.querySelector<HTMLInputElement>('#text')!; return [t.selectionStart, t.selectionEnd] }))
  await viewer.keyboard.press('Control+c')
  await expect.poll(() => viewer.evaluate(() => navigator.clipboard.readText())).toBe('Hällo wörld')
  await viewer.evaluate(() => navigator.clipboard.writeText('from the desktop'))
  await viewer.keyboard.press('Control+v')
  await expect.poll(() => page.inputValue('#text')).toBe('from the desktop')
  await viewer.screenshot({ path: '/tmp/host/v/t1.png' })
})
