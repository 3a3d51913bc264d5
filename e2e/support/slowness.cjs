/*
 * Loaded into the main process of an application under test when CORVANA_E2E_SLOW says so. What a busy machine does now
 * and then happens every time: pages draw and ask late, and files are written late. A test that reads too soon fails.
 */
const fs = require('node:fs/promises')
const { syncBuiltinESMExports } = require('node:module')
const { app } = require('electron')

const late = Number(process.env.CORVANA_E2E_SLOW)

for (const name of ['rename', 'writeFile', 'rm', 'readFile']) {
  const run = fs[name]
  fs[name] = async (...words) => {
    await new Promise(resolve => setTimeout(resolve, late))
    return run(...words)
  }
}
syncBuiltinESMExports()

/** Frames, what React draws without haste, and what is sent to the main process; all of it in its order. */
const source = `{
  const { cancelAnimationFrame, clearTimeout, requestAnimationFrame, setTimeout } = window
  const frames = new Map()
  let last = 1e6
  window.requestAnimationFrame = draw => {
    const id = ++last
    frames.set(id, setTimeout(() => {
      frames.set(id, 0)
      requestAnimationFrame(time => frames.delete(id) && draw(time))
    }, ${late}))
    return id
  }
  window.cancelAnimationFrame = id => {
    clearTimeout(frames.get(id))
    if (!frames.delete(id)) cancelAnimationFrame(id)
  }
  const { postMessage } = MessagePort.prototype
  let waiting = []
  let leaving = false
  const send = () => {
    const [port, words] = waiting.shift() ?? []
    if (port) postMessage.apply(port, words)
  }
  MessagePort.prototype.postMessage = function (...words) {
    if (leaving) return postMessage.apply(this, words)
    waiting.push([this, words])
    setTimeout(send, ${late})
  }
  // A page that closes has no time left, and says its last words at once.
  const hurry = () => {
    while (waiting.length) send()
  }
  addEventListener('beforeunload', hurry, true)
  addEventListener('pagehide', () => {
    hurry()
    leaving = true
  }, true)
}`
app.on('browser-window-created', (_event, window) => {
  const { loadURL } = window
  window.loadURL = async (...address) => {
    const { debugger: devTools } = window.webContents
    try {
      if (!devTools.isAttached()) devTools.attach()
      // The script goes with its session, and is for every page that the window loads.
      devTools.detach = () => {}
      await devTools.sendCommand('Page.enable')
      await devTools.sendCommand('Page.addScriptToEvaluateOnNewDocument', { source })
    } catch {
      // The window is closing already, which its own load will find out.
    }
    await loadURL.apply(window, address)
  }
})
