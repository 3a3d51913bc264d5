import { writeFileSync } from 'node:fs'
import { request } from 'node:http'
import path from 'node:path'
import type * as Electron from 'electron'
import type { Browser, Page, WebSocket } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Application, startApplication } from './support/application.ts'
import { launchBrowser } from './support/built-page.ts'

/* Somebody with a browser of their own, before the small application of the platform's tests. */

let application: Application
let browser: Browser
let page: Page
let viewer: Page
let address: URL
/** What the viewer talks through. */
let socket: WebSocket

/** Where the application can be seen, as it was told last. */
const lastAddress = () => new URL(application.output.match(/http:\S+/g)!.at(-1)!)

beforeAll(async () => {
  const main = path.join(import.meta.dirname, 'fixtures/platform/main.mjs')
  application = startApplication({ main, viewer: true })
  browser = await launchBrowser(application.home)
  address = await vi.waitFor(lastAddress, 10_000)
  const context = await browser.newContext({ viewport: { width: 700, height: 500 } })
  await context.grantPermissions(['clipboard-read', 'clipboard-write'], { origin: address.origin })
  viewer = await context.newPage()
  viewer.on('websocket', opened => {
    socket = opened
  })
  await viewer.goto(address.href)
  page = await application.page(({ pathname }) => pathname.endsWith('/page.html'))
  await page.waitForLoadState()
  await viewer.locator('canvas').waitFor()
})
afterAll(async () => {
  await browser?.close()
  await application.dispose()
})

/** The middle of something in the application's page, which fills the viewer. */
async function placeOf(selector: string): Promise<[x: number, y: number]> {
  const { x, y, width, height } = (await page.locator(selector).boundingBox())!
  return [x + width / 2, y + height / 2]
}

test('what is typed, copied and pasted arrives', async () => {
  await page.locator('#text').fill('')
  await viewer.mouse.click(...(await placeOf('#text')))
  await viewer.keyboard.type('Grüße')
  // As an input method does: it shows what it guesses, and then what was meant.
  const devTools = await viewer.context().newCDPSession(viewer)
  await devTools.send('Input.imeSetComposition', { text: 'nihao', selectionStart: 5, selectionEnd: 5 })
  await expect.poll(() => page.inputValue('#text')).toBe('Grüßenihao')
  await devTools.send('Input.insertText', { text: '你好' })
  await expect.poll(() => page.inputValue('#text')).toBe('Grüße你好')
  await viewer.keyboard.press('Control+a')
  await viewer.keyboard.press('Control+c')
  await expect.poll(() => viewer.evaluate(() => navigator.clipboard.readText())).toBe('Grüße你好')
  await viewer.evaluate(() => navigator.clipboard.writeText('from the desktop'))
  await viewer.keyboard.press('Control+v')
  await expect.poll(() => page.inputValue('#text')).toBe('from the desktop')
})

test('something can be dragged within a page', async () => {
  await page.evaluate(() => {
    document.body.insertAdjacentHTML('beforeend', '<p id="from" draggable="true">this</p><p id="to">here</p>')
    const [from, to] = ['from', 'to'].map(id => document.getElementById(id)!)
    from!.ondragstart = event => event.dataTransfer!.setData('text/plain', 'this')
    to!.ondragover = event => {
      event.preventDefault()
      to!.className = 'over'
    }
    to!.ondrop = event => {
      to!.textContent = event.dataTransfer!.getData('text/plain')
    }
  })
  await viewer.mouse.move(...(await placeOf('#from')))
  await viewer.mouse.down()
  const [x, y] = await placeOf('#to')
  await viewer.mouse.move(x, y, { steps: 10 })
  // The browser tells that a drag has begun a moment after the pointer moved; a hand doesn't lie still meanwhile.
  let step = 0
  const isOver = async () => {
    await viewer.mouse.move(x + (++step % 2), y)
    return page.evaluate(() => document.getElementById('to')!.className)
  }
  await expect.poll(isOver).toBe('over')
  await viewer.mouse.up()
  await expect.poll(() => page.textContent('#to')).toBe('this')
})

test('menus, questions and the choice of files are the desktop’s part', async () => {
  await application.main(({ BrowserWindow, Menu }) => {
    const { webContents } = BrowserWindow.getAllWindows()[0]!
    webContents.on('context-menu', () =>
      Menu.buildFromTemplate([{ role: 'selectAll' }, { role: 'delete' }]).popup(),
    )
  })
  for (const name of ['Select All', 'Delete']) {
    await viewer.mouse.click(...(await placeOf('#text')), { button: 'right' })
    await viewer.getByRole('menuitem', { name }).click()
  }
  await expect.poll(() => page.inputValue('#text')).toBe('')

  const answers = application.main(async ({ dialog }) => {
    const options = { message: 'Now or later?', buttons: ['Now', 'Later'] }
    return [dialog.showMessageBoxSync(options), (await dialog.showMessageBox(options)).response]
  })
  await viewer.getByRole('button', { name: 'Later' }).click()
  await viewer.getByRole('button', { name: 'Now' }).click()
  expect(await answers).toEqual([1, 0])

  const { home } = application
  writeFileSync(path.join(home, 'other.txt'), '')
  const files = application.main(async ({ dialog }, defaultPath) => {
    const folder = await dialog.showOpenDialog({ defaultPath, properties: ['openDirectory'] })
    const file = await dialog.showSaveDialog({ defaultPath: `${defaultPath}/new.txt` })
    return [...folder.filePaths, file.filePath]
  }, home)
  await viewer.getByRole('listbox', { name: 'Files' }).selectOption('user-data')
  await viewer.getByRole('button', { name: 'Open' }).click()
  await viewer.getByRole('textbox', { name: 'Name' }).fill('other.txt')
  await viewer.getByRole('button', { name: 'Save' }).click()
  await viewer.getByRole('button', { name: 'Replace' }).click()
  expect(await files).toEqual([`${home}/user-data`, `${home}/other.txt`])
})

test('a window over another gets its own clicks, and an idle one sends nothing', async () => {
  await application.main(async ({ BrowserWindow }) => {
    const parent = BrowserWindow.getAllWindows()[0]!
    const window = new BrowserWindow({
      parent,
      modal: true,
      frame: false,
      x: 300,
      y: 200,
      width: 200,
      height: 100,
    })
    await window.loadURL('data:text/html,<body onclick="document.title=event.x+%27,%27+event.y">')
  })
  await expect.poll(() => viewer.locator('canvas').count()).toBe(2)
  await viewer.mouse.click(310, 220)
  const title = () =>
    application.main(({ BrowserWindow }) => BrowserWindow.getAllWindows()[1]!.webContents.getTitle())
  await expect.poll(title).toBe('10,20')
  // The one below waits for it.
  await page.evaluate(() => document.addEventListener('mousedown', () => document.body.remove()))
  await viewer.mouse.click(100, 300)
  await application.main(({ BrowserWindow }) => BrowserWindow.getAllWindows()[1]!.destroy())
  await expect.poll(() => viewer.locator('canvas').count()).toBe(1)
  expect(await page.locator('body').count()).toBe(1)

  // The caret would blink.
  await page.evaluate(() => (document.activeElement as HTMLElement).blur())
  const sent: string[] = []
  socket.on('framesent', ({ payload }) => sent.push(String(payload)))
  // What has changed until now may still be on its way.
  for (let second = 0; second === 0 || (sent.length > 0 && second < 10); second++) {
    await viewer.waitForTimeout(500)
    sent.length = 0
    await viewer.waitForTimeout(1000)
  }
  expect(sent).toEqual([])
})

/** The status that somebody else's request gets. */
function ask(
  method: string,
  place: string,
  headers: Record<string, string>,
  body = '',
): Promise<number | undefined> {
  return new Promise((resolve, reject) => {
    const options = { method, headers: { host: address.host, origin: address.origin, ...headers } }
    const asked = request(new URL(place, address), options, response => {
      resolve(response.statusCode)
      response.destroy()
    })
    asked.on('error', reject).end(body)
  })
}

test('nobody else gets in', async () => {
  const secret = address.hash.slice(1)
  const key = await viewer.evaluate(() => localStorage.getItem('key')!)
  const mine = { authorization: key }
  const socketOf = (key: string) => ({
    connection: 'Upgrade',
    upgrade: 'websocket',
    'sec-websocket-version': '13',
    'sec-websocket-key': 'AAAAAAAAAAAAAAAAAAAAAA==',
    'sec-websocket-protocol': key,
  })
  expect(await ask('POST', '/live/other/take', mine)).toBe(204)
  // The forwarded port of another computer leads here, too.
  expect(await ask('GET', '/', { host: 'localhost:1234' })).toBe(200)
  const refused = await Promise.all([
    ask('POST', '/enter', {}, secret),
    // The connection ends before all of it has arrived.
    ask('POST', '/enter', {}, 'x'.repeat(50_000_000)).catch(() => 403),
    ask('POST', '/file/name', {}, 'text'),
    ask('GET', '/live/other/take', socketOf(secret)),
    ask('GET', '/live/other/take', { ...socketOf(key), origin: 'https://example.com' }),
    ask('POST', '/live/other/take', { ...mine, origin: 'https://example.com' }),
    ask('POST', '/live/other/take', { ...mine, host: 'example.com', origin: 'http://example.com' }),
    ask('GET', '/', { host: 'example.com' }),
  ])
  expect(refused).toEqual(refused.map(() => 403))
  expect(viewer.url()).not.toContain(secret)
})

test('who leaves closes the application, unless it has something to ask', async () => {
  await viewer.reload()
  await viewer.locator('canvas').waitFor()
  await application.main(({ BrowserWindow }) => {
    const { webContents } = BrowserWindow.getAllWindows()[0]! as Electron.BrowserWindow
    webContents.executeJavaScript('onbeforeunload = event => event.preventDefault()', true)
  })
  await viewer.goto('about:blank')
  await expect.poll(() => lastAddress().href).not.toBe(address.href)
  await viewer.goto(lastAddress().href)
  await viewer.locator('canvas').waitFor()
  await page.evaluate(() => {
    window.onbeforeunload = null
  })
  await viewer.close()
  expect(await application.exited).toBe(0)
})
