import type { Application } from './application.ts'

/**
 * Keeps the main window's page busy for good. To the application it's the same as an endless loop, but a page that
 * waits for an answer leaves the processor to others.
 */
export function hangMainPage(application: Application): Promise<unknown> {
  return application.main(({ BrowserWindow, protocol }) => {
    protocol.unhandle('corvana-asset')
    protocol.handle('corvana-asset', () => new Promise(() => {}))
    return BrowserWindow.getAllWindows()[0]!.webContents.executeJavaScript(`void setTimeout(() => {
      for (;;) {
        const request = new XMLHttpRequest()
        request.open('GET', 'corvana-asset://preview/never/file', false)
        try { request.send() } catch {}
      }
    })`)
  })
}
