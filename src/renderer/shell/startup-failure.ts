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
  root.replaceChildren(message, reload)
}
