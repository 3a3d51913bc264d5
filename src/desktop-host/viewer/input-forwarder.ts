import { once } from 'node:events'
import { BrowserWindow } from '../browser-window.ts'
import type { Fields } from '../devtools-pipe.ts'
import { SCREEN } from '../screen.ts'
import { WebContents } from '../web-contents.ts'
import type { Done, Key, Told } from './messages.ts'
import { PageInput } from './page-input.ts'

type Event<Type extends Done['type']> = Extract<Done, { type: Type }>

const CONTROL_OR_META = 2 | 4
const BUTTONS = ['left', 'middle', 'right', 'back', 'forward']

/** Mouse, keys and dropped files: what the user does in the picture of a page is done in that page. */
export class InputForwarder {
  /** What is being dragged, from the page that it began in. */
  #dragged: { data: Fields; isOver: boolean } | undefined
  #cursor = ''
  #isCursorAsked = false
  readonly #inputs = new WeakMap<WebContents, PageInput>()

  constructor(
    readonly tell: (told: Told) => void,
    readonly chooseFiles: (several: boolean) => Promise<string[]>,
  ) {}

  pointer({ page: id, kind, button, buttons, clicks, modifiers, ...at }: Event<'pointer'>): void {
    const page = WebContents.fromId(id)
    if (!page) return
    const { x, y } = inPoints(at)
    // The page will tell of the click as well, but a key may come before that.
    if (kind === 'mousePressed') page.focus()
    const input = this.inputOf(page)
    if (this.#dragged) {
      const { data, isOver } = this.#dragged
      const drag = (type: string) =>
        input.send('Input.dispatchDragEvent', { type, ...inPage(page, at), data, modifiers })
      if (!isOver) drag('dragEnter')
      this.#dragged.isOver = true
      drag('dragOver')
      if (kind === 'mouseMoved') return
      drag('drop')
      this.#dragged = undefined
    }
    input.send('Input.dispatchMouseEvent', {
      type: kind,
      x,
      y,
      button: kind === 'mouseMoved' && buttons === 0 ? 'none' : BUTTONS[button],
      buttons,
      clickCount: clicks,
      modifiers,
    })
    if (kind === 'mouseMoved') void this.#showCursor(page, at)
  }

  wheel({ page: id, deltaX, deltaY, modifiers, ...at }: Event<'wheel'>): void {
    const page = WebContents.fromId(id)
    const turn = { type: 'mouseWheel', ...inPoints(at), deltaX, deltaY, modifiers }
    if (page) this.inputOf(page).send('Input.dispatchMouseEvent', turn)
  }

  key({ isDown, key, code, keyCode, location, isRepeat, modifiers }: Key): void {
    const isShortcut = (modifiers & CONTROL_OR_META) !== 0
    const text =
      !isDown || isShortcut ? undefined : key === 'Enter' ? '\r' : key.length === 1 ? key : undefined
    this.#toKeyboard('Input.dispatchKeyEvent', {
      type: !isDown ? 'keyUp' : text ? 'keyDown' : 'rawKeyDown',
      key,
      code,
      windowsVirtualKeyCode: keyCode,
      text,
      modifiers,
      location,
      isKeypad: location === 3,
      autoRepeat: isRepeat,
    })
  }

  text({ text }: Event<'text'>): void {
    this.#toKeyboard('Input.insertText', { text })
  }

  composition({ text, start, end }: Event<'composition'>): void {
    this.#toKeyboard('Input.imeSetComposition', { text, selectionStart: start, selectionEnd: end })
  }

  /** Files from the desktop, which lie where the page may read them. */
  drop({ page: id, files, ...at }: Event<'dropped'>): void {
    const page = WebContents.fromId(id)
    const data = { items: [], files, dragOperationsMask: 1 }
    for (const type of ['dragEnter', 'dragOver', 'drop']) {
      if (page) this.inputOf(page).send('Input.dispatchDragEvent', { type, ...inPage(page, at), data })
    }
  }

  #toKeyboard(method: string, params: Fields): void {
    if (!BrowserWindow.getFocusedWindow())
      BrowserWindow.getStack()
        .findLast(window => window.isVisible())
        ?.focus()
    const page = WebContents.getFocusedWebContents()
    if (page) this.inputOf(page).send(method, params)
  }

  /** Dragging and choosing files would be the desktop's part, which no page of a hidden browser has. */
  inputOf(page: WebContents): PageInput {
    const known = this.#inputs.get(page)
    if (known) return known
    const input = new PageInput(page)
    this.#inputs.set(page, input)
    void page.attached.then(
      ({ session }) => {
        session.tell('Input.setInterceptDrags', { enabled: true })
        session.tell('Page.setInterceptFileChooserDialog', { enabled: true })
        session.on('Input.dragIntercepted', ({ data }) => {
          this.#dragged = { data, isOver: false }
        })
        session.on('Page.fileChooserOpened', async ({ mode, backendNodeId }) => {
          // What its user types elsewhere meanwhile would choose a file, and hand it over.
          while (!page.isFocused()) await once(page, 'focus')
          const files = await this.chooseFiles(mode === 'selectMultiple')
          if (files.length > 0) session.tell('DOM.setFileInputFiles', { files, backendNodeId })
        })
      },
      () => {},
    )
    return input
  }

  async #showCursor(page: WebContents, at: Place): Promise<void> {
    if (this.#isCursorAsked) return
    this.#isCursorAsked = true
    const { x, y } = inPage(page, at)
    const cursor = await page.executeJavaScript(`(${cursorAt})(${x}, ${y})`).catch(() => 'default')
    this.#isCursorAsked = false
    if (cursor === this.#cursor) return
    this.#cursor = String(cursor)
    this.tell({ type: 'cursor', cursor: this.#cursor })
  }
}

interface Place {
  x: number
  y: number
}
/** The mouse's place is told in points of the screen, of which the viewer's page may count several as one. */
const inPoints = ({ x, y }: Place): Place => ({ x: x * SCREEN.density, y: y * SCREEN.density })
/** What is dragged lies where the page itself would say. */
const inPage = (page: WebContents, { x, y }: Place): Place => {
  const zoom = page.getZoomFactor()
  return { x: x / zoom, y: y / zoom }
}

/** Runs in the page, as text. */
function cursorAt(x: number, y: number): string {
  const element = document.elementFromPoint(x, y)
  if (!element) return 'default'
  const { cursor, userSelect } = getComputedStyle(element)
  if (cursor !== 'auto') return cursor
  if (element.closest('a[href]')) return 'pointer'
  if (element.matches('input:not([type=button], [type=checkbox], [type=radio]), textarea')) return 'text'
  const place = document.caretPositionFromPoint(x, y)
  if (userSelect === 'none' || place?.offsetNode.nodeType !== Node.TEXT_NODE) return 'default'
  const range = document.createRange()
  range.selectNodeContents(place.offsetNode)
  const isOver = (box: DOMRect) => x >= box.left && x <= box.right && y >= box.top && y <= box.bottom
  return [...range.getClientRects()].some(isOver) ? 'text' : 'default'
}
