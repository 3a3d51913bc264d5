import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { userInfo } from 'node:os'
import path from 'node:path'
import { Worker } from 'node:worker_threads'
import { app } from '../app.ts'
import { BrowserWindow } from '../browser-window.ts'
import { SCREEN, WORK_AREA } from '../screen.ts'
import { pageSetup, WebContents } from '../web-contents.ts'
import { SharedClipboard } from './clipboard.ts'
import { Desktop } from './desktop.ts'
import { followFields } from './field-pickers.ts'
import { InputForwarder } from './input-forwarder.ts'
import type { Done, Told } from './messages.ts'
import type { WindowState } from './own-window.ts'
import { keepCaretBlinking } from './resting-caret.ts'
import { viewerPage } from './viewer-page.ts'
import { WindowPictures } from './window-pictures.ts'
import type { FromWorker, ToWorker, WorkerSetup } from './worker.ts'

/*
 * Lets a person see and use what runs in a browser without windows. Loaded beside the application by
 * CORVANA_HOST_HOOK; CORVANA_VIEWER_WINDOW names a Chromium that can open a window for it.
 *
 * `window-pictures.ts` and `page-pictures.ts` take pictures of the windows as they lie, `input-forwarder.ts` does in their
 * pages what the user does in the pictures, and `desktop.ts` stands in for the desktop's menus, questions and choice of files.
 * `viewer-server.ts` lets in one viewer of this machine and nobody else. A connection that is cut comes back by itself
 * (`page-connection.ts`); only a page that says goodbye ends the application.
 */

// Its other way to draw, without a graphics card, takes twice as long to hand out a picture.
app.commandLine.appendSwitch('use-angle', 'swiftshader')
// Text and shapes, though, the processor draws twice as fast by itself.
app.commandLine.appendSwitch('disable-gpu-rasterization')
// And of a canvas that is only cleared it would, after a while, go on showing what was there.
app.commandLine.appendSwitch('disable-accelerated-2d-canvas')
SCREEN.isSeen = true

const folder = path.join(app.getPath('sessionData'), 'Viewer')
const portFile = path.join(folder, 'port')
const program = process.env.CORVANA_VIEWER_WINDOW
// It is for this process, not for the programs that it starts.
delete process.env.CORVANA_VIEWER_WINDOW
const workerData: WorkerSetup = {
  page: viewerPage,
  folder: path.join(folder, 'dropped'),
  window: program ? { program, profile: path.join(folder, 'profile'), width: 1400, height: 800 } : undefined,
  port: existsSync(portFile) ? Number(readFileSync(portFile, 'utf8')) || 0 : 0,
}
// Without the application's own start arguments, which would load the host once more.
const worker = new Worker(new URL('./viewer-worker.js', import.meta.url), { workerData, execArgv: [] })
const post = (message: ToWorker) => worker.postMessage(message)
const tell = (told: Told, picture?: string) => post({ type: 'tell', told, picture })

let isSeen = false
const pictures = new WindowPictures(tell, page => input.inputOf(page))
const clipboard = new SharedClipboard(tell)
const desktop = new Desktop(
  tell,
  (id, question) => {
    const answer = new Int32Array(new SharedArrayBuffer(4))
    post({ type: 'ask', id, question, answer })
    Atomics.wait(answer, 0, 0)
    return answer[0]! - 1
  },
  () => isSeen,
)
const input = new InputForwarder(tell, desktop.chooseFiles)
pageSetup.current = (page, session) =>
  followFields(session, {
    choose: (place, entries) => desktop.choose(place && pictures.placeOn(page, place), entries, true),
    fill: (place, field) => desktop.fill(place && pictures.placeOn(page, place), field),
  })

/** The one that fills the viewer; others lie over it. */
const mainWindow = () => BrowserWindow.getAllWindows().find(window => !window.getParentWindow())

const fillViewer = () => {
  mainWindow()?.setBounds(WORK_AREA)
  // The others stay within it.
  for (const window of BrowserWindow.getAllWindows()) window.setBounds({})
}

app.on('browser-window-created', (_event, window: BrowserWindow) => {
  if (window !== mainWindow()) return
  const follow = (event: string, state: WindowState) =>
    window.on(event, () => {
      post({ type: 'state', state })
      fillViewer()
    })
  follow('maximize', 'maximized')
  follow('unmaximize', 'normal')
  follow('enter-full-screen', 'fullscreen')
  follow('leave-full-screen', 'normal')
  window.on('minimize', () => {
    post({ type: 'state', state: 'minimized' })
    // Only the viewer's window lies down. When that comes back, this one must be there.
    window.restore()
    window.focus()
  })
  fillViewer()
})

async function take(event: Done): Promise<void> {
  switch (event.type) {
    case 'size':
      Object.assign(WORK_AREA, { width: event.width, height: event.height })
      fillViewer()
      if (event.density === SCREEN.density) return
      SCREEN.density = event.density
      for (const page of WebContents.getAllWebContents()) page.refresh()
      return
    case 'pointer':
      return input.pointer(event)
    case 'wheel':
      return input.wheel(event)
    case 'key':
      pictures.awaitChange()
      return input.key(event)
    case 'text':
      return input.text(event)
    case 'composition':
      return input.composition(event)
    case 'clipboard':
      return clipboard.take(event.parts)
    case 'dropped':
      return input.drop(event)
    case 'move':
      return BrowserWindow.fromId(event.window)?.setPosition(event.x, event.y)
    case 'close':
      return BrowserWindow.fromId(event.window)?.close()
    case 'folder':
      return desktop.list(event.id, event.folder, event.create)
    case 'answer':
      return desktop.answer(event.id, event.answer)
  }
}

async function closeUnseen(address: string): Promise<void> {
  if (await mainWindow()?.tryClose()) return
  console.log(`Something could not be saved, so Corvana still runs. See it at ${address}`)
}

/** Whoever sits at another computer reaches this one's addresses through the connection that he came by. */
function wayHere(address: string): string {
  const [, , server, sshPort] = process.env.SSH_CONNECTION?.split(' ') ?? []
  if (!server) return ''
  const { port } = new URL(address)
  const words = ['ssh', '-N', '-L', `${port}:127.0.0.1:${port}`, ...(sshPort === '22' ? [] : ['-p', sshPort])]
  return `\nTo open it on your own computer, first run there: ${words.join(' ')} ${userInfo().username}@${server}`
}

/** One after another: what is pasted must be there before the key that pastes it. */
let taking: Promise<unknown> = Promise.resolve()

worker.on('message', (message: FromWorker) => {
  switch (message.type) {
    case 'port':
      mkdirSync(folder, { recursive: true, mode: 0o700 })
      writeFileSync(portFile, `${message.port}`)
      return
    case 'address':
      console.log(`See and use it on this machine at ${message.address}${wayHere(message.address)}`)
      return
    case 'lost':
      console.log(`The connection to the browser was lost. To go on in another one, open ${message.address}`)
      return
    case 'entered':
      isSeen = true
      pictures.start()
      desktop.repeat()
      keepCaretBlinking()
      void clipboard.follow()
      return
    case 'done':
      // The next pictures wait for it.
      if (message.event.type === 'drawn') return pictures.drawn(message.event.page, message.event.number)
      taking = taking
        .then(() => take(message.event))
        // Whoever only moves or zooms the browser doesn't write.
        .then(() => message.event.type === 'size' || keepCaretBlinking())
        .catch(error => console.error('The viewer failed:', error))
      return
    case 'close':
      mainWindow()?.close()
      return
    case 'left':
      console.log('The page was closed, so Corvana closes, too.')
      isSeen = false
      pictures.stop()
      desktop.cancel()
      void closeUnseen(message.address)
  }
})
worker.on('error', error => console.error('The viewer ended:', error))
// It alone keeps no application running.
worker.unref()
app.on('quit', () => post({ type: 'end' }))
app.on('quit', () => rmSync(workerData.folder, { recursive: true, force: true }))
