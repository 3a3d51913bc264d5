/*
 * Routes messages by channel name in two ways. `receive` emits to however many listeners there are
 * and gives nothing back, while `answer` calls the one handler of a channel and resolves to its
 * result, or rejects if there is none.
 */
import { EventEmitter } from 'node:events'
import type { MessagePortMain } from './message-port.ts'
import type { WebContents, WebFrameMain } from './web-contents.ts'

export interface IpcMainEvent {
  sender: WebContents
  senderFrame: WebFrameMain | null
  ports: MessagePortMain[]
  reply(channel: string, ...args: unknown[]): void
}

type Handler = (event: IpcMainEvent, ...args: never[]) => unknown

class IpcMain extends EventEmitter {
  #handlers = new Map<string, Handler>()

  handle(channel: string, handler: Handler): void {
    if (this.#handlers.has(channel)) {
      throw new Error(`Attempted to register a second handler for '${channel}'`)
    }
    this.#handlers.set(channel, handler)
  }
  handleOnce(channel: string, handler: Handler): void {
    // The handler is removed before it runs, so a second request that comes while it is still
    // working finds none.
    this.handle(channel, (...args) => {
      this.removeHandler(channel)
      return handler(...args)
    })
  }
  removeHandler(channel: string): void {
    this.#handlers.delete(channel)
  }

  receive(event: IpcMainEvent, channel: string, args: unknown[]): void {
    this.emit(channel, event, ...args)
  }

  async answer(event: IpcMainEvent, channel: string, args: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(channel)
    if (!handler) throw new Error(`No handler registered for '${channel}'`)
    return handler(event, ...(args as never[]))
  }
}

export const ipcMain = new IpcMain()
