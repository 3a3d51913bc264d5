import { ORPCError } from '@orpc/server'
import { finishBeforeExit } from '../base/unfinished-work.ts'
import { UserError } from '../base/user-error.ts'

export const UNEXPECTED_FAILURE = 'Something unexpected went wrong. Please try again.'

/**
 * What a page is told of a failure. Our own errors keep code, sentence and data, and the RPC layer's own (a failed
 * validation) are made for the caller; anything else may name paths or secrets and is only logged.
 */
export function toPageError(error: unknown, procedure: readonly string[]): ORPCError<string, unknown> {
  if (error instanceof UserError) {
    return new ORPCError(error.code, { message: error.message, data: error.data, cause: error })
  }
  if (error instanceof ORPCError) {
    // The page hears only that the output was invalid; the issues are ours to read.
    if (error.code === 'INTERNAL_SERVER_ERROR') console.error(`${procedure.join('.')} failed:`, error)
    return withIssueMessage(error)
  }
  console.error(`${procedure.join('.')} failed:`, error)
  return new ORPCError('INTERNAL_SERVER_ERROR', { message: UNEXPECTED_FAILURE, cause: error })
}

/** An input that a check refused is refused with the check's own sentence. */
function withIssueMessage(error: ORPCError<string, unknown>): ORPCError<string, unknown> {
  const { issues } = (error.data ?? {}) as { issues?: { message?: string }[] }
  const message = error.code === 'BAD_REQUEST' && Array.isArray(issues) ? issues[0]?.message : undefined
  return message ? new ORPCError(error.code, { message, data: error.data, cause: error }) : error
}

interface Call {
  path: readonly string[]
  signal?: AbortSignal
  next(): Promise<unknown>
}

/** The port handler's interceptor: the one place where failures are turned into what pages may see. */
export async function reportToPage({ path, signal, next }: Call): Promise<unknown> {
  try {
    // A save that a closing page asks for must not be cut off by the application's end.
    const output = await finishBeforeExit(next())
    return isAsyncIterator(output) ? new PageStream(output, path, signal) : output
  } catch (error) {
    // An aborted call that stops as asked is no failure; a last save that fails is one, although its page is gone.
    throw signal?.aborted && isAbort(error) ? error : toPageError(error, path)
  }
}

const isAbort = (error: unknown): boolean => error instanceof Error && error.name === 'AbortError'

function isAsyncIterator(value: unknown): value is AsyncIterator<unknown> {
  return typeof value === 'object' && value !== null && Symbol.asyncIterator in value && 'next' in value
}

/**
 * A procedure's stream on its way to the page. Its late failures are reported like any other, and it ends as soon as
 * the page lets go of it, even when the procedure is waiting for its next event.
 */
class PageStream implements AsyncIterableIterator<unknown> {
  private ended = false
  /** Ends the wait of a `next` that the page no longer needs. */
  private release: (() => void) | undefined

  constructor(
    private readonly events: AsyncIterator<unknown>,
    private readonly path: readonly string[],
    signal: AbortSignal | undefined,
  ) {
    if (signal?.aborted) this.abort()
    else signal?.addEventListener('abort', () => this.abort(), { once: true })
  }

  next(): Promise<IteratorResult<unknown>> {
    return new Promise((resolve, reject) => {
      this.release = () => resolve({ done: true, value: undefined })
      if (this.ended) return this.release()
      this.events.next().then(resolve, error => {
        if (!this.ended) reject(toPageError(error, this.path))
      })
    })
  }

  async return(value?: unknown): Promise<IteratorResult<unknown>> {
    this.ended = true
    await this.events.return?.()
    return { done: true, value }
  }

  [Symbol.asyncIterator](): this {
    return this
  }

  private abort(): void {
    this.ended = true
    this.release?.()
    // The page is gone, so a failure while the procedure tidies up can only be logged.
    this.events.return?.().catch(error => toPageError(error, this.path))
  }
}
