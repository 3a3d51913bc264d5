import { connect } from 'node:net'

const OWN_MACHINE = /^(?:localhost|.+\.localhost|127(?:\.\d+){3}|\[::1\]|0\.0\.0\.0)$/

/** An address of a server that runs on this computer, which is most likely being worked on. */
export const isLocalServer = (url: string): boolean => OWN_MACHINE.test(URL.parse(url)?.hostname ?? '')

/** Whether anybody takes connections there. Nothing is asked for. */
export function isListening(url: string): Promise<boolean> {
  const { hostname, port, protocol } = new URL(url)
  return new Promise(resolve => {
    const socket = connect({
      host: hostname.replace(/^\[|\]$/g, '').replace(/^.+\.localhost$/, 'localhost'),
      port: Number(port) || (protocol === 'https:' ? 443 : 80),
    })
    const end = (listens: boolean) => () => {
      socket.destroy()
      resolve(listens)
    }
    socket.once('connect', end(true)).once('error', end(false))
  })
}
