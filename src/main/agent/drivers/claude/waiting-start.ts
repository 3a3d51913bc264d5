import type { Conversation } from './session-registry.ts'
import type { ClaudeStart } from './start.ts'

/** Who has thought for so long may wait a moment, too. */
const WAIT_MS = 5 * 60 * 1000

interface Waiting extends Conversation {
  key: string
  start: Promise<ClaudeStart | undefined>
  timer: NodeJS.Timeout
}

/**
 * Claude Code takes half a second to start, so it begins while the user still types. There is one such process at most:
 * each needs a quarter of a gigabyte, and nobody writes in two chats at once.
 */
export class WaitingStart {
  #waiting: Waiting | undefined

  /** Has a process wait for the conversation's next message. One that already does, and fits, stays. */
  async begin(conversation: Conversation, key: string, start: () => Promise<ClaudeStart>): Promise<boolean> {
    const known = this.#waiting
    if (known?.key === key && isOf(known, conversation) && (await known.start)?.hasEnded === false) {
      known.timer.refresh()
      return true
    }
    this.end()
    const timer = setTimeout(() => this.end(), WAIT_MS)
    timer.unref()
    // Whoever sends the message starts another one, and tells what is wrong.
    const waiting = { ...conversation, key, start: start().catch(() => undefined), timer }
    this.#waiting = waiting
    return (await waiting.start) !== undefined
  }

  /** The process that waits for this turn. One that waits for another turn of the conversation is ended. */
  async take(conversation: Conversation, key: string): Promise<ClaudeStart | undefined> {
    const waiting = this.#waiting
    if (!waiting || !isOf(waiting, conversation)) return undefined
    clearTimeout(waiting.timer)
    this.#waiting = undefined
    const start = await waiting.start
    if (waiting.key === key && start?.hasEnded === false) return start
    start?.close()
    return undefined
  }

  /** Ends what waits for one of these. */
  end(which: { sessionId?: string; workspacePath?: string } = {}): void {
    const waiting = this.#waiting
    const { sessionId = waiting?.sessionId, workspacePath = waiting?.workspacePath } = which
    if (!waiting || !isOf(waiting, { sessionId: sessionId ?? '', workspacePath })) return
    clearTimeout(waiting.timer)
    this.#waiting = undefined
    void waiting.start.then(start => start?.close())
  }
}

function isOf(waiting: Waiting, { sessionId, workspacePath }: Conversation): boolean {
  return waiting.sessionId === sessionId && waiting.workspacePath === workspacePath
}
