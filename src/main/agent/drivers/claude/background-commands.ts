import type { Query, SDKMessage } from '@anthropic-ai/claude-agent-sdk'
import type { Conversation } from './session-registry.ts'

type Tasks = Extract<SDKMessage, { subtype: 'background_tasks_changed' }>['tasks']

/** Commands alone, such as a server: what works in the background on an answer ends with it. */
export function hasCommands(tasks: Tasks): boolean {
  return tasks.some(task => !/agent|workflow|mcp/.test(task.task_type))
}

const keyOf = ({ sessionId, workspacePath }: Conversation) => JSON.stringify([workspacePath, sessionId])

/**
 * What an answer has started and left running ends with Claude's process, so that stays for as long. It does nothing else:
 * the next message gets a process of its own.
 */
export class BackgroundCommands {
  readonly #kept = new Map<string, Set<() => void>>()

  /** `close` ends the process, and is called once. */
  keep(conversation: Conversation, query: Query, close: () => void): void {
    const key = keyOf(conversation)
    const kept = this.#kept.get(key) ?? new Set()
    this.#kept.set(key, kept)
    const end = () => {
      if (!kept.delete(end)) return
      if (kept.size === 0) this.#kept.delete(key)
      close()
    }
    kept.add(end)
    void this.#watch(query).then(end, end)
  }

  has(conversation: Conversation): boolean {
    return this.#kept.has(keyOf(conversation))
  }

  end(conversation: Conversation): void {
    for (const end of [...(this.#kept.get(keyOf(conversation)) ?? [])]) end()
  }

  /** Resolves when nothing runs any more. Claude begins a turn when a command ends, which nobody would see. */
  async #watch(query: Query): Promise<void> {
    for (;;) {
      const { done, value: message } = await query.next()
      if (done) return
      if (message.type === 'system' && message.subtype === 'background_tasks_changed') {
        if (!hasCommands(message.tasks)) return
      } else if (message.type === 'stream_event' || message.type === 'assistant') {
        await query.interrupt()
      }
    }
  }
}
