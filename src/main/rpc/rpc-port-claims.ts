import type { SenderFrame } from '../windows/app-windows.ts'

export interface ClaimedPort {
  close(): void
}

export interface PortOffer<Sender extends object, Port extends ClaimedPort> extends SenderFrame {
  port: Port | undefined
  portCount: number
  sender: Sender
  /** The sender when it is a window that may hold a port. */
  trustedSender: Sender | undefined
}

/** One live port a window. A newer accepted port closes the one before it, which belonged to an earlier page load. */
export class RpcPortClaims<Sender extends object, Port extends ClaimedPort> {
  private readonly upgradedSenders = new WeakMap<Sender, Port>()

  claim(offer: PortOffer<Sender, Port>): offer is PortOffer<Sender, Port> & { port: Port } {
    const { port, sender, trustedSender } = offer
    if (!trustedSender || !port || sender !== trustedSender) return false
    if (!offer.isTopLevel || !offer.isTrustedPage || offer.portCount !== 1) return false
    this.upgradedSenders.get(sender)?.close()
    this.upgradedSenders.set(sender, port)
    return true
  }

  /** The late close of a replaced port must leave the newer one in place. */
  release(sender: Sender, port: Port): boolean {
    return this.upgradedSenders.get(sender) === port && this.upgradedSenders.delete(sender)
  }
}
