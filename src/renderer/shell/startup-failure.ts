/** The last resort when the application bundle can't run. It depends on nothing that could be missing too. */
export function showStartupFailure(error: unknown): void {
  console.error('[renderer-startup]', error)
  const root = document.getElementById('app')
  if (!root) return
  const message = document.createElement('p')
  message.textContent = 'Unable to start. Please reload.'
  const reload = document.createElement('button')
  reload.type = 'button'
  reload.textContent = 'Reload'
  reload.addEventListener('click', () => window.location.reload())
  root.style.cssText =
    'display:flex;flex-direction:column;align-items:center;justify-content:center;gap:8px;min-height:100vh;font:13px system-ui,sans-serif'
  root.replaceChildren(message, reload)
}
