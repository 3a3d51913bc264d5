import { fromBrowserAddress } from './addresses.ts'
import { onOpenedTarget } from './browser.ts'
import { BrowserWindow } from './browser-window.ts'
import { WebContents, type WindowOpenDetails } from './web-contents.ts'

/** What the browser tells of a window that a page wants, in Electron's words. */
function openDetails(wanted: Record<string, unknown>, opener: WebContents): WindowOpenDetails {
  const features = ((wanted.windowFeatures as string[] | undefined) ?? []).filter(word => word.includes('='))
  const asked = wanted.disposition as string | undefined
  return {
    url: fromBrowserAddress(wanted.url as string),
    frameName: wanted.windowName === '_blank' ? '' : String(wanted.windowName ?? ''),
    features: features.join(),
    disposition:
      asked === 'newTab' ? 'background-tab' : asked || features.length > 0 ? 'new-window' : 'foreground-tab',
    referrer: { url: opener.getURL(), policy: 'strict-origin-when-cross-origin' },
  }
}

/** A page has opened another: the application decides, before anything of it has loaded. */
onOpenedTarget(async (wanted, target) => {
  const opener = WebContents.fromDevToolsTargetId(wanted.openerId as string)
  const details = opener && openDetails(wanted, opener)
  const answer = details && opener.answerWindowOpen(details)
  if (!answer || answer.action === 'deny') {
    // Closed before it has run, it would leave its opener waiting for ever. So it runs, but may ask for nothing.
    const { session, targetId } = target
    session.tell('Fetch.enable', { patterns: [{ urlPattern: '*' }] })
    await session.send('Runtime.runIfWaitingForDebugger').catch(() => {})
    session.pipe.root.tell('Target.closeTarget', { targetId })
    return
  }
  const options = answer.overrideBrowserWindowOptions ?? {}
  const size = Object.fromEntries(
    details.features.split(',').flatMap(word => {
      const [, name, value] = /^(width|height)=(\d+)$/.exec(word) ?? []
      return name ? [[name, Number(value)]] : []
    }),
  )
  const { width = 800, height = 600 } = { ...size, ...options }
  const preferences = { session: opener.session, ...options.webPreferences }
  const page = new WebContents(preferences, { width, height }, target)
  const window = new BrowserWindow({ ...size, ...options, webContents: page })
  page.resizeTo(window.getContentBounds())
  opener.emit('did-create-window', window, { ...details, options })
})
