/*
 * Checks what a page sees of failures, using a real client and handler that talk over a message
 * channel with `reportToPage` in between. The tests cover thrown errors from calls and streams,
 * refused input, and a stream that the page drops while the procedure is still waiting. The spied
 * `console.error` shows which failures were logged and which were not.
 */
import { createORPCClient } from '@orpc/client'
import { RPCLink } from '@orpc/client/message-port'
import { type AnyRouter, ORPCError, type RouterClient } from '@orpc/server'
import { RPCHandler } from '@orpc/server/message-port'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { z } from 'zod'
import { UserError } from '../base/user-error.ts'
import { rpcProcedureBuilder } from '../windows/ipc-context.ts'
import { reportToPage, UNEXPECTED_FAILURE } from './rpc-errors.ts'

/**
 * Filled by `connect` and emptied after each test; ports left open could keep the process alive.
 */
const ports: MessagePort[] = []
const log = vi.spyOn(console, 'error')
beforeEach(() => void log.mockReset().mockImplementation(() => {}))
afterEach(() => {
  for (const port of ports.splice(0)) port.close()
})

/** A page's client of the router, over a real port and with the real interceptor. */
function connect<Router extends AnyRouter>(router: Router): RouterClient<Router> {
  const { port1, port2 } = new MessageChannel()
  ports.push(port1, port2)
  // The handler listens on one end and the client on the other. Messages wait in a port until it
  // is started, so both ends are started.
  new RPCHandler(router, { clientInterceptors: [reportToPage] }).upgrade(port2)
  port1.start()
  port2.start()
  return createORPCClient(new RPCLink({ port: port1 }))
}

/**
 * Functions rather than ready errors, so that the call and the stream each throw a fresh one.
 */
const conflict = () =>
  new UserError('Changed elsewhere.', { code: 'PROJECT_CONFLICT', data: { revision: 3 } })
/**
 * The message names a path, which must not show up in what the page receives.
 */
const internal = () => Object.assign(new Error("ENOENT: open '/home/ann/secret'"), { code: 'ENOENT' })

test.each([
  ['a failure for the user', conflict, { code: 'PROJECT_CONFLICT', message: 'Changed elsewhere.' }, 0],
  ['any other failure', internal, { code: 'INTERNAL_SERVER_ERROR', message: UNEXPECTED_FAILURE }, 1],
])(
  '%s reaches the page the same way from a call and from a running stream',
  async (_name, fail, seen, logged) => {
    const client = connect({
      call: rpcProcedureBuilder.handler((): string => {
        throw fail()
      }),
      stream: rpcProcedureBuilder.handler(async function* () {
        yield 1
        throw fail()
      }),
    })

    await expect(client.call()).rejects.toMatchObject(seen)
    const events: number[] = []
    // Started without waiting, so the rejection can be checked first and the collected events
    // after it. The event sent before the failure must still have arrived.
    const reading = (async () => {
      for await (const event of await client.stream()) events.push(event)
    })()
    await expect(reading).rejects.toMatchObject(seen)
    expect(events).toEqual([1])
    // Twice, because the call and the stream fail once each: 2 entries for the internal error, 0
    // for the user's.
    expect(log).toHaveBeenCalledTimes(2 * logged)
  },
)

test('a page learns which part of its input was refused', async () => {
  const client = connect({
    call: rpcProcedureBuilder
      .input(z.object({ name: z.string('A name is a text.') }))
      .handler(({ input }) => input.name),
  })
  // The cast gets a wrong type past the compiler so that the check at run time is what refuses it.
  // The rejection is turned into a value; a call that succeeded would fail the next expectation.
  const error = await client.call({ name: 1 as never }).catch(error => error)
  expect(error).toBeInstanceOf(ORPCError)
  const data = { issues: [{ path: ['name'] }] }
  expect(error).toMatchObject({ code: 'BAD_REQUEST', message: 'A name is a text.', data })
})

test('letting go of a stream stops a procedure that waits for its next event', async () => {
  const returned = vi.fn()
  // Written by hand because an async generator would queue `return` behind its unfinished `next`,
  // and `returned` would then never be called. The first `next` gives 1 and later ones never
  // settle.
  const waitingForever = {
    next: vi
      .fn()
      .mockResolvedValueOnce({ done: false, value: 1 })
      .mockReturnValue(new Promise(() => {})),
    return: async () => {
      returned()
      return { done: true, value: undefined }
    },
    [Symbol.asyncIterator]() {
      return this
    },
  }
  let signal: AbortSignal | undefined
  const client = connect({
    stream: rpcProcedureBuilder.handler(call => {
      signal = call.signal
      return waitingForever as AsyncIterableIterator<number>
    }),
  })
  const controller = new AbortController()
  const stream = await client.stream(undefined, { signal: controller.signal })
  await stream.next()
  // The second `next` must be waiting before the abort, as that is the case under test. Its
  // rejection is caught at once, so it can't surface as unhandled.
  const pending = stream.next().catch(() => 'ended')
  controller.abort()

  // The abort crosses the port asynchronously, so the test polls for its effect on the procedure's
  // side.
  await vi.waitFor(() => expect(returned).toHaveBeenCalled())
  expect(signal?.aborted).toBe(true)
  expect(await pending).toBe('ended')
  expect(log).not.toHaveBeenCalled()
})
