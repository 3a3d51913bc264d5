import { cancelThisWindow } from '../windows/index.ts'

/** The last resort when the application bundle can't run. It depends on nothing that could be missing too. */
export function showStartupFailure(error: unknown): void {
  console.error('[renderer-startup]', error)
  const root = document.getElementById('app')
  if (!root) return
  const message = document.createElement('p')
  message.textContent = 'Unable to start. Please reload.'
  const button = (label: string, action: () => void) => {
    const element = document.createElement('button')
    element.type = 'button'
    element.textContent = label
    element.addEventListener('click', action)
    return element
  }
  const buttons = [button('Reload', () => window.location.reload())]
  // A small window over the main one may have no other way to be closed, and the main one waits for it.
  const cancel = cancelThisWindow()
  if (cancel) buttons.push(button('Close', cancel))
  root.style.cssText =
    'display:flex;flex-direction:column;align-items:center;justify-content:center;gap:8px;min-height:100vh;font:13px system-ui,sans-serif;background:Canvas;color:CanvasText'
  root.replaceChildren(message, ...buttons)
}
