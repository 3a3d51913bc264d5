import type { AgentRunEvent } from '../../../shared/agent-tools/agent-run.ts'
import { summarizeToolResult } from '../../../shared/agent-tools/result-summary.ts'
import type { ToolResult } from '../../../shared/agent-tools/tool-result.ts'
import { errorMessage } from '../../../shared/error-message.ts'
import { CREATABLE_KINDS } from '../../../shared/tasks/task-kinds.ts'
import { trimmedText } from '../../../shared/unknown-values.ts'
import { toast } from '../../controls/toast.tsx'
import {
  type ToolCallOptions,
  type ToolExecutor,
  toolErrorWithCode,
  toolFailure,
  toolSuccess,
} from '../../tools/tool-executor.ts'

/**
 * New Tasks that an agent asks for beside a page. They are made when it has answered: until then the user reads there,
 * and the agent may change its mind.
 */

interface DeferredCall {
  requestId: string
  toolName: string
  args: unknown
  options: ToolCallOptions
}

type Arguments = Record<string, unknown>

const OPENING_TOOLS = {
  task_open_file: { kind: 'preview', list: 'paths', title: 'Opening file' },
  task_open_url: { kind: 'browser', list: 'urls', title: 'Opening page' },
} as const
const CONTAINER_KINDS = ['canvas', 'document']
const PENDING_ID = 'pending-workspace-task:'

function isDeferred(toolName: string, args: unknown): boolean {
  if (toolName === 'task_create') return (args as Arguments | null | undefined)?.kind !== undefined
  return toolName === 'workspace_create_container' || Object.hasOwn(OPENING_TOOLS, toolName)
}

/** What the agent hears at once, in the form that the tool answers with. */
export function deferredTaskToolReceipt(toolName: string, args: unknown, requestId: string): ToolResult {
  const refuse = (what: string) =>
    toolErrorWithCode('INVALID_ARGUMENT', `Invalid ${what} arguments. Check the tool schema and resend.`)
  if (typeof args !== 'object' || args === null || Array.isArray(args)) return refuse('Task creation')
  const given = args as Arguments
  const id = PENDING_ID + requestId
  if (toolName === 'task_open_file' || toolName === 'task_open_url') {
    const { kind, list, title } = OPENING_TOOLS[toolName]
    const opened = given[list] === undefined ? [''] : given[list]
    if (!Array.isArray(opened)) return refuse('Task open')
    const tasks = opened.map((_, index) => ({ id: `${id}:${index}`, kind, title }))
    return toolSuccess({ tasks }, 'The Tasks are scheduled to open after this Agent response completes.')
  }
  const isContainer = toolName === 'workspace_create_container'
  const kinds: readonly string[] = isContainer ? CONTAINER_KINDS : CREATABLE_KINDS
  const { kind, title } = given
  if (typeof kind !== 'string' || !kinds.includes(kind)) {
    return refuse(isContainer ? 'workspace container creation' : 'Task mutation')
  }
  const named = trimmedText(title)
  const message = 'Task creation is scheduled after this Agent response completes.'
  return toolSuccess({ id, kind, title: named || `New ${kind}` }, message)
}

export class DeferredTasks {
  #waiting: DeferredCall[] = []

  /** `creates`: carries the calls out when their time has come, and all others at once. */
  constructor(private readonly creates: ToolExecutor) {}

  get isWaiting(): boolean {
    return this.#waiting.length > 0
  }

  readonly execute: ToolExecutor = (toolName, args, options) => {
    if (!isDeferred(toolName, args)) return this.creates(toolName, args, options)
    const { requestId = crypto.randomUUID() } = options
    const receipt = deferredTaskToolReceipt(toolName, args, requestId)
    if (receipt.success) this.#waiting.push({ args, options, requestId, toolName })
    return receipt
  }

  cancel(requestId: string): void {
    this.#waiting = this.#waiting.filter(call => call.requestId !== requestId)
  }

  /** Makes them, one after another, and tells what became of each. */
  async run(tell: (outcome: AgentRunEvent) => void, isWanted: () => boolean): Promise<void> {
    while (isWanted()) {
      const call = this.#waiting.shift()
      if (!call) return
      const result = await this.#create(call)
      const toolCallId = call.requestId
      if (result.success) {
        const { data } = summarizeToolResult(call.toolName, result) as typeof result
        tell({ type: 'tool-completed', toolCallId, output: data })
      } else {
        tell({ type: 'tool-failed', toolCallId, errorText: result.message })
        // The agent is gone, and the transcript shows no failed calls.
        toast.error('A Task that the Agent announced could not be created.', { description: result.message })
      }
    }
  }

  /** For an answer that was cut off: what it announced doesn't come. */
  drop(tell: (outcome: AgentRunEvent) => void): void {
    for (const { requestId } of this.#waiting.splice(0)) {
      tell({ type: 'tool-failed', toolCallId: requestId, errorText: 'Task creation was canceled.' })
    }
  }

  async #create({ args, options, toolName }: DeferredCall): Promise<ToolResult> {
    try {
      return await this.creates(toolName, args, { ...options, signal: new AbortController().signal })
    } catch (error) {
      return toolFailure(errorMessage(error, String(error)))
    }
  }
}
