import { IPC_CHANNELS } from '../shared/ipc-channels.ts'

export interface RpcPortOffer {
  /** A port of this page load went to the main process already. */
  alreadyForwarded: boolean
  data: unknown
  isFromOwnWindow: boolean
  origin: string
  expectedOrigin: string
  portCount: number
}

/** A page that was opened from a file posts with the origin "null". */
export function expectedOfferOrigin(location: { protocol: string; origin: string }): string {
  return location.protocol === 'file:' ? 'null' : location.origin
}

/** One port a page load, and only from the page's own script: a frame inside it must never get an RPC client. */
export function acceptRpcPortMessage(offer: RpcPortOffer): boolean {
  return (
    !offer.alreadyForwarded &&
    offer.data === IPC_CHANNELS.START_ORPC_SERVER &&
    offer.isFromOwnWindow &&
    offer.origin === offer.expectedOrigin &&
    offer.portCount === 1
  )
}
