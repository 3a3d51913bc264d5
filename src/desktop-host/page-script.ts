import { type OpenPorts, pagePortsScript, preloadPortsScript } from './page-ports.ts'
import { createValueCodec } from './value-codec.ts'

/*
 * The half of the host that runs inside pages. Every function here reaches the browser as text, so each may use
 * only its arguments and the page's own globals.
 */

/** Where the preload's world lives, and the functions through which Node and that world talk. */
export const PRELOAD_WORLD = 'corvana-preload'
export const UP = '__corvanaUp'
export const DOWN = '__corvanaDown'

/**
 * Lets the page's world and the preload's world call each other at once: both see the same document, an event's
 * detail is cloned between them, and functions and promises travel as numbers.
 */
function createWorldLink(own: string, other: string) {
  type Message = Record<string, unknown>
  const MARK = '$corvana-link'
  const { dispatchEvent } = document
  const functions = new Map<number, (...args: unknown[]) => unknown>()
  const numbers = new WeakMap<object, number>()
  type Stranger = (...args: unknown[]) => unknown
  const strangers = new Map<number, WeakRef<Stranger>>()
  // A function lives as long as the other side has a use for it, and so does everything that it holds.
  const unused = new FinalizationRegistry<number>(id => {
    // The same one may have come over again meanwhile.
    if (strangers.get(id)?.deref()) return
    strangers.delete(id)
    tell({ forget: id })
  })
  const promises = new Map<number, (message: Message) => void>()
  let last = 0
  let reply: Message | undefined

  const packError = (error: unknown) =>
    error instanceof Error
      ? { [MARK]: 'error', name: error.name, message: error.message }
      : { [MARK]: 'thrown', value: pack(error) }

  const pack = (value: unknown): unknown => {
    if (typeof value === 'function') {
      let id = numbers.get(value)
      if (id === undefined) {
        id = ++last
        numbers.set(value, id)
      }
      functions.set(id, value as (...args: unknown[]) => unknown)
      return { [MARK]: 'function', id }
    }
    if (value instanceof Promise) {
      const id = ++last
      value.then(
        result => tell({ settle: id, value: pack(result) }),
        error => tell({ settle: id, error: packError(error) }),
      )
      return { [MARK]: 'promise', id }
    }
    if (value instanceof Error) return packError(value)
    if (Array.isArray(value)) return value.map(pack)
    if (value && typeof value === 'object') {
      const prototype = Object.getPrototypeOf(value)
      if (prototype === null || Object.getPrototypeOf(prototype) === null) {
        return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, pack(entry)]))
      }
    }
    return value
  }

  const unpack = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(unpack)
    if (!value || typeof value !== 'object') return value
    const fields = value as Message
    const id = fields.id as number
    switch (fields[MARK]) {
      case 'function': {
        const known = strangers.get(id)?.deref()
        if (known) return known
        const stranger = (...args: unknown[]) => call(id, args)
        strangers.set(id, new WeakRef(stranger))
        unused.register(stranger, id)
        return stranger
      }
      case 'promise':
        return new Promise((resolve, reject) => {
          promises.set(id, message => {
            promises.delete(id)
            if (message.error) reject(unpack(message.error))
            else resolve(unpack(message.value))
          })
        })
      case 'error':
        return Object.assign(new Error(fields.message as string), { name: fields.name })
      case 'thrown':
        return unpack(fields.value)
    }
    if (Object.getPrototypeOf(value) !== Object.prototype) return value
    return Object.fromEntries(Object.entries(fields).map(([key, entry]) => [key, unpack(entry)]))
  }

  const tell = (message: Message) => {
    dispatchEvent.call(document, new CustomEvent(other, { detail: message }))
  }

  const call = (id: number, args: unknown[]): unknown => {
    reply = undefined
    tell({ call: id, args: pack(args) })
    const answer = reply as Message | undefined
    if (!answer) throw new Error('An object could not be cloned.')
    if (answer.error) throw unpack(answer.error)
    return unpack(answer.value)
  }

  document.addEventListener(own, event => {
    const message = (event as CustomEvent<Message | null>).detail
    if (!message) return
    if ('reply' in message) {
      reply = message
    } else if ('settle' in message) {
      promises.get(message.settle as number)?.(message)
    } else if ('forget' in message) {
      functions.delete(message.forget as number)
    } else {
      let answer: Message
      try {
        const target = functions.get(message.call as number)
        answer = { reply: true, value: pack(target?.(...(unpack(message.args) as unknown[]))) }
      } catch (error) {
        answer = { reply: true, error: packError(error) }
      }
      tell(answer)
    }
  })

  return { pack, unpack, call, offer: (target: (...args: never[]) => unknown) => pack(target) }
}

/** In the page's own world: gives what the preload exposes its place on the window, and runs what it sends over. */
function installPageWorld(linkName: string, inFrames: boolean, createLink: typeof createWorldLink) {
  if (window !== window.top && !inFrames) return
  const link = createLink(`${linkName}-page`, `${linkName}-preload`)
  // The first function of this side: the preload calls it by its number, 1.
  link.offer((name: string, api: unknown) => {
    Object.defineProperty(window, name, {
      value: api,
      enumerable: true,
      configurable: false,
      writable: false,
    })
  })
  // The second. A page's policy may demand that a script is more than text.
  link.offer((source: string, args: unknown[]) => {
    type Policies = { createPolicy(name: string, rules: object): { createScript(text: string): string } }
    const { trustedTypes } = window as unknown as { trustedTypes: Policies }
    const policy = trustedTypes.createPolicy(linkName, { createScript: (text: string) => text })
    let run: (...args: unknown[]) => unknown
    try {
      // biome-ignore lint/security/noGlobalEval: as the preload has written it
      run = globalThis.eval(policy.createScript(`(${source})`))
    } catch (error) {
      // Electron isn't bound by a page's policy, this host is. Where texts are no scripts, the page has none either.
      if (error instanceof EvalError) return undefined
      throw error
    }
    return run(...args)
  })
  // The browser takes each turn of the wheel that it is handed for a whole notch, 120, also the smallest of a touch pad.
  for (const axis of ['X', 'Y'] as const) {
    Object.defineProperty(WheelEvent.prototype, `wheelDelta${axis}`, {
      get(this: WheelEvent) {
        const turned = this[`delta${axis}`]
        return -Math.sign(turned) * Math.max(Math.abs(turned), Math.min(120, 3 * Math.abs(turned)))
      },
    })
  }
}

type Up =
  | ['send', string, unknown[]]
  | ['invoke', number, string, unknown[]]
  | ['post', string, unknown, number[]]
  | ['port', number, unknown, number[]]
  | ['close', number]
  | ['pointer', 'mouseDown' | 'mouseMove' | 'mouseUp']
  | ['typed', KeyStroke]
  | ['head', string, string[]]
  | ['full-screen', boolean]
  | ['context-menu', ContextMenuRequest]
  /** Whether the main process has seen it already. */
  | ['key', KeyStroke, boolean]
  | ['preload-error', string, string]
  | ['leaving', boolean]
export type UpMessage = Up

export type DownMessage =
  | ['event', string, unknown[], number[]]
  | ['answer', number, unknown]
  | ['failure', number, string]
  | ['port', number, unknown, number[]]
  | ['close', number]

export interface KeyStroke {
  type: 'keyDown' | 'keyUp'
  key: string
  code: string
  control: boolean
  shift: boolean
  alt: boolean
  meta: boolean
  isAutoRepeat: boolean
  isComposing: boolean
  location: number
  isInFrame: boolean
}

export interface ContextMenuRequest {
  x: number
  y: number
  linkURL: string
  linkText: string
  srcURL: string
  mediaType: string
  selectionText: string
  isEditable: boolean
  editFlags: Record<string, boolean>
}

/** What a page asks of Node, and waits for. */
export interface Question {
  /** Known to the preload's world alone: no page may ask in its name. */
  askName: string
  key?: KeyStroke
  /** The copy of a file that the page has handed over. */
  file?: string
}
export interface Answer {
  isTaken?: boolean
  /** Missing when the copy came too early. */
  path?: string
}

interface PreloadSetup {
  askAddress: string
  /** Known to the preload's world alone: a page's function of that name would be told what isn't meant for it. */
  askName: string
  linkName: string
  /** Pages of the web find their browser as it is. */
  isOurs: boolean
  /** The preload runs in the frames of the page as well. */
  inFrames: boolean
  up: string
  down: string
  process: { argv: string[]; platform: string; arch: string; versions: Record<string, string> }
}

type Preload = (
  require: (name: string) => unknown,
  module: { exports: unknown },
  exports: unknown,
  process: unknown,
) => void

/** In the preload's world: `ipcRenderer`, `contextBridge`, `webUtils`, and the keys that the main process sees first. */
function installPreloadWorld(
  setup: PreloadSetup,
  createLink: typeof createWorldLink,
  createCodec: typeof createValueCodec,
  openPorts: OpenPorts,
  preload: Preload | undefined,
) {
  const scope = window as unknown as Record<string, (text: string) => void>
  const codec = createCodec()

  // Messages of one turn travel together, in order.
  let waiting: Up[] = []
  const up = (message: Up) => {
    waiting.push(message)
    if (waiting.length > 1) return
    queueMicrotask(() => {
      const batch = waiting
      waiting = []
      scope[setup.up]?.(codec.encode(batch))
    })
  }

  /** Asks Node and waits for the answer. Only for what Electron answers at once. */
  const askHost = (question: Omit<Question, 'askName'>): Answer => {
    const request = new XMLHttpRequest()
    request.open('POST', setup.askAddress, false)
    request.send(JSON.stringify({ ...question, askName: setup.askName }))
    return JSON.parse(request.responseText)
  }

  /**
   * A page of the web may forbid such requests, and may answer them itself. There the host's debugger stops here, reads the
   * key, writes its answer and goes on. It slows down each script, so the application's own pages do without.
   */
  const askDebugger = {
    [setup.askName]: (question: { key: string; answer?: boolean }) => {
      // biome-ignore lint/suspicious/noDebugger: see above
      debugger
      return question.answer
    },
  }[setup.askName]!

  /**
   * While another page is on its way the debugger hands over no answers, and this one would stand still until then. So its
   * keys are told, not asked about. Nothing says that it stays after all.
   */
  const LONGEST_LOAD_MS = 60_000
  let leftAt = Number.NEGATIVE_INFINITY
  const leaves = ({ isTrusted }: Event) => {
    // The host asks a page by one of its own before it closes a window, which may stay.
    if (isTrusted) leftAt = performance.now()
  }
  // In the empty page that each popup begins with, it would keep the browser from asking the next one whether it may go.
  if (location.href !== 'about:blank') window.addEventListener('beforeunload', leaves)

  const stroke = (event: KeyboardEvent): KeyStroke => ({
    type: event.type === 'keydown' ? 'keyDown' : 'keyUp',
    key: event.key,
    code: event.code,
    control: event.ctrlKey,
    shift: event.shiftKey,
    alt: event.altKey,
    meta: event.metaKey,
    isAutoRepeat: event.repeat,
    isComposing: event.isComposing,
    location: event.location,
    isInFrame: window !== window.top,
  })
  /** A frame without scripts may have a policy that forbids to ask. */
  let mayAsk = true
  const decide = (key: KeyStroke): { isAsked: boolean; isTaken?: boolean } => {
    if (!setup.isOurs) {
      const isAsked = performance.now() - leftAt > LONGEST_LOAD_MS
      return { isAsked, isTaken: isAsked && askDebugger({ key: JSON.stringify(key) }) }
    }
    try {
      if (mayAsk) return { isAsked: true, isTaken: askHost({ key }).isTaken }
    } catch {
      mayAsk = false
    }
    return { isAsked: false }
  }
  /** Whether the browser has done by itself what the last key asks for, if that is a special one. */
  let latest: { isDone: boolean } | undefined
  window.addEventListener(
    'keydown',
    event => {
      if (!event.isTrusted) return
      latest = undefined
      const special = event.ctrlKey || event.metaKey || event.altKey || /^(F\d+|Escape)$/.test(event.key)
      if (!special || /^(Control|Meta|Alt|Shift)$/.test(event.key)) return
      const key = stroke(event)
      const { isAsked, isTaken } = decide(key)
      if (isTaken) {
        event.preventDefault()
        event.stopImmediatePropagation()
        return
      }
      if (event.key === 'Escape' && document.fullscreenElement) {
        // A browser with a window does so by itself, and the page hears nothing of the key.
        event.preventDefault()
        event.stopImmediatePropagation()
        void document.exitFullscreen()
        return
      }
      const deed = { isDone: false }
      latest = deed
      setTimeout(() => {
        if (!event.defaultPrevented && !deed.isDone) up(['key', key, isAsked])
      })
    },
    true,
  )
  // Undo and Redo are also the browser's own. One press must not take back two steps.
  window.addEventListener(
    'beforeinput',
    event => {
      if (event.isTrusted && latest) latest.isDone = true
    },
    true,
  )
  // Only what the user does counts, not what a page makes up.
  window.addEventListener('pointerdown', event => event.isTrusted && up(['pointer', 'mouseDown']), true)
  for (const type of ['pointerup', 'dragend'])
    window.addEventListener(type, event => event.isTrusted && up(['pointer', 'mouseUp']), true)
  const LEAST_MOVE_MS = 200
  let movedAt = 0
  window.addEventListener(
    'pointermove',
    event => {
      // Of the moves only those of a drag matter, and not each of them.
      if (!event.isTrusted || event.buttons === 0 || event.timeStamp - movedAt < LEAST_MOVE_MS) return
      movedAt = event.timeStamp
      up(['pointer', 'mouseMove'])
    },
    { capture: true, passive: true },
  )
  window.addEventListener('keydown', event => event.isTrusted && up(['typed', stroke(event)]), true)
  window.addEventListener('contextmenu', event => {
    if (event.defaultPrevented || !event.isTrusted) return
    const path = event.composedPath().filter(part => part instanceof HTMLElement)
    // What lies there after the page's own listeners counts, too: terminals put a field under the pointer.
    const uppermost = document.elementFromPoint(event.clientX, event.clientY)
    const link = path.find(part => part instanceof HTMLAnchorElement)
    const media = path.find(part => part instanceof HTMLImageElement || part instanceof HTMLMediaElement)
    const field = [uppermost, ...path].find(
      part => part instanceof HTMLInputElement || part instanceof HTMLTextAreaElement,
    )
    const isEditable = field ? !field.readOnly && !field.disabled : Boolean(path[0]?.isContentEditable)
    const selectionText = field
      ? field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0)
      : String(getSelection())
    const selected = selectionText !== ''
    up([
      'context-menu',
      {
        x: event.clientX,
        y: event.clientY,
        linkURL: link?.href ?? '',
        linkText: link?.textContent ?? '',
        srcURL: media?.src ?? '',
        mediaType: media instanceof HTMLImageElement ? 'image' : media ? 'video' : 'none',
        selectionText,
        isEditable,
        editFlags: {
          canUndo: isEditable,
          canRedo: isEditable,
          canCut: isEditable && selected,
          canCopy: selected,
          canPaste: isEditable,
          canDelete: isEditable && selected,
          canSelectAll: true,
          canEditRichly: isEditable && !field,
        },
      },
    ])
  })
  const isTop = window === window.top
  if (!isTop && !setup.inFrames) return

  document.addEventListener('fullscreenchange', () => {
    if (isTop) up(['full-screen', document.fullscreenElement !== null])
  })
  let lastHead = ''
  const tellHead = () => {
    const links = document.querySelectorAll<HTMLLinkElement>('link[rel~="icon"][href]')
    const head: Up = ['head', document.title, [...links].map(link => link.href)]
    if (JSON.stringify(head) === lastHead) return
    lastHead = JSON.stringify(head)
    up(head)
  }
  document.addEventListener('DOMContentLoaded', () => {
    if (!isTop) return
    tellHead()
    if (!document.head) return
    const changes = { childList: true, subtree: true, characterData: true, attributes: true }
    new MutationObserver(tellHead).observe(document.head, changes)
  })

  // Whatever follows on the page waits until its last messages are here. To a port each takes a turn or two of its events.
  const tellLast = async () => {
    up(['leaving', true])
    for (let turn = 0; turn < 3; turn++) {
      await new Promise(resolve => {
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = resolve
        port2.postMessage(0)
      })
    }
    up(['leaving', false])
  }
  if (setup.isOurs) window.addEventListener('beforeunload', tellLast)

  const ports = openPorts({
    takesShortWay: setup.isOurs,
    received: (id, data, ports) => up(['port', id, data, ports]),
    closed: id => up(['close', id]),
  })

  type Listener = (event: unknown, ...args: unknown[]) => void
  const listeners = new Map<string, Listener[]>()
  const calls = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>()
  let lastCall = 0

  const removeListener = (channel: string, listener: Listener) => {
    const all = listeners.get(channel) ?? []
    const index = all.findIndex(one => one === listener || (one as { inner?: Listener }).inner === listener)
    if (index >= 0) listeners.set(channel, all.toSpliced(index, 1))
    return ipcRenderer
  }
  const addListener = (channel: string, listener: Listener) => {
    listeners.set(channel, [...(listeners.get(channel) ?? []), listener])
    return ipcRenderer
  }
  const ipcRenderer = {
    on: addListener,
    addListener,
    once(channel: string, listener: Listener) {
      const once: Listener & { inner?: Listener } = (...args) => {
        removeListener(channel, once)
        listener(...args)
      }
      once.inner = listener
      return addListener(channel, once)
    },
    off: removeListener,
    removeListener,
    removeAllListeners(channel?: string) {
      if (channel === undefined) listeners.clear()
      else listeners.delete(channel)
      return ipcRenderer
    },
    listenerCount: (channel: string) => listeners.get(channel)?.length ?? 0,
    send: (channel: string, ...args: unknown[]) => up(['send', channel, args]),
    invoke(channel: string, ...args: unknown[]) {
      const id = ++lastCall
      return new Promise((resolve, reject) => {
        calls.set(id, { resolve, reject })
        up(['invoke', id, channel, args])
      })
    },
    postMessage: (channel: string, message: unknown, transfer: MessagePort[] = []) =>
      up(['post', channel, message, transfer.map(ports.adopt)]),
  }

  scope[setup.down] = text => {
    const messages = codec.decode(text) as DownMessage[]
    for (const message of messages) {
      try {
        receive(message, messages.length === 1)
      } catch (error) {
        // One listener's failure must not keep the later messages from theirs.
        setTimeout(() => {
          throw error
        })
      }
    }
  }
  const receive = (message: DownMessage, isAlone: boolean) => {
    switch (message[0]) {
      case 'event': {
        const [, channel, args, portIds] = message
        const event = { sender: ipcRenderer, ports: ports.give(portIds) }
        for (const listener of listeners.get(channel) ?? []) listener(event, ...args)
        return
      }
      case 'answer':
        calls.get(message[1])?.resolve(message[2])
        calls.delete(message[1])
        return
      case 'failure':
        calls.get(message[1])?.reject(new Error(message[2]))
        calls.delete(message[1])
        return
      case 'port':
        ports.post(message[1], message[2], message[3], isAlone)
        return
      case 'close':
        ports.close(message[1])
    }
  }
  if (!preload) return

  const pathOf = (file: File): string => {
    // A copy reaches only pages of the same origin.
    if (location.origin !== new URL(setup.askAddress).origin)
      throw new Error(`webUtils.getPathForFile in ${location.origin} is not available on this host`)
    const copies = new BroadcastChannel(setup.askName)
    const id = `${Math.random()}`
    try {
      for (;;) {
        copies.postMessage([id, file])
        const { path } = askHost({ file: id })
        if (path !== undefined) return path
      }
    } finally {
      copies.close()
    }
  }

  const link = createLink(`${setup.linkName}-preload`, `${setup.linkName}-page`)
  const electron: Record<string, unknown> = {
    ipcRenderer,
    contextBridge: {
      exposeInMainWorld: (name: string, api: unknown) => void link.call(1, [name, api]),
      executeInMainWorld: ({ args = [], func }: { args?: unknown[]; func: () => unknown }) =>
        link.call(2, [String(func), args]),
    },
    webUtils: { getPathForFile: pathOf },
  }
  const require = (name: string) => {
    if (name === 'electron') return electron
    throw new Error(`module not found: ${name}`)
  }
  const module = { exports: {} }
  try {
    preload(require, module, module.exports, { ...setup.process, type: 'renderer', env: {}, sandboxed: true })
  } catch (error) {
    const { message, stack } = error as Error
    console.error(`Unable to load preload script: ${stack ?? error}`)
    up(['preload-error', message, stack ?? ''])
  }
}

/** Scripts for the page's world and the preload's world, to be added in this order. */
export function pageScripts(setup: Omit<PreloadSetup, 'up' | 'down'>, preloadSource: string | undefined) {
  const preload =
    preloadSource === undefined
      ? 'undefined'
      : `function (require, module, exports, process) {${preloadSource}\n}`
  const full = JSON.stringify({ ...setup, up: UP, down: DOWN })
  return {
    page:
      preloadSource === undefined
        ? undefined
        : `(${installPageWorld})(${JSON.stringify(setup.linkName)}, ${setup.inFrames}, ${createWorldLink});
          ${setup.isOurs ? pagePortsScript(setup.linkName) : ''}`,
    preload: `(${installPreloadWorld})(${full}, ${createWorldLink}, ${createValueCodec},
      ${preloadPortsScript(setup.linkName)}, ${preload})`,
  }
}
