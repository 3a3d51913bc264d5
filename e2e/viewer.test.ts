import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer as createSite, request } from 'node:http'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import path from 'node:path'
import type * as Electron from 'electron'
import type { Browser, Page, WebSocket } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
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

/** The way from the browser to the application, as through another computer. */
class Wire {
  #isCut = false
  #ends = new Set<Socket>()
  readonly #server = createServer(near => {
    const far = connect(Number(address.port), '127.0.0.1')
    for (const end of [near, far]) {
      this.#ends.add(end.on('error', () => {}))
      if (this.#isCut) end.destroy()
    }
    near.pipe(far).pipe(near)
  })

  async open(): Promise<this> {
    await new Promise<void>(resolve => this.#server.listen(0, '127.0.0.1', resolve))
    return this
  }
  get origin(): string {
    return `http://localhost:${(this.#server.address() as AddressInfo).port}`
  }
  cut(): void {
    this.#isCut = true
    for (const end of this.#ends) end.destroy()
  }
  mend(): void {
    this.#isCut = false
  }
  close(): void {
    this.cut()
    this.#server.close()
  }
}
let wire: Wire

beforeAll(async () => {
  const main = path.join(import.meta.dirname, 'fixtures/platform/main.mjs')
  application = startApplication({ main, viewer: true })
  browser = await launchBrowser(application.home)
  address = await vi.waitFor(lastAddress, 10_000)
  const context = await browser.newContext({ viewport: { width: 700, height: 500 }, deviceScaleFactor: 2 })
  wire = await new Wire().open()
  await context.grantPermissions(['clipboard-read', 'clipboard-write'], { origin: wire.origin })
  viewer = await context.newPage()
  viewer.on('websocket', opened => {
    socket = opened
  })
  await viewer.goto(`${wire.origin}/${address.hash}`)
  page = await application.page(({ pathname }) => pathname.endsWith('/page.html'))
  await page.waitForLoadState()
  await viewer.locator('canvas').waitFor()
})
afterAll(async () => {
  await browser?.close()
  wire?.close()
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
  // Formats leave with it, and pictures do, too.
  const copy = (parts: Record<string, string>) =>
    application.main(
      ({ clipboard, ClipboardItem }, parts) =>
        clipboard.write([
          new ClipboardItem(
            Object.fromEntries(
              Object.entries(parts).map(([type, content]) => [
                type,
                new Blob([Buffer.from(content, 'base64')], { type }),
              ]),
            ),
          ),
        ]),
      parts,
    )
  const types = () => viewer.evaluate(async () => (await navigator.clipboard.read())[0]?.types)
  await copy({ 'text/plain': btoa('bold'), 'text/html': btoa('<b>bold</b>') })
  await expect.poll(types).toEqual(['text/plain', 'text/html'])
  await copy({
    'image/png':
      'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  })
  await expect.poll(types).toEqual(['image/png'])
  await viewer.evaluate(() => navigator.clipboard.writeText('from the desktop'))
  await viewer.keyboard.press('Control+v')
  await expect.poll(() => page.inputValue('#text')).toBe('from the desktop')
})

test('a connection that is cut comes back by itself', async () => {
  await page.locator('#text').fill('')
  await viewer.mouse.click(...(await placeOf('#text')))
  wire.cut()
  await viewer.keyboard.type('meanwhile')
  wire.mend()
  await expect.poll(() => page.inputValue('#text'), { timeout: 5000 }).toBe('meanwhile')

  const before = lastAddress().href
  wire.cut()
  await viewer.getByText('The connection was lost').waitFor()
  // Somebody who can't come back has another way.
  await expect.poll(() => lastAddress().href, { timeout: 6000 }).not.toBe(before)
  wire.mend()
  await viewer.getByRole('status').waitFor({ state: 'detached', timeout: 6000 })
  await viewer.keyboard.type('!')
  await expect.poll(() => page.inputValue('#text')).toBe('meanwhile!')
})

test('what is seen is what is there, whatever moved before', async () => {
  /** The colour in the middle of the picture, as a number. */
  const seen = () =>
    viewer.evaluate(() => {
      const canvas = document.querySelector('canvas')!
      const point = new OffscreenCanvas(1, 1).getContext('2d')!
      point.drawImage(canvas, -canvas.width / 2, -canvas.height / 2)
      const { data } = point.getImageData(0, 0, 1, 1)
      return data[0]! * 256 + data[1]!
    })
  await page.evaluate(() => {
    document.body.insertAdjacentHTML('beforeend', '<div id="screen"><i></i></div>')
    const screen = document.getElementById('screen')!
    screen.style.cssText = 'position: fixed; inset: 0'
    const turning = screen.firstElementChild as HTMLElement
    turning.style.cssText = 'position: absolute; width: 50px; height: 50px; background: red'
    turning.animate({ translate: ['0', '300px'] }, { duration: 300, iterations: Infinity }).pause()
  })
  for (let round = 1; round <= 15; round++) {
    // Bursts of every length, with and without something that moves beside them.
    await page.evaluate(async round => {
      const screen = document.getElementById('screen')!
      const [moving] = document.getAnimations()
      if (round % 2) moving!.play()
      for (let step = 0; step <= round % 7; step++) {
        screen.style.background = `rgb(${round} ${step} 0)`
        await new Promise(resolve => setTimeout(resolve, (round * 7 + step * 13) % 40))
      }
      moving!.pause()
    }, round)
    await expect.poll(seen).toBe(round * 256 + (round % 7))
  }
  await page.evaluate(() => document.getElementById('screen')!.remove())
  // As sharp as the screen: it has two points where the page counts one.
  expect(await viewer.evaluate(() => document.querySelector('canvas')!.width)).toBe(1400)
})

test('the application is as large as the browser that shows it, whenever that changes', async () => {
  const size = () => page.evaluate(() => `${innerWidth} ${innerHeight}`)
  for (let round = 0; round < 8; round++) {
    // Each time a little later, so that some changes come while a picture is taken.
    for (const width of [800, 700]) {
      await viewer.setViewportSize({ width, height: 500 })
      await viewer.waitForTimeout(150 + round * 10)
    }
    await viewer.waitForTimeout(300)
    await expect.poll(size).toBe('700 500')
  }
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
  mkdirSync(path.join(home, 'user-data/project-store'), { recursive: true })
  const files = application.main(async ({ dialog }, defaultPath) => {
    const folder = await dialog.showOpenDialog({ defaultPath, properties: ['openDirectory'] })
    const file = await dialog.showSaveDialog({ defaultPath: `${defaultPath}/new.txt` })
    return [...folder.filePaths, file.filePath]
  }, home)
  // What is typed is taken, whatever is still listed, once it exists.
  const folder = viewer.getByRole('textbox', { name: 'Folder' })
  await viewer.getByRole('listbox', { name: 'Files' }).selectOption('user-data')
  await folder.fill(`${home}/nowhere`)
  await viewer.getByRole('button', { name: 'Open' }).click()
  await viewer.getByText('There is no such folder.').waitFor()
  await folder.fill('~/user-data/project-store')
  await viewer.getByRole('button', { name: 'Open' }).click()
  await viewer.getByRole('textbox', { name: 'Name' }).fill('other.txt')
  await viewer.getByRole('button', { name: 'Save' }).click()
  await viewer.getByRole('button', { name: 'Replace' }).click()
  expect(await files).toEqual([`${home}/user-data/project-store`, `${home}/other.txt`])
})

test('a file that the application hands over is saved where its user wants it', async () => {
  await page.evaluate(() => {
    const link = document.createElement('a')
    link.href = URL.createObjectURL(new Blob(['drawn']))
    link.download = 'Sketch.svg'
    link.click()
  })
  const name = viewer.getByRole('textbox', { name: 'Name' })
  await expect.poll(() => name.inputValue()).toBe('Sketch.svg')
  await viewer.getByRole('button', { name: 'Save' }).click()
  const saved = path.join(application.home, 'Sketch.svg')
  await expect.poll(() => existsSync(saved) && readFileSync(saved, 'utf8')).toBe('drawn')
})

test('lists, calendars and “Copy” buttons of a zoomed web page work', async () => {
  const site = createSite((_request, response) => {
    response.setHeader('content-type', 'text/html')
    response.end(`<style>* { position: absolute }</style>
      <select style="top: 50px"><option>one<option>two</select><input type="date" aria-label="Day" style="top: 100px; width: 150px">
      <button style="top: 150px" onclick="navigator.clipboard.writeText('copied')">Copy</button>`)
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void site.close())
  await new Promise(resolve => site.once('listening', resolve))
  const origin = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
  await application.main(async ({ BrowserWindow, WebContentsView }, origin) => {
    const view = new WebContentsView({ webPreferences: { partition: 'web' } })
    BrowserWindow.getAllWindows()[0]!.contentView.addChildView(view)
    view.setBounds({ x: 100, y: 50, width: 500, height: 400 })
    view.webContents.setZoomFactor(1.5)
    await view.webContents.loadURL(origin)
  }, origin)
  const web = await application.page(({ href }) => href === origin)
  const press = async (selector: string, right = 0) => {
    const { x, y, width, height } = await web
      .locator(selector)
      .evaluate(element => element.getBoundingClientRect().toJSON())
    await viewer.mouse.click(
      100 + (x + (right ? width - right : width / 2)) * 1.5,
      50 + (y + height / 2) * 1.5,
    )
  }
  await press('select')
  await viewer.getByRole('menuitem', { name: 'two' }).click()
  await expect.poll(() => web.inputValue('select')).toBe('two')
  await press('input', 12)
  await viewer.getByLabel('Day').fill('2031-05-17')
  await expect.poll(() => web.inputValue('input')).toBe('2031-05-17')
  await press('button')
  await expect.poll(() => viewer.evaluate(() => navigator.clipboard.readText())).toBe('copied')
  await application.main(({ BrowserWindow }) => {
    const { contentView } = BrowserWindow.getAllWindows()[0]!
    contentView.removeChildView(contentView.children[0]!)
  })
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

  // A caret blinks, but not for hours.
  await page.locator('#text').focus()
  const sent: string[] = []
  socket.on('framesent', ({ payload }) => sent.push(String(payload)))
  // What has changed until now may still be on its way.
  for (let second = 0; second === 0 || (sent.length > 0 && second < 15); second++) {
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
    ask('POST', '/leave/other', {}),
    ask('GET', '/live/other/take', socketOf(secret)),
    ask('GET', '/live/other/take', { ...socketOf(key), origin: 'https://example.com' }),
    ask('POST', '/live/other/take', { ...mine, origin: 'https://example.com' }),
    ask('POST', '/live/other/take', { ...mine, host: 'example.com', origin: 'http://example.com' }),
    ask('GET', '/', { host: 'example.com' }),
  ])
  expect(refused).toEqual(refused.map(() => 403))
  expect(viewer.url()).not.toContain(secret)
})

test('the last tab that was opened shows the application, and the others can', async () => {
  const other = await viewer.context().newPage()
  await other.goto(wire.origin)
  await other.locator('canvas').waitFor()
  const [isTaken, isTakenThere] = [viewer, other].map(tab => tab.getByText('open in another tab'))
  await isTaken!.waitFor()
  await viewer.getByRole('button', { name: 'Use it here' }).click()
  await isTakenThere!.waitFor()
  await isTaken!.waitFor({ state: 'detached' })
  await other.reload()
  await isTaken!.waitFor()
  await other.close()
  await isTaken!.waitFor({ state: 'detached' })
})

test('who leaves closes the application, unless it has something to ask', async () => {
  await viewer.reload()
  await viewer.locator('canvas').waitFor()
  await application.main(({ BrowserWindow }) => {
    const { webContents } = BrowserWindow.getAllWindows()[0]! as Electron.BrowserWindow
    webContents.executeJavaScript('onbeforeunload = event => event.preventDefault()', true)
  })
  const before = lastAddress().href
  await viewer.goto('about:blank')
  await expect.poll(() => lastAddress().href).not.toBe(before)
  await viewer.goto(lastAddress().href)
  await viewer.locator('canvas').waitFor()
  await page.evaluate(() => {
    window.onbeforeunload = null
  })
  await viewer.close()
  expect(await application.exited).toBe(0)
  expect(application.output).toContain('The page was closed')
})
