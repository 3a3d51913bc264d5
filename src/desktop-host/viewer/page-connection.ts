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

  const talk = async (how: 'take' | 'return'): Promise<End> => {
    const place = `/live/${tab}/${how}`
    const request = { method: 'POST', headers: { authorization: key }, signal: AbortSignal.timeout(5000) }
    const answer = await fetch(place, request).catch(() => undefined)
    if (!answer) return 'cut'
    if (!answer.ok) return answer.status === 409 ? 'taken' : 'refused'
    const opened = new WebSocket(`ws://${location.host}${place}`, key)
    opened.binaryType = 'arraybuffer'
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
        else if (told.type === 'pulse') {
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
      if (end !== 'cut') return finish(end)
      // Since the last time that it was there.
      if (!noticing) pause = 250
      noticing ??= setTimeout(() => say('The connection was lost. Trying again…'), UNNOTICED_MS)
      how = 'return'
      await sleep(pause)
    }
  }
  const finish = (end: Exclude<End, 'cut'>) => {
    clearTimeout(noticing)
    // Nothing is left that the application would want to ask.
    window.onbeforeunload = null
    isTaken = end === 'taken'
    if (end === 'taken') say('Corvana is open in another tab.', 'Use it here', () => follow('take'))
    else say(end === 'ended' ? 'Corvana has ended.' : 'Open the address that Corvana printed last.')
  }

  addEventListener('pagehide', () => {
    hasLeft = true
    if (socket) tabs.postMessage('left')
    socket?.close(farewell)
    // The socket breaks off while a picture is under way, and its last word may be lost with it.
    const request = { method: 'POST', headers: { authorization: key }, keepalive: true }
    fetch(`/leave/${tab}`, request).catch(() => {})
  })
  // Brought back by the browser as it was left.
  addEventListener('pageshow', ({ persisted }) => persisted && location.reload())
  // The one that took over was closed, or is just being loaded again.
  tabs.onmessage = async () => {
    await sleep(UNNOTICED_MS)
    if (isTaken) void follow('return')
  }

  /** The address opens once. What it was traded for is known to all tabs of this browser. */
  const enter = async () => {
    const secret = location.hash.slice(1)
    history.replaceState(null, '', '/')
    if (secret) {
      const response = await fetch('/enter', { method: 'POST', body: secret }).catch(() => undefined)
      if (response?.ok) localStorage.setItem('key', await response.text())
    }
    key = localStorage.getItem('key') ?? ''
    await follow('take')
  }

  const upload = async (file: File): Promise<string> => {
    const request = { method: 'POST', headers: { authorization: key }, body: file }
    return (await fetch(`/file/${encodeURIComponent(file.name)}`, request)).text()
  }
  return { enter, send, upload }
}
