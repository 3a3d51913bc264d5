import { WebContents } from '../web-contents.ts'

/** Most desktops let it blink no longer. */
const BLINK_MS = 10_000

let next: NodeJS.Timeout | undefined
let resting: WebContents | undefined

/**
 * Each blink of a caret is a new picture of the whole window. When the user has done nothing for a while it stays, as
 * on most desktops, and so the machine rests.
 */
export function keepCaretBlinking(): void {
  clearTimeout(next)
  next = setTimeout(() => {
    const page = WebContents.getFocusedWebContents()
    // Pages of the web keep their looks.
    if (!page?.session.handlers) return
    resting = page
    setAnimation(page, 'manual')
  }, BLINK_MS).unref()
  if (resting?.isDestroyed() === false) setAnimation(resting, '')
  resting = undefined
}

const setAnimation = (page: WebContents, animation: 'manual' | '') =>
  void page
    .executeJavaScript(`document.documentElement.style.setProperty('caret-animation', '${animation}')`)
    .catch(() => {})
