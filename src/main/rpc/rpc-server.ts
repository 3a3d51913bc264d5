import { ipcMain, type MessagePortMain, type WebContents } from 'electron'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import { settlesWithin } from '../../shared/settles-within.ts'
import { trustedRendererUrl } from '../windows/app-page.ts'
import { appWebContents, describeSenderFrame } from '../windows/app-windows.ts'
import { RpcPortClaims } from './rpc-port-claims.ts'

/**
 * Reading a call takes some turns of the event loop after its message has arrived. Work counts as begun only then, and
 * a quit that comes between would cut off what a closing page has just saved.
 */
const READING_MS = 50

/** The ends of all ports whose page is still there or has calls left for us. */
const openPorts = new Set<Promise<void>>()

/**
 * Serves the RPC router on the ports that application pages offer. The router starts loading at once, so that
 * the first page's calls don't wait for it.
 */
export function startRpcServerListener(): void {
  const loading = import('./rpc-server-handler.ts')
  // Each accepted port reports the failure; without this line it would count as unhandled before the first one.
  loading.catch(() => undefined)
  const claims = new RpcPortClaims<WebContents, MessagePortMain>()

  ipcMain.on(IPC_CHANNELS.START_ORPC_SERVER, event => {
    const { ports, sender, senderFrame } = event
    const trustedSender = appWebContents.has(sender) ? sender : undefined
    const offer = {
      ...describeSenderFrame({ senderFrame, trustedRendererUrl: trustedRendererUrl(), trustedSender }),
      port: ports[0],
      portCount: ports.length,
      sender,
      trustedSender,
    }
    if (!claims.claim(offer)) {
      for (const port of ports) port.close()
      console.warn('Rejected an untrusted ORPC transport upgrade.')
      return
    }
    const { port } = offer
    const ended = new Promise<void>(resolve => {
      port.once('close', () => {
        claims.release(sender, port)
        setTimeout(resolve, READING_MS)
      })
    })
    openPorts.add(ended)
    void ended.then(() => openPorts.delete(ended))
    loading.then(
      ({ serveRpcPort }) => {
        // Listeners first: once started, the port delivers what the page has sent already.
        serveRpcPort(port)
        port.start()
      },
      error => {
        claims.release(sender, port)
        port.close()
        console.error('Unable to start the ORPC server:', error)
      },
    )
  })
}

export const hasOpenRpcPorts = (): boolean => openPorts.size > 0

/** A port closes after its last message, so whatever the pages asked for has begun when this resolves. */
export async function rpcPortsClosed(limitMs: number): Promise<void> {
  await settlesWithin(Promise.all(openPorts), limitMs)
}
