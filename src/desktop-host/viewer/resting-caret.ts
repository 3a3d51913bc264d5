import { WebContents } from '../web-contents.ts'

/** Most desktops let it blink no longer. */
const BLINK_MS = 10_000

let next: NodeJS.Timeout | undefined
let isResting = false

/**
 * Each blink of a caret is a new picture of the whole window. When the user has done nothing for a while it stays, as
 * on most desktops, and so the machine rests.
 */
export function keepCaretBlinking(): void {
  clearTimeout(next)
  next = setTimeout(() => setBlinking(false), BLINK_MS).unref()
  if (isResting) setBlinking(true)
}

function setBlinking(isBlinking: boolean): void {
  isResting = !isBlinking
  const change = `document.documentElement.style.setProperty('caret-animation', '${isBlinking ? '' : 'manual'}')`
  for (const page of WebContents.getAllWebContents()) {
    // Pages of the web keep their looks.
    if (page.session.handlers) page.executeJavaScript(change).catch(() => {})
  }
}
