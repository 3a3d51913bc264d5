import { createORPCClient } from '@orpc/client'
import { RPCLink } from '@orpc/client/message-port'
import type { RouterClient } from '@orpc/server'
import type { RpcRouter } from '../../main/rpc/rpc-router.ts'
import { noteRequest } from './request-left.ts'

/** The page's one typed client of the main process. */
export class RendererIpcManager {
  readonly clientPort: MessagePort
  readonly serverPort: MessagePort
  readonly rpcLink: RPCLink<Record<never, never>>
  readonly client: RouterClient<RpcRouter>
  initialized = false

  constructor() {
    const { port1, port2 } = new MessageChannel()
    this.clientPort = port1
    this.serverPort = port2
    const postMessage = (message: unknown) => {
      port1.postMessage(message)
      noteRequest()
    }
    this.rpcLink = new RPCLink({
      port: { addEventListener: port1.addEventListener.bind(port1), postMessage },
    })
    this.client = createORPCClient(this.rpcLink)
  }

  initialize(): void {
    if (this.initialized) return
    this.clientPort.start()
    window.postMessage('start-orpc-server', '*', [this.serverPort])
    this.initialized = true
  }
}

export const ipc = new RendererIpcManager()
ipc.initialize()
