/*
 * Loaded into the main process of an application under test, on Electron and on the desktop host alike. It runs the
 * functions that a test sends, and ends the application when the test is gone.
 */
const recorded = { external: [], opened: [], revealed: [], errors: [], popups: [] }

const electron = require('electron')
if (process.env.CORVANA_E2E_SLOW) require('./slowness.cjs')
const { app, dialog, Menu, shell } = electron
// A test's page lives for seconds. Optimizing what it runs as early as for a user takes longer than it saves.
// Where speed is measured, everything is prepared as for a user, too.
if (process.env.CORVANA_E2E_ON_DEMAND === '1')
  app.commandLine.appendSwitch('js-flags', '--invocation-count-for-maglev=4000')
// A test opens nothing on the desktop of whoever runs it.
shell.openExternal = async address => void recorded.external.push(address)
shell.openPath = async file => {
  recorded.opened.push(file)
  return ''
}
shell.showItemInFolder = file => void recorded.revealed.push(file)
dialog.showErrorBox = (title, text) => void recorded.errors.push({ title, text })
const { popup } = Menu.prototype
Menu.prototype.popup = function (options) {
  recorded.popups.push(this)
  // On Electron a menu takes the desktop's pointer; the test chooses from the object instead.
  if (process.env.CORVANA_E2E_HOST !== 'electron') popup.call(this, options)
}

const untouched = [dialog, shell].map(api => [api, { ...api }])
const places = new Map()
const usedOverlays = new Set()
app.on('browser-window-created', (_event, window) => {
  if (window.getParentWindow()) window.on('show', () => usedOverlays.add(window))
  else places.set(window, window.getBounds())
  window.once('closed', () => {
    places.delete(window)
    usedOverlays.delete(window)
  })
})
function restore() {
  for (const [api, functions] of untouched) Object.assign(api, functions)
  for (const list of Object.values(recorded)) list.length = 0
  electron.clipboard.clear()
  electron.app.accessibilitySupportEnabled = false
  // Their pages still hold what they showed last. The application makes them again with its next page.
  for (const overlay of usedOverlays) overlay.destroy()
  for (const [window, place] of places) {
    window.setBounds(place)
    window.focus()
    // The page of a test that ended in the middle of a save would ask before it goes.
    const ask = dialog.showMessageBoxSync
    dialog.showMessageBoxSync = () => 1
    window.webContents.once('did-navigate', () => {
      dialog.showMessageBoxSync = ask
    })
  }
}

// Most tests are about the workspace, so they start as someone who has been through the welcome and went on without an
// account. The page keeps that choice only as long as the application runs: it has to be there before the page is.
const marks = [
  process.env.CORVANA_E2E_GUEST === '1' && 'corvana-guest-mode',
  process.env.CORVANA_E2E_ON_DEMAND === '1' && 'corvana-loads-on-demand',
].filter(Boolean)
if (marks.length > 0) {
  const source = `if (window === top) for (const mark of ${JSON.stringify(marks)}) sessionStorage.setItem(mark, 'true')`
  app.on('browser-window-created', (_event, window) => {
    if (window.getParentWindow()) return
    const { loadURL } = window
    window.loadURL = async (...address) => {
      const { debugger: devTools } = window.webContents
      try {
        devTools.attach()
        await devTools.sendCommand('Page.enable')
        await devTools.sendCommand('Page.addScriptToEvaluateOnNewDocument', { source })
      } catch {
        // The window is closing already, which its own load will find out.
      }
      await loadURL.apply(window, address)
      if (devTools.isAttached()) devTools.detach()
    }
  })
}

process.on('message', async ({ id, source, argument }) => {
  try {
    const run = new Function(`return (${source})`)()
    const value = await run({ ...electron, recorded, restore }, argument)
    process.send({ id, value })
  } catch (error) {
    process.send({ id, error: error?.stack ?? String(error) })
  }
})
process.on('disconnect', () => process.exit(1))
// The test may have gone while the application was starting.
if (!process.connected) process.exit(1)
// The channel alone keeps no application running.
process.channel?.unref()
