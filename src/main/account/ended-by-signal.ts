import type { Fetch } from './cloud-auth-client.ts'

/**
 * Node forgets the signal of some requests as soon as it collects garbage. Then neither the user nor a time limit would
 * end them, and an agent's answer would go on costing credits. So the signal is followed here.
 */
export function endedBySignal(fetch: Fetch): Fetch {
  return async (address, options) => {
    const answering = fetch(address, options)
    const signal = options?.signal
    if (!signal) return answering
    let end = () => {}
    const ended = new Promise<never>((_, reject) => {
      end = () => reject(signal.reason)
    })
    signal.addEventListener('abort', end, { once: true })
    try {
      const answer = await Promise.race([answering, ended])
      const { body } = answer
      return body ? new Response(body.pipeThrough(new TransformStream(), { signal }), answer) : answer
    } catch (error) {
      // One that still comes is for nobody.
      answering.then(late => late.body?.cancel()).catch(() => {})
      throw error
    } finally {
      signal.removeEventListener('abort', end)
    }
  }
}
