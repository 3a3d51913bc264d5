/*
 * Gives the application a DevTools session of its own with a page. Attaching opens it in the
 * background and passes its events on as `message`; commands wait for that opening, so they may
 * follow `attach` at once. Detaching, by call or because the page was destroyed, ends it.
 */
import { EventEmitter } from 'node:events'
import type { DevToolsSession, Fields } from './devtools-pipe.ts'
import { refuseTheRest } from './unavailable.ts'
import type { WebContents } from './web-contents.ts'

/** The application's own conversation with a page's DevTools, apart from the host's. */
export class PageDebugger extends EventEmitter {
  #session: Promise<DevToolsSession> | undefined

  constructor(readonly page: WebContents) {
    super()
    page.once('destroyed', () => this.detach())
  }

  isAttached = (): boolean => this.#session !== undefined

  attach(): void {
    if (this.#session) throw new Error('Debugger is already attached to the target')
    const opening = this.page.attached.then(async ({ targetId, session: { pipe } }) => {
      const { sessionId } = await pipe.root.send('Target.attachToTarget', { targetId, flatten: true })
      const session = pipe.session(sessionId)
      session.on('*', ({ method, params }) => this.emit('message', {}, method, params, ''))
      return session
    })
    // A failed opening still rejects in `sendCommand`; this keeps it from counting as an unhandled
    // rejection when no command is sent.
    opening.catch(() => {})
    this.#session = opening
  }

  detach(): void {
    const session = this.#session
    if (!session) return
    // Cleared before the opening is awaited, so `attach` may be called again straight away.
    this.#session = undefined
    session.then(
      ({ pipe, id }) => pipe.root.tell('Target.detachFromTarget', { sessionId: id }),
      () => {},
    )
    this.emit('detach', {}, this.page.isDestroyed() ? 'target closed' : 'canceled by user')
  }

  async sendCommand(method: string, params: Fields = {}): Promise<Fields> {
    if (!this.#session) throw new Error('No target available')
    return (await this.#session).send(method, params)
  }
}
refuseTheRest(PageDebugger)
