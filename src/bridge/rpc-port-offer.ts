import { IPC_CHANNELS } from '../shared/ipc-channels.ts'

export interface RpcPortOffer {
  /** A port of this page load went to the main process already. */
  alreadyForwarded: boolean
  data: unknown
  isFromOwnWindow: boolean
  origin: string
  location: { protocol: string; origin: string }
  portCount: number
}

/** Whether a page from a file posts as "file://" or as "null" depends on the rights that the platform gives to files. */
function isPagesOwnOrigin(origin: string, location: RpcPortOffer['location']): boolean {
  return origin === location.origin || (location.protocol === 'file:' && origin === 'null')
}

/** One port a page load, and only from the page's own script: a frame inside it must never get an RPC client. */
export function acceptRpcPortMessage(offer: RpcPortOffer): boolean {
  return (
    !offer.alreadyForwarded &&
    offer.data === IPC_CHANNELS.START_ORPC_SERVER &&
    offer.isFromOwnWindow &&
    isPagesOwnOrigin(offer.origin, offer.location) &&
    offer.portCount === 1
  )
}
