/*
 * Keeps a map from context ids to channels in step with what a page's session reports. A new world
 * enters it, a destroyed or cleared one leaves it and ends its channel, and each message from a
 * page finds its channel there by the context it came from.
 */
import type { DevToolsSession } from './devtools-pipe.ts'
import { PageChannel, readMessages } from './page-channel.ts'
import { PRELOAD_WORLD, UP, type UpMessage } from './page-script.ts'

/** The preload's world of each document that a page shows. The one of its top frame has a channel to this process. */
export class PreloadWorlds {
  /** The top frame's, while its document stands. */
  current: PageChannel | undefined
  /**
   * Undefined for a frame below the top one: its messages are still received, but without a
   * channel.
   */
  #channels = new Map<number, PageChannel | undefined>()

  listen(
    session: DevToolsSession,
    topFrameId: string,
    receive: (message: UpMessage, channel: PageChannel | undefined) => void,
  ): void {
    session.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.name !== PRELOAD_WORLD) return
      const isTop = context.auxData?.frameId === topFrameId
      const channel = isTop ? new PageChannel(session, context.id) : undefined
      this.#channels.set(context.id, channel)
      if (!channel) return
      this.current?.end()
      this.current = channel
    })
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) =>
      this.#drop(executionContextId),
    )
    session.on('Runtime.executionContextsCleared', () => this.end())
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name !== UP) return
      const channel = this.#channels.get(executionContextId)
      for (const message of readMessages(payload)) receive(message, channel)
    })
  }

  end(): void {
    for (const id of [...this.#channels.keys()]) this.#drop(id)
  }

  #drop(contextId: number): void {
    const channel = this.#channels.get(contextId)
    this.#channels.delete(contextId)
    channel?.end()
    // The old context may go only after a new one has become current, which has to stay.
    if (channel && channel === this.current) this.current = undefined
  }
}
