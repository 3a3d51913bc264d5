/*
 * The ports that a page has given to Node, or got from it. On Electron a port's message leaves the page at once. Here the
 * preload has to take it out of the port first, which is a turn of the page's own events, and after a key or a click the
 * browser draws a frame before the next one. So texts, which are nearly all that is said, go from the page's world to the
 * preload's and back in the same turn. Whatever else goes through the port, and the texts behind it, too, until it has
 * arrived.
 *
 * These functions reach the browser as text: see `page-script.ts`.
 */

/** What has gone through one end of a port, and not the short way. */
interface PortEnd {
  posted: number
  heard: number
}

/** One world's side of the short way. `deliver` hands a text to whoever listens to the port of that number. */
function createShortWay(own: string, other: string, deliver: (id: number, text: string) => void) {
  const ends = new Map<number, PortEnd>()
  const { dispatchEvent } = document
  document.addEventListener(own, event => {
    const [id, posted, text] = (event as CustomEvent<[number, number, string]>).detail
    // What was posted before may still be in the port.
    if (ends.get(id)?.heard !== posted) return
    event.preventDefault()
    deliver(id, text)
  })
  return {
    ends,
    /** False: it has to go through the port. */
    send(id: number, text: string): boolean {
      // A long one takes a while to be handed over, and a frame that is due comes first.
      if (text.length > 20_000) return false
      const detail = [id, ends.get(id)!.posted, text]
      return !dispatchEvent.call(document, new CustomEvent(other, { cancelable: true, detail }))
    },
  }
}

/** In the page's own world. The preload tells the number of a port by the first message that it posts on it. */
function installShortWay(name: string, createWay: typeof createShortWay) {
  if (window !== window.top) return
  const numbers = new WeakMap<MessagePort, number>()
  const counted = new WeakMap<MessagePort, PortEnd>()
  const ports = new Map<number, MessagePort>()
  const way = createWay(`${name}-page`, `${name}-preload`, (id, text) =>
    ports.get(id)?.dispatchEvent(new MessageEvent('message', { data: text })),
  )

  const countAt = (port: MessagePort) => {
    const end = { posted: 0, heard: 0 }
    counted.set(port, end)
    const hear = (event: MessageEvent) => {
      if (!event.isTrusted) return
      end.heard++
      if (numbers.has(port)) return
      const id: number | undefined = event.data?.[name]
      if (id === undefined) {
        // The far end is somewhere else.
        counted.delete(port)
        port.removeEventListener('message', hear)
        return
      }
      event.stopImmediatePropagation()
      numbers.set(port, id)
      ports.set(id, port)
      way.ends.set(id, end)
    }
    port.addEventListener('message', hear)
  }
  window.MessageChannel = class extends MessageChannel {
    constructor() {
      super()
      countAt(this.port1)
      countAt(this.port2)
    }
  }

  const { close, postMessage } = MessagePort.prototype
  MessagePort.prototype.postMessage = function (this: MessagePort, ...args: unknown[]) {
    const id = numbers.get(this)
    const [data] = args
    if (id !== undefined && args.length === 1 && typeof data === 'string' && way.send(id, data)) return
    Reflect.apply(postMessage, this, args)
    const end = counted.get(this)
    if (end) end.posted++
  }
  MessagePort.prototype.close = function () {
    const id = numbers.get(this)
    if (id !== undefined) ports.delete(id)
    numbers.delete(this)
    close.call(this)
  }
}

interface PortOwner {
  takesShortWay: boolean
  received(id: number, data: unknown, ports: number[]): void
  closed(id: number): void
}

/** In the preload's world: each port that Node has the far end of, by its number. */
function createPorts(
  { closed, received, takesShortWay }: PortOwner,
  name: string,
  createWay: typeof createShortWay,
) {
  const ports = new Map<number, MessagePort>()
  const way = createWay(`${name}-preload`, `${name}-page`, (id, text) => received(id, text, []))
  /** Their other ends are in the page's world. */
  const fromPage = new WeakSet<MessagePort>()
  const note = ({ ports, source }: MessageEvent) => {
    if (source === window) for (const port of ports) fromPage.add(port)
  }
  if (takesShortWay) window.addEventListener('message', note, true)

  const forget = (id: number) => {
    way.ends.delete(id)
    return ports.delete(id)
  }
  const take = (port: MessagePort, id: number) => {
    ports.set(id, port)
    port.onmessage = event => {
      const end = way.ends.get(id)
      if (end) end.heard++
      received(id, event.data, event.ports.map(adopt))
    }
    port.addEventListener('close', () => {
      if (forget(id)) closed(id)
    })
  }
  // Numbers given here are odd and those given by Node even, so the two never meet.
  let last = 0
  const adopt = (port: MessagePort): number => {
    const id = ++last * 2 + 1
    take(port, id)
    if (fromPage.has(port)) {
      port.postMessage({ [name]: id })
      way.ends.set(id, { posted: 1, heard: 0 })
    }
    return id
  }
  const give = (ids: number[]): MessagePort[] =>
    ids.map(id => {
      const channel = new MessageChannel()
      take(channel.port1, id)
      return channel.port2
    })

  return {
    adopt,
    give,
    post(id: number, data: unknown, portIds: number[], isAlone: boolean): void {
      const end = way.ends.get(id)
      // Many at once take a turn each, so that the page can do something else between them.
      if (end && isAlone && typeof data === 'string' && way.send(id, data)) return
      ports.get(id)?.postMessage(data, give(portIds))
      if (end) end.posted++
    },
    close(id: number): void {
      const port = ports.get(id)
      forget(id)
      port?.close()
    },
  }
}

export type OpenPorts = (owner: PortOwner) => ReturnType<typeof createPorts>

const waysName = (linkName: string): string => JSON.stringify(`${linkName}-port`)

export const pagePortsScript = (linkName: string): string =>
  `(${installShortWay})(${waysName(linkName)}, ${createShortWay})`

export const preloadPortsScript = (linkName: string): string =>
  `owner => (${createPorts})(owner, ${waysName(linkName)}, ${createShortWay})`
