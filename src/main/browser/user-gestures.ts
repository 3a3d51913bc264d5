import { app, type WebContents } from 'electron'

/*
 * What a page of the web may bring its user: what he has pressed something in it for, also when he has gone on to something
 * else meanwhile. Then it takes neither his keyboard nor his place.
 */

/** How long the platform itself lets a page act on a click. */
const GESTURE_MS = 5000
/** One button may save several files. */
const FILES_PER_PRESS = 10

const PRESS = /^(?:mouseDown|gestureTap|rawKeyDown|keyDown)$/
/** They begin a shortcut, which may lead away from the page. */
const MODIFIER = /^(?:Control|Meta|Alt|Shift)$/
const WRITES = /^(?:.|Backspace)$/u

/** The last press anywhere in the application, if there was one since it started. */
let latest: symbol | undefined
/** It was a letter or the like, by which nobody leads a page anywhere. */
let isTyped = false

interface Gestures {
  /** The last press in the page, or the one that has led it to where it is. */
  press: symbol | undefined
  /** Until when it may open a window, Task or program for it. */
  opensUntil: number
  /** How many files it may still hand over. A site may need a while to make them. */
  files: number
  /** Its user has led it to where it isn't yet, or ends it. */
  isLed: boolean
  /** What he has answered to the page's refusal to go, since he last did something. */
  leaves?: boolean
}

const gestures = new WeakMap<WebContents, Gestures>()

/** Call before the first window is made. */
export function followPresses(): void {
  app.on('web-contents-created', (_event, page) => {
    const note = (writes = false) => {
      latest = Symbol()
      isTyped = writes
      const own = gestures.get(page)
      if (!own) return
      own.press = latest
      own.opensUntil = performance.now() + GESTURE_MS
      own.files = FILES_PER_PRESS
      own.leaves = undefined
    }
    // Keys come with more than the platform's types know.
    page.on('input-event', (_event, input: Electron.InputEvent & { key?: string }) => {
      const { key = '', modifiers = [], type } = input
      const isShortcut = modifiers.includes('control') || modifiers.includes('meta')
      if (PRESS.test(type) && !MODIFIER.test(key)) note(WRITES.test(key) && !isShortcut)
    })
    // In frames of other sites, such as their buttons to sign in, presses are told of here alone.
    page.on('before-mouse-event', (_event, { type }) => {
      if (type === 'mouseDown') note()
    })
    page.on('before-input-event', (_event, { key, type }) => {
      if (type === 'keyDown' && (key === 'Enter' || key === ' ')) note(key === ' ')
    })
  })
}

/** From now on the page may open one window, Task or program for each press in it. */
export function followGestures(page: WebContents): void {
  const own: Gestures = { files: 1, isLed: false, leaves: false, opensUntil: 0, press: latest }
  gestures.set(page, own)
  page.on('did-navigate', () => {
    // The next page has not been clicked in. It may be there for the file alone that the click was for.
    own.opensUntil = 0
    own.files = Math.min(own.files, 1)
    own.isLed = false
  })
}

/** Whether the user is still there for what the page brings him: nothing has been pressed since but in the page. */
export const isAwaited = (page: WebContents): boolean => gestures.get(page)?.press === latest

/** He has gone on by a shortcut, of which the page that he was in hears nothing. */
export function noteShortcut(): void {
  latest = Symbol()
  isTyped = false
}

/** What a page has opened brings what the press in that page was for. */
export function inheritPress(page: WebContents, opener: WebContents): void {
  const [own, from] = [gestures.get(page), gestures.get(opener)]
  if (own && from) own.press = from.press
}

/** Whether the page may open something now. It is taken for granted that it then does. */
export function spendGesture(page: WebContents): boolean {
  const own = gestures.get(page)
  if (!own || performance.now() > own.opensUntil) return false
  own.opensUntil = 0
  return true
}

/** Whether the page may hand over a file now. It could do so without end. */
export function spendFile(page: WebContents): boolean {
  const own = gestures.get(page)
  // Nobody has asked for a page that has come with the start.
  if (!own?.files || !own.press) return false
  own.files -= 1
  return true
}

/** The user himself leads the page somewhere, which may be a file, or ends it. */
export function noteLead(page: WebContents): void {
  const own = gestures.get(page)
  if (!own) return
  // An agent has opened it while he writes: he awaits nothing, and a question would take his next letters.
  own.press = isTyped ? Symbol() : latest
  own.files = Math.max(own.files, 1)
  own.isLed = true
  own.leaves = undefined
}

/** Whether the page goes although it refuses to. It may try that without end, and `ask` holds up the application. */
export function overrulesRefusal(page: WebContents, ask: () => boolean): boolean {
  const own = gestures.get(page)
  if (!own) return true
  // One that would go by itself stays, rather than that its user is asked in the middle of something else.
  if (own.leaves === undefined && !own.isLed && !page.isFocused()) return false
  own.leaves ??= ask()
  own.isLed = false
  return own.leaves
}
