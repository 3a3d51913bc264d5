import { RPCHandler } from '@orpc/server/message-port'
import type { MessagePortMain } from 'electron'
import { reportToPage } from './rpc-errors.ts'
import { rpcHandler } from './rpc-router.ts'

const handler = new RPCHandler(rpcHandler, { clientInterceptors: [reportToPage] })

/** Every port is served by the same router with an empty context. */
export function serveRpcPort(port: MessagePortMain): void {
  handler.upgrade(port, { context: {} })
}
