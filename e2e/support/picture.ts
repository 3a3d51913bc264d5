import type { Page } from 'playwright-core'
import type { Application } from './application.ts'

interface Layer {
  x: number
  y: number
  width: number
  height: number
  radius: number
  image: string
}

/**
 * A picture of the main window as a person would see it: its page, the views that lie over it, and every window of
 * the application that is open above. Each is a page of its own, so they are laid on each other here.
 */
export async function takePicture(application: Application, file: string): Promise<void> {
  const layers = await application.main(async ({ BrowserWindow }) => {
    const found: Layer[] = []
    // From the undermost: the main window was created first, the focused one lies on top.
    const windows = BrowserWindow.getAllWindows().filter(window => window.isVisible())
    windows.sort((one, other) => Number(one.isFocused()) - Number(other.isFocused()))
    windows.sort((one, other) => Number(!!one.getParentWindow()) - Number(!!other.getParentWindow()))
    for (const window of windows) {
      const place = window.getContentBounds()
      const image = (await window.webContents.capturePage()).toDataURL()
      found.push({ ...place, radius: 0, image })
      for (const view of window.contentView.children as Electron.WebContentsView[]) {
        const bounds = view.getBounds()
        const hidden = 'getVisible' in view && !view.getVisible()
        if (!view.webContents || hidden || bounds.width < 1 || bounds.height < 1) continue
        found.push({
          x: place.x + bounds.x,
          y: place.y + bounds.y,
          width: bounds.width,
          height: bounds.height,
          radius: (view as { borderRadius?: number }).borderRadius ?? 0,
          image: (await view.webContents.capturePage()).toDataURL(),
        })
      }
    }
    return found
  })
  const main = layers[0]
  if (!main) throw new Error('No window is open.')
  const context = (await application.browser()).contexts()[0]!
  const page: Page = await context.newPage()
  try {
    await page.setViewportSize({ width: main.width, height: main.height })
    await page.setContent(
      `<body style="margin:0;overflow:hidden">${layers
        .map(
          ({ x, y, width, height, radius, image }) =>
            `<img alt="" src="${image}" style="position:absolute;left:${x - main.x}px;top:${y - main.y}px;width:${width}px;` +
            // What hasn't drawn anything yet is a white window.
            `height:${height}px;border-radius:${radius}px${image.endsWith(',') ? ';background:white' : ''}">`,
        )
        .join('')}</body>`,
    )
    await page.screenshot({ path: file })
  } finally {
    await page.close()
  }
}
