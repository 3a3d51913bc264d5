/*
 * Puts one question to the shared Codex process and answers the text of the last agent message, or
 * null when the turn ends in another state or the signal aborts first. The run is held from
 * acquireRun until the finally block, so a newer sign-in or program can't replace the process
 * meanwhile. In between, a thread is started, a listener is attached, and then the turn begins.
 */
import type { DriverTitleRequest } from '../driver.ts'
import { folderWithoutProject } from '../folder-without-project.ts'
import { TITLE_INSTRUCTIONS, titlePrompt } from '../title-prompt.ts'
import type { CodexNotification, CodexTurn, ThreadResponse } from './protocol.ts'
import { codexClient } from './shared-client.ts'

const TIME_LIMIT_MS = 60_000

export const generateCodexTitle = (request: DriverTitleRequest): Promise<string | null> =>
  askCodexBriefly(TITLE_INSTRUCTIONS, titlePrompt(request), request.signal)

/**
 * A small question of the application's own, in a thread that is not kept and that can reach neither files nor commands.
 */
export async function askCodexBriefly(
  instructions: string,
  question: string,
  signal = AbortSignal.timeout(TIME_LIMIT_MS),
): Promise<string | null> {
  const client = await codexClient()
  const release = await client.acquireRun()
  let unsubscribe = () => {}
  try {
    signal.throwIfAborted()
    const { thread } = await client.request<ThreadResponse>('thread/start', {
      approvalPolicy: 'never',
      cwd: await folderWithoutProject(),
      developerInstructions: instructions,
      environments: [],
      ephemeral: true,
      sandbox: 'read-only',
    })
    const threadId = thread.id
    // The executor runs at once, so the listener is in place before turn/start goes out and can't
    // miss an early notification.
    const answer = new Promise<string | null>((resolve, reject) => {
      let text: string | null = null
      unsubscribe = client.subscribe(event => {
        if (event.type === 'error') {
          reject(event.error)
          return false
        }
        const { method, params } = event.message as CodexNotification
        if (method === 'item/completed' && params.threadId === threadId) {
          // A later message overwrites an earlier one, so a remark before the final answer is
          // dropped.
          if (params.item.type === 'agentMessage') text = params.item.text
        } else if (method === 'turn/completed' && params.threadId === threadId) {
          resolve(params.turn.status === 'completed' ? text : null)
        }
        return false
      })
    })
    const input = [{ type: 'text', text: question, text_elements: [] }]
    const begun = client.request<{ turn: CodexTurn }>('turn/start', { threadId, input, effort: 'low' })
    const stopped = new Promise<null>(resolve => {
      signal.addEventListener('abort', () => resolve(null), { once: true })
    })
    const answered = await Promise.race([begun.then(() => answer), stopped])
    // The turn's id is known once turn/start has answered, hence the wait. A missed answer to the
    // interrupt must not end the process that other runs share.
    if (signal.aborted) {
      const { turn } = await begun
      await client.request('turn/interrupt', { threadId, turnId: turn.id }, { fatalOnTimeout: false })
    }
    return answered
  } finally {
    unsubscribe()
    release()
  }
}
