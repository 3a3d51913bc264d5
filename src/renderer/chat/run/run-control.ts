import { type AgentRunEvent, isTerminalEvent } from '../../../shared/agent-tools/agent-run.ts'

type Events = AsyncIterator<AgentRunEvent, unknown>

/** The page's hold on one run, from before its request is answered. */
export interface RunControl {
  readonly signal: AbortSignal
  /** The run's events, or nothing when there will be none. Only the first call counts. */
  attachIterator(events?: Events): void
  /** Ends the run. Repeated calls wait for the same end. */
  stop(): Promise<void>
}

export function createRunControl(): RunControl {
  const abort = new AbortController()
  let attachIterator: RunControl['attachIterator'] = () => {}
  const attached = new Promise<Events | undefined>(resolve => {
    attachIterator = resolve
  })
  let stopped: Promise<void> | undefined
  const stop = async () => {
    abort.abort()
    await (await attached)?.return?.()
  }
  return {
    signal: abort.signal,
    attachIterator,
    stop: () => (stopped ??= stop()),
  }
}

/** Hands over event after event until the run has ended or is no longer the current one. */
export async function consumeRunStream(
  events: Events,
  isCurrent: () => boolean,
  handle: (event: AgentRunEvent) => void,
): Promise<void> {
  for (let next = await events.next(); !next.done && isCurrent(); next = await events.next()) {
    handle(next.value)
    if (!isTerminalEvent(next.value)) continue
    // Nothing comes after it but the end. Unless somebody hears that, the client keeps the run, and with it its chat.
    void events.next().catch(() => undefined)
    return
  }
}
