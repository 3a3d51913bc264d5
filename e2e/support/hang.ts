import type { Application } from './application.ts'

/**
 * Keeps the main window's page busy for good. To the application it's the same as an endless loop, but a page that
 * waits for an answer leaves the processor to others. `beforeunload`: from when it is asked to close.
 */
export function hangMainPage(application: Application, from?: 'beforeunload'): Promise<unknown> {
  return application.main(({ BrowserWindow, protocol }, from) => {
    protocol.unhandle('corvana-asset')
    protocol.handle('corvana-asset', () => new Promise(() => {}))
    const hang = `() => {
      for (;;) {
        const request = new XMLHttpRequest()
        request.open('GET', 'corvana-asset://preview/never/file', false)
        try { request.send() } catch {}
      }
    }`
    return BrowserWindow.getAllWindows()[0]!.webContents.executeJavaScript(
      from ? `addEventListener('${from}', ${hang})` : `void setTimeout(${hang})`,
    )
  }, from)
}
