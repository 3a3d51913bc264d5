/*
 * Draws the application's windows as stacked canvases in a browser tab, and turns the mouse, keys,
 * pastes and drops there into messages. Incoming layer lists go through `hear` to `arrange`, which
 * keeps the `shown` map in step; incoming pictures go through `draw` to the canvas of their page.
 * Input finds its page and its coordinates through the same map. Pointer, wheel, key and text
 * events wait in one promise chain, so that a slow paste keeps its place among them, while the
 * rest is sent directly. The connection is entered last, when all that its callbacks use exists.
 */
import { TITLE_BAR_HEIGHT } from '../screen.ts'
import { type Done, FAREWELL, type Layer, type Told } from './messages.ts'
import { createConnection } from './page-connection.ts'
import { createDrawing } from './page-drawing.ts'
import { createQuestions } from './page-questions.ts'

/*
 * The page that shows the application's windows, and passes on what the user does in them. Its functions reach the
 * browser as text, so each may use only its arguments and the page's own globals.
 */

function showWindows(
  openConnection: typeof createConnection,
  openQuestions: typeof createQuestions,
  openDrawing: typeof createDrawing,
  farewell: number,
): void {
  const stage = document.getElementById('stage')!
  const keyboard = document.getElementById('keyboard') as HTMLTextAreaElement
  const drawOn = openDrawing()

  interface Shown {
    layer: Layer
    frame: HTMLElement
    picture: HTMLCanvasElement
  }
  // Keyed by the page's id, which is also in each frame's `data-page`, so that an event's target
  // leads back to its entry.
  const shown = new Map<number, Shown>()

  // Only builds the elements. `arrange` gives them their place and puts them on the stage.
  const createLayer = (layer: Layer): Shown => {
    const frame = document.createElement('div')
    frame.className = 'layer'
    frame.dataset.page = `${layer.page}`
    const picture = document.createElement('canvas')
    // The pointer finds all of it before the first picture has come, too.
    picture.style.width = picture.style.height = '100%'
    frame.append(picture)
    if (layer.title !== undefined) frame.append(createTitleBar(layer.window))
    return { layer, frame, picture }
  }
  const createTitleBar = (id: number): HTMLElement => {
    const bar = document.createElement('header')
    const close = document.createElement('button')
    close.ariaLabel = 'Close window'
    close.textContent = '✕'
    // Only asks. The layer stays until a list of layers comes without its page.
    close.onclick = () => send({ type: 'close', window: id })
    bar.append(document.createElement('span'), close)
    // Capture keeps the moves coming to the bar when the pointer outruns it. The close button is
    // left out, or its click would go to the bar.
    bar.onpointerdown = ({ target, pointerId }) => target === close || bar.setPointerCapture(pointerId)
    bar.onpointermove = ({ movementX, movementY, buttons }) => {
      // Looked up at each move, since `arrange` puts a new layer object in the entry whenever a
      // list comes.
      const layer = [...shown.values()].find(one => one.frame.contains(bar))?.layer
      if (!layer || buttons !== 1) return
      // The sum is kept here, so moves add up before an answer comes: from x 100, steps of 3 and 4
      // send 103 and 107. The frame itself moves only with the next list.
      layer.x += movementX
      layer.y += movementY
      send({ type: 'move', window: id, x: layer.x, y: layer.y })
    }
    return bar
  }

  // The list is the whole truth: a page that isn't in it loses its frame, and its order is the
  // stacking order, the last one uppermost.
  const arrange = (layers: Layer[]) => {
    for (const [page, { frame }] of shown) {
      if (layers.some(layer => layer.page === page)) continue
      frame.remove()
      shown.delete(page)
    }
    for (const [index, layer] of layers.entries()) {
      // A known page keeps its canvas, and with it the last picture, while its window moves or
      // changes size.
      const one = shown.get(layer.page) ?? createLayer(layer)
      shown.set(layer.page, one)
      one.layer = layer
      const { x, y, width, height, radius, blocked, title } = layer
      // This replaces all inline styles of the frame, so whatever must outlast a new list belongs
      // on the canvas or in a class.
      one.frame.style.cssText = `left:${x}px;top:${y}px;width:${width}px;height:${height}px;z-index:${index}`
      one.picture.style.borderRadius = `${radius}px`
      one.frame.classList.toggle('blocked', blocked)
      const name = one.frame.querySelector('header span')
      if (name) name.textContent = title ?? ''
      if (!one.frame.isConnected) stage.append(one.frame)
    }
  }

  const draw = async (told: Extract<Told, { type: 'picture' }>, picture: ArrayBuffer) => {
    const { page, number } = told
    const canvas = shown.get(page)?.picture
    // A page may have gone while its picture was on the way. It is then not drawn but still
    // answered, because the sender waits for that.
    if (canvas) await drawOn(canvas, told, picture)
    send({ type: 'drawn', page, number })
  }

  const hear = (told: Told) => {
    switch (told.type) {
      case 'layers':
        return arrange(told.layers)
      case 'cursor':
        stage.style.cursor = told.cursor
        return
      case 'clipboard':
        return void questions.fillClipboard(told.parts)
      case 'link':
        return void window.open(told.address, '_blank', 'noopener')
      default:
        // Questions and menus also get the pointer's last place in the window.
        questions.hear(told, pointer)
    }
  }

  const tellSize = () =>
    send({ type: 'size', width: innerWidth, height: innerHeight, density: devicePixelRatio })
  addEventListener('resize', tellSize)
  // `tellSize` uses `send`, which exists only after this line, so it can't be called while the
  // connection is being made.
  const { enter, send, upload } = openConnection(farewell, hear, draw, tellSize)
  const questions = openQuestions(send, () => keyboard.focus())
  /** The clipboard is read in its own time, and what is done after a paste must not overtake it. */
  let turn = Promise.resolve()
  // Each event is sent after those before it. Even with nothing to wait for, it goes out a moment
  // after the handler has returned.
  const act = (event: Done) => {
    turn = turn.then(() => send(event))
  }

  // A button that is held belongs to the page that it went down on.
  let held: Shown | undefined
  // Counted from the tab's corner, not from that of a page.
  let pointer = { x: 0, y: 0 }
  // One bit for each key, as the DevTools protocol counts them: Ctrl with Shift is 2 + 8 = 10.
  const modifiersOf = (event: MouseEvent | KeyboardEvent) =>
    Number(event.altKey) + 2 * Number(event.ctrlKey) + 4 * Number(event.metaKey) + 8 * Number(event.shiftKey)
  // Only a canvas counts, so title bars, questions and menus give undefined. So does a blocked
  // window: its canvas takes no pointer events, and the target is the frame around it.
  const under = (event: MouseEvent) => {
    const frame =
      event.target instanceof HTMLCanvasElement ? event.target.closest<HTMLElement>('.layer') : null
    return frame ? shown.get(Number(frame.dataset.page)) : undefined
  }
  // From the tab's coordinates to the page's own: a click at 250,180 on a layer at 200,100 is at
  // 50,80. For a held page the result may be negative or beyond its size.
  const at = ({ layer }: Shown, event: MouseEvent) => ({
    page: layer.page,
    x: event.clientX - layer.x,
    y: event.clientY - layer.y,
    button: event.button,
    buttons: event.buttons,
    clicks: event.detail,
    modifiers: modifiersOf(event),
  })
  let entered: Shown | undefined
  addEventListener('mousemove', event => {
    pointer = { x: event.clientX, y: event.clientY }
    const target = held ?? under(event)
    // What was lit up under the pointer must know that it has gone.
    if (entered && entered !== target) {
      // The -1 stands after the spread to override the real place, and lies outside any page.
      act({ type: 'pointer', kind: 'mouseMoved', ...at(entered, event), x: -1, y: -1 })
    }
    entered = target
    if (target) act({ type: 'pointer', kind: 'mouseMoved', ...at(target, event) })
  })
  addEventListener('mousedown', event => {
    // A press beside what waits for an answer leaves it the keyboard.
    if (!(event.target as Element).closest(':is(.cover, .menus) :is(button, input, select)'))
      event.preventDefault()
    // A press on a title bar or beside all pages gives undefined, which also clears an earlier
    // hold, and nothing is sent.
    held = under(event)
    if (!held) return
    // An input method opens its list beside the field.
    keyboard.style.translate = `${event.clientX}px ${event.clientY}px`
    keyboard.focus()
    act({ type: 'pointer', kind: 'mousePressed', ...at(held, event) })
  })
  addEventListener('mouseup', event => {
    // Goes to the page of the press even when the pointer is now over another one. A release
    // without such a press is dropped.
    if (held) act({ type: 'pointer', kind: 'mouseReleased', ...at(held, event) })
    held = undefined
  })
  addEventListener('contextmenu', event => event.preventDefault())
  stage.addEventListener(
    'wheel',
    event => {
      // Keeps the tab from scrolling or zooming. Browsers ignore this call in a passive listener,
      // hence the option below.
      event.preventDefault()
      const target = under(event)
      if (target) act({ type: 'wheel', ...at(target, event), deltaX: event.deltaX, deltaY: event.deltaY })
    },
    { passive: false },
  )

  // The field takes what an input method writes; plain keys go on before it sees them.
  let pasteKey: KeyboardEvent | undefined
  const passKey = (event: KeyboardEvent) => {
    // These keys belong to an input method or begin an accent; 229 is the code that browsers give
    // to a key that an input method handles. Their result comes through the composition and input
    // events.
    if (event.isComposing || event.keyCode === 229 || event.key === 'Dead') return
    if (event.type === 'keydown' && event.key.toLowerCase() === 'v' && (event.ctrlKey || event.metaKey)) {
      // The browser first gives the field what the desktop's clipboard holds.
      pasteKey = event
      return
    }
    // Without this the field would write the character too, and the input listener would send it a
    // second time.
    event.preventDefault()
    act(keyOf(event))
  }
  const keyOf = (event: KeyboardEvent): Done => {
    const { type, key, code, keyCode, location, repeat } = event
    const modifiers = modifiersOf(event)
    return {
      type: 'key',
      isDown: type === 'keydown',
      key,
      code,
      keyCode,
      modifiers,
      location,
      isRepeat: repeat,
    }
  }
  keyboard.addEventListener('keydown', passKey)
  keyboard.addEventListener('keyup', passKey)
  // The caret stands behind what is written so far: "ni" has start and end 2.
  keyboard.addEventListener('compositionupdate', ({ data }) =>
    act({ type: 'composition', text: data, start: data.length, end: data.length }),
  )
  // The finished text replaces the composition. The field is emptied, so that the next one starts
  // from nothing.
  keyboard.addEventListener('compositionend', ({ data }) => {
    act({ type: 'text', text: data })
    keyboard.value = ''
  })
  keyboard.addEventListener('input', event => {
    const { isComposing, data } = event as InputEvent
    if (isComposing) return
    // An input event that follows the end of a composition finds the field already emptied, so the
    // text isn't sent twice.
    if (data && keyboard.value) act({ type: 'text', text: data })
    keyboard.value = ''
  })
  keyboard.addEventListener('paste', event => {
    event.preventDefault()
    // Called at once, because the clipboard's data can be read only during the event.
    const told = questions.sendClipboard(event.clipboardData!)
    const paste = async () => {
      await told
      // Sent directly, since this already runs in its turn. Through `act` the key would land
      // behind whatever was typed meanwhile: with Ctrl+V and then Enter, Enter would come first.
      if (pasteKey) send(keyOf(pasteKey))
    }
    // What can't be read is not pasted, and holds up nothing.
    turn = turn.then(paste).catch(() => {})
  })

  // Without this a browser allows no drop, and the next listener would never be called.
  addEventListener('dragover', event => event.preventDefault())
  addEventListener('drop', async event => {
    event.preventDefault()
    const target = under(event)
    // Worked out before the uploads, during which the window may move. The dropped items, too, can
    // be read only until the first await.
    const place = target && at(target, event)
    if (!place) return
    // A folder can't be read here.
    const dropped = [...(event.dataTransfer?.items ?? [])]
      .filter(item => !item.webkitGetAsEntry()?.isDirectory)
      .flatMap(item => item.getAsFile() ?? [])
    const files: string[] = []
    // One after another, so the list keeps the order of the drop. If one fails, no message
    // follows.
    for (const file of dropped) files.push(await upload(file))
    if (files.length > 0) send({ type: 'dropped', page: place.page, x: place.x, y: place.y, files })
  })

  // Keys are heard from the start, before the first click on a page.
  keyboard.focus()
  void enter()
}

/** Its own questions and menus look like those of the application, beside which they are seen. */
export const viewerPage = {
  script: `(${showWindows})(${createConnection}, ${createQuestions}, ${createDrawing}, ${FAREWELL})`,
  text: `<!doctype html>
<meta charset="utf-8">
<title>Corvana</title>
<style>
  html, body { margin: 0; height: 100%; overflow: hidden; font: 13px/1.45 system-ui, sans-serif; color: #171717; background: #fff }
  #stage { position: absolute; inset: 0 }
  #keyboard { position: fixed; left: 0; top: 0; width: 1px; height: 1px; opacity: 0; border: 0; padding: 0; resize: none; pointer-events: none }
  .layer { position: absolute }
  .layer canvas { position: absolute; left: 0; top: 0 }
  .layer header { position: absolute; left: 0; right: 0; bottom: 100%; display: flex; align-items: center; gap: 8px; height: ${TITLE_BAR_HEIGHT}px; padding: 0 6px 0 12px;
    cursor: default; user-select: none; background: #f2f2f2; border: 1px solid #dedede; border-bottom: 0; border-radius: 8px 8px 0 0; box-sizing: border-box }
  .layer:has(header) { background: #fff; box-shadow: 0 0 0 1px #dedede, 0 12px 40px rgb(0 0 0 / 25%) }
  .layer header span { flex: 1; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; font-weight: 600 }
  .blocked canvas { pointer-events: none }
  .notice { position: fixed; inset: 0; z-index: 200000; display: flex; flex-direction: column; gap: 12px; align-items: center; justify-content: center;
    background: rgb(255 255 255 / 85%); color: #606060 }
  button { font: inherit; color: #171717; padding: 4px 12px; border: 1px solid #dedede; border-radius: 6px; background: #fff }
  button:hover { background: #f2f2f2 }
  button:focus-visible, input:focus-visible, select:focus-visible { outline: 2px solid #777; outline-offset: 1px }
  header button { padding: 2px 7px; border: 0; background: none }
  .cover { position: fixed; inset: 0; z-index: 100000; outline: 0; display: grid; place-items: center; background: rgb(0 0 0 / 25%) }
  .box { box-sizing: border-box; width: min(460px, 92vw); padding: 20px; border: 1px solid #dedede; border-radius: 12px; background: #fff; box-shadow: 0 12px 40px rgb(0 0 0 / 25%) }
  .box h1 { margin: 0 0 6px; font-size: 14px }
  .box p { margin: 0 0 14px; white-space: pre-wrap; overflow-wrap: anywhere; color: #606060 }
  .box footer { display: flex; justify-content: flex-end; gap: 8px; margin-top: 14px }
  .box .main { color: #fff; border-color: #171717; background: #171717 }
  .box input { box-sizing: border-box; width: 100%; margin-bottom: 8px; padding: 5px 8px; font: inherit; border: 1px solid #dedede; border-radius: 6px }
  .box .line { display: flex; gap: 8px }
  .box .line button { flex: none; margin-bottom: 8px }
  .box select { box-sizing: border-box; width: 100%; padding: 4px; font: inherit; border: 1px solid #dedede; border-radius: 6px }
  .box option { padding: 3px 6px; border-radius: 4px }
  .box p:empty { display: none }
  .menu [role=menuitem]:not([aria-disabled]):is(:hover, :focus) { background: #f2f2f2 }
  .menus { position: fixed; inset: 0; z-index: 100000 }
  .menu { position: fixed; box-sizing: border-box; min-width: 180px; max-height: calc(100vh - 8px); overflow: auto; padding: 6px; border: 1px solid #dedede; border-radius: 16px; background: #fff;
    font: 500 12px/16px system-ui, sans-serif; box-shadow: 0 8px 24px -4px rgb(0 0 0 / 14%), 0 2px 6px rgb(0 0 0 / 6%); user-select: none }
  .menu [role=menuitem] { display: flex; gap: 24px; padding: 8px; border-radius: 10px; outline: 0; cursor: default }
  .menu [role=menuitem] span { flex: 1 }
  .menu kbd { font: inherit; font-weight: 400; color: #606060 }
  .menu [aria-disabled], .menu [aria-disabled] kbd { color: #a2a2a2 }
  ::-webkit-scrollbar { width: 8px }
  ::-webkit-scrollbar-thumb { border-radius: 4px; background: #ccc }
  .field { display: flex; gap: 6px }
  .menu hr { margin: 4px 6px; border: 0; border-top: 1px solid #dedede }
</style>
<div id="stage"></div>
<textarea id="keyboard" aria-label="Keyboard" autocomplete="off" spellcheck="false"></textarea>
<script type="module" src="/viewer.js"></script>`,
}
