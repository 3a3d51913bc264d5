import type { Done, Told } from './messages.ts'

/**
 * The conversation with the application. One that is cut comes back by itself; one that has ended says why, and how it
 * goes on. Runs in the viewer's page.
 */
export function createConnection(
  farewell: number,
  hear: (told: Told) => void,
  draw: (told: Extract<Told, { type: 'picture' }>, picture: ArrayBuffer) => void,
  onOpen: () => void,
) {
  /** Shorter cuts pass unnoticed: what is done meanwhile is told afterwards. */
  const UNNOTICED_MS = 1000
  /** The application is heard of every few seconds. */
  const SILENCE_MS = 15_000

  type End = 'cut' | 'taken' | 'ended' | 'refused'
  const tab = crypto.randomUUID()
  const tabs = new BroadcastChannel('tabs')
  const sleep = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
  let key = ''
  /** Opens where the address has been used before, perhaps here. */
  let spareKey = ''
  let lastWord = ''
  let socket: WebSocket | undefined
  /** What may not have arrived yet, and how much has. */
  const underWay: Done[] = []
  let heard = 0
  let hasLeft = false
  let isTaken = false
  let noticing: ReturnType<typeof setTimeout> | undefined

  const notice = document.createElement('div')
  notice.className = 'notice'
  notice.role = 'status'
  const say = (text: string, button?: string, act?: () => void) => {
    notice.replaceChildren(text)
    if (button) {
      const choice = Object.assign(document.createElement('button'), { textContent: button, onclick: act })
      notice.append(choice)
    }
    document.body.append(notice)
  }

  const send = (event: Done) => {
    // Nobody acts on a picture that he is told to be old.
    if (!socket && notice.isConnected) return
    underWay.push(event)
    socket?.send(JSON.stringify(event))
  }

  const sign = async (text: string) => {
    const [secret, bytes] = [key, text].map(text => new TextEncoder().encode(text))
    const way = { name: 'HMAC', hash: 'SHA-256' }
    const signer = await crypto.subtle.importKey('raw', secret!, way, false, ['sign'])
    return btoa(String.fromCharCode(...new Uint8Array(await crypto.subtle.sign(way, signer, bytes!))))
  }
  const nextMessage = (opened: WebSocket) =>
    new Promise<string>((resolve, reject) => {
      opened.onmessage = ({ data }) => resolve(data)
      opened.onclose = reject
    })

  /**
   * Everything that the user does goes through a connection of this kind. When the application has ended, whoever else
   * has an account on its machine may take its port. So nothing is said before the other side has shown that it knows the key.
   */
  const connect = async (errand: string): Promise<WebSocket | 'cut' | 'refused'> => {
    if (!key) return 'refused'
    const opened = new WebSocket(`ws://${location.host}`)
    opened.binaryType = 'arraybuffer'
    const greet = async () => {
      await new Promise((resolve, reject) => {
        opened.onopen = resolve
        opened.onclose = reject
      })
      const ours = crypto.randomUUID()
      opened.send(ours)
      const [theirs, ...proofs] = (await nextMessage(opened)).split(' ')
      if (!proofs.includes(await sign(`server ${ours} ${theirs}`))) return 'refused'
      opened.send(`${await sign(`page ${ours} ${theirs}`)} ${errand}`)
      return opened
    }
    const greeted = await Promise.race([greet(), sleep(5000)]).catch(() => undefined)
    if (greeted === opened) return opened
    opened.close()
    return greeted === 'refused' ? 'refused' : 'cut'
  }

  const talk = async (how: 'take' | 'return'): Promise<End> => {
    const opened = await connect(`show ${tab} ${how}`)
    if (typeof opened === 'string') return opened
    let end: End = 'cut'
    let picture: Extract<Told, { type: 'picture' }>
    let lastHeard = Date.now()
    await new Promise<unknown>(resolve => {
      const watch = setInterval(() => Date.now() - lastHeard > SILENCE_MS && finish(), 1000)
      const finish = () => {
        clearInterval(watch)
        opened.onmessage = null
        opened.close()
        resolve(undefined)
      }
      opened.onclose = finish
      const begin = () => {
        clearTimeout(noticing)
        noticing = undefined
        notice.remove()
        socket = opened
        for (const event of underWay) opened.send(JSON.stringify(event))
        onOpen()
      }
      opened.onmessage = ({ data }) => {
        lastHeard = Date.now()
        if (typeof data !== 'string') return draw(picture, data)
        const told: Told = JSON.parse(data)
        if (told.type === 'picture') picture = told
        else if (told.type === 'taken' || told.type === 'ended') end = told.type
        else if (told.type === 'key') {
          key = told.key
          localStorage.setItem('key', key)
        } else if (told.type === 'entered') {
          lastWord = told.farewell
          // From now on it is this application and no other.
          spareKey = ''
        } else if (told.type === 'pulse') {
          underWay.splice(0, told.heard - heard)
          heard = told.heard
          if (!socket) begin()
        } else hear(told)
      }
    })
    socket = undefined
    return end
  }

  const follow = async (how: 'take' | 'return') => {
    isTaken = false
    for (let pause = 250; ; pause = Math.min(pause * 1.5, 3000)) {
      const end = await talk(how)
      if (hasLeft) return
      if (end === 'refused' && spareKey) {
        key = spareKey
        spareKey = ''
        continue
      }
      if (end !== 'cut') return finish(end)
      // Since the last time that it was there.
      if (!noticing) pause = 250
      noticing ??= setTimeout(() => say('The connection was lost. Trying again…'), UNNOTICED_MS)
      how = 'return'
      await sleep(pause)
    }
  }
  /** Once, also after a double click: two conversations would end each other for ever. */
  const comeBack = (how: 'take' | 'return') => {
    if (isTaken) void follow(how)
  }
  const finish = (end: Exclude<End, 'cut'>) => {
    clearTimeout(noticing)
    // Nothing is left that the application would want to ask.
    window.onbeforeunload = null
    isTaken = end === 'taken'
    if (end === 'taken') say('Corvana is open in another tab.', 'Use it here', () => comeBack('take'))
    else say(end === 'ended' ? 'Corvana has ended.' : 'Open the address that Corvana printed last.')
  }

  addEventListener('pagehide', () => {
    hasLeft = true
    if (socket) tabs.postMessage('left')
    socket?.close(farewell)
    // The socket breaks off while a picture is under way, and its last word may be lost with it.
    const request = { method: 'POST', headers: { authorization: lastWord }, keepalive: true }
    fetch('/leave', request).catch(() => {})
  })
  // Brought back by the browser as it was left.
  addEventListener('pageshow', ({ persisted }) => persisted && location.reload())
  // The one that took over was closed, or is just being loaded again.
  tabs.onmessage = async () => {
    await sleep(UNNOTICED_MS)
    comeBack('return')
  }

  /** The address opens once. The key that it is traded for is known to all tabs of this browser. */
  const enter = async () => {
    const known = localStorage.getItem('key') ?? ''
    key = location.hash.slice(1) || known
    if (key !== known) spareKey = known
    history.replaceState(null, '', '/')
    await follow('take')
  }
  // A new address differs from the one that is shown here in its secret alone.
  addEventListener('hashchange', () => location.reload())

  const upload = async (file: File): Promise<string> => {
    const PIECE_BYTES = 1_000_000
    const opened = await connect(`file ${encodeURIComponent(file.name)}`)
    if (typeof opened === 'string') throw new Error('The application is not there.')
    try {
      for (let at = 0; ; at += PIECE_BYTES) {
        await nextMessage(opened)
        if (at >= file.size) break
        opened.send(await file.slice(at, at + PIECE_BYTES).arrayBuffer())
      }
      opened.send('')
      return await nextMessage(opened)
    } finally {
      opened.close()
    }
  }
  return { enter, send, upload }
}
