import { BrowserWindow, type NativeImage } from 'electron'
import { UserError } from '../base/user-error.ts'

/** Draws a visualisation in a window that nobody sees, and answers its picture. */
export async function captureVisualization(
  address: string,
  size: { width: number; height: number },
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
      offscreen: true,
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
    const image = await page.capturePage()
    if (image.isEmpty()) throw new UserError('Unable to capture the visualization.')
    return image
  } finally {
    window.destroy()
  }
}
