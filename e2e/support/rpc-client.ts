import { createORPCClient } from '@orpc/client'
import { RPCLink } from '@orpc/client/message-port'
import type { RouterClient } from '@orpc/server'
import type { Page } from 'playwright-core'
import type { RpcRouter } from '../../src/main/rpc/rpc-router.ts'

type Listener = (event: { data: string }) => void

/** What stands in for the clients of pages. */
const taken = new WeakMap<Page, Disposable[]>()
type Disposable = Awaited<ReturnType<Page['exposeFunction']>>

/**
 * Reloads the page and takes the place of its own client, so that a test calls the main process's procedures as a
 * page does. The page itself gets no answers until `giveBackRpcPort` and its next load.
 */
export async function takeRpcPort(page: Page): Promise<RouterClient<RpcRouter>> {
  const listeners: Listener[] = []
  const receiver = await page.exposeFunction('testReceives', (data: string) => {
    for (const listener of listeners) listener({ data })
  })
  const sender = await page.addInitScript(() => {
    if (window !== window.top) return
    const { port1, port2 } = new MessageChannel()
    const scope = window as unknown as { testReceives(data: string): void; testSends(data: string): void }
    port1.onmessage = ({ data }) => scope.testReceives(data)
    scope.testSends = data => port1.postMessage(data)
    window.postMessage('start-orpc-server', '*', [port2])
  })
  taken.set(page, [receiver, sender])
  await page.reload()
  const port = {
    postMessage: (data: string) =>
      page
        .evaluate(text => (window as unknown as { testSends(data: string): void }).testSends(text), data)
        // As with a real port, what is sent to a page that is gone is lost.
        .catch(() => {}),
    addEventListener: (type: string, listener: Listener) => type === 'message' && listeners.push(listener),
  }
  return createORPCClient(new RPCLink({ port: port as unknown as MessagePort }))
}

export async function giveBackRpcPort(page: Page): Promise<void> {
  for (const part of taken.get(page) ?? []) await part.dispose()
  taken.delete(page)
}
