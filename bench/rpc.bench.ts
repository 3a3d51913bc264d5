/*
 * Measures what the application's procedure builder and error interceptor cost on top of the bare
 * RPC library. Both sides offer the same two procedures over message channels of their own within
 * one process, and the tests run the same client code against each.
 */
import { createORPCClient } from '@orpc/client'
import { RPCLink } from '@orpc/client/message-port'
import { type AnyRouter, os, type RouterClient } from '@orpc/server'
import { RPCHandler } from '@orpc/server/message-port'
import { afterAll, expect, it } from 'vitest'
import { reportToPage } from '../src/main/rpc/rpc-errors.ts'
import { rpcProcedureBuilder } from '../src/main/windows/ipc-context.ts'
import { compare, timeInTurns } from './figures.ts'

/**
 * Open ports would keep the process alive, so both ends of each channel are gathered here to be
 * closed.
 */
const ports: MessagePort[] = []
afterAll(() => {
  for (const port of ports) port.close()
})

function connect<Router extends AnyRouter>(
  router: Router,
  options: ConstructorParameters<typeof RPCHandler>[1] = {},
): RouterClient<Router> {
  const { port1, port2 } = new MessageChannel()
  ports.push(port1, port2)
  new RPCHandler(router, options).upgrade(port2)
  // A port holds its messages back until it is started; the handler is attached before that.
  port1.start()
  port2.start()
  return createORPCClient(new RPCLink({ port: port1 }))
}

const EVENTS = 20_000
async function* count() {
  for (let index = 0; index < EVENTS; index++) yield { index }
}

const bare = connect({ answer: os.handler(() => 42), count: os.handler(count) })
const ours = connect(
  { answer: rpcProcedureBuilder.handler(() => 42), count: rpcProcedureBuilder.handler(count) },
  { clientInterceptors: [reportToPage] },
)

it('answers small calls', async () => {
  const call1000 = (client: typeof bare) => async () => {
    // Each call waits for the one before, so this measures the round trip and not how many fit
    // side by side.
    for (let call = 0; call < 1_000; call++) await client.answer()
  }
  // A first turn whose figures are dropped, to warm up both sides.
  await timeInTurns(1, { ours: call1000(ours), baseline: call1000(bare) })
  const figures = await timeInTurns(10, { ours: call1000(ours), baseline: call1000(bare) })
  compare('10,000 small calls', { ...figures, limit: 1.5 })
})

it('delivers a stream whole and in order', async () => {
  const read = (client: typeof bare) => async () => {
    let next = 0
    for await (const { index } of await client.count()) expect(index).toBe(next++)
    // The check in the loop proves the order, but a stream that broke off early would pass it;
    // this one catches that.
    expect(next).toBe(EVENTS)
  }
  compare('a stream of 20,000 events', {
    ...(await timeInTurns(3, { ours: read(ours), baseline: read(bare) })),
    limit: 1.5,
  })
})
