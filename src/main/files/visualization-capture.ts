import { setTimeout as delay } from 'node:timers/promises'
import { BrowserWindow, type NativeImage, type WebContents } from 'electron'
import { settlesWithin } from '../../shared/settles-within.ts'
import { UserError } from '../base/user-error.ts'

/** A page can't change what it finds there. */
const OWN_WORLD = 1235
const NEXT_FRAMES = 'new Promise(drawn => requestAnimationFrame(() => requestAnimationFrame(() => drawn())))'
const FRAME_LIMIT_MS = 2000
const ATTEMPTS = 20
const PAUSE_MS = 100

/** Draws a visualisation in a window that nobody sees, and answers its picture. The preload closes the page. */
export async function captureVisualization(
  address: string,
  size: { width: number; height: number },
  preload: string,
): Promise<NativeImage> {
  const window = new BrowserWindow({
    ...size,
    backgroundColor: '#ffffff',
    enableLargerThanScreen: true,
    frame: false,
    paintWhenInitiallyHidden: true,
    show: false,
    useContentSize: true,
    webPreferences: {
      contextIsolation: true,
      nodeIntegration: false,
      nodeIntegrationInSubFrames: true,
      offscreen: true,
      preload,
      sandbox: true,
    },
  })
  try {
    const page = window.webContents
    page.setWindowOpenHandler(() => ({ action: 'deny' }))
    // Going elsewhere would send data out in the address. The frame in the chat is held by its page's own policy.
    page.on('will-navigate', event => event.preventDefault())
    page.on('will-redirect', event => event.preventDefault())
    await window.loadURL(address)
    return await pictureOf(page)
  } finally {
    window.destroy()
  }
}

/** A page that has loaded may not have been drawn, and then the platform refuses to take its picture. */
async function pictureOf(page: WebContents): Promise<NativeImage> {
  const drawn = page.executeJavaScriptInIsolatedWorld(OWN_WORLD, [{ code: NEXT_FRAMES }])
  await settlesWithin(drawn, FRAME_LIMIT_MS)
  let cause: unknown
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    if (attempt > 0) await delay(PAUSE_MS)
    try {
      const image = await page.capturePage()
      if (!image.isEmpty()) return image
    } catch (error) {
      cause = error
    }
  }
  throw new UserError('Unable to capture the visualization.', { cause })
}
