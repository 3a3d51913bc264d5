/*
 * Puts one user message to an agent over IPC and folds the events that stream back into a single
 * text. The driver is checked first, then each event may change the text, and the caller hears of
 * a change through `onText` and gets the whole text when the stream ends.
 */
import { AGENT_DRIVERS, type AgentDriverId, takesKey } from '../../../shared/agent-drivers.ts'
import type { AgentRunEvent } from '../../../shared/agent-tools/agent-run.ts'
import { ipc } from '../../base/ipc.ts'

export interface AgentQuestion {
  driverId: AgentDriverId
  imageAssetRefs: string[]
  imagePaths: string[]
  message: string
  promptProfile: 'flow-node-component' | 'flow-node-text'
  /** What it is told when it calls a tool: it has none. */
  refusal: string
  signal: AbortSignal
  workspacePath: string | undefined
  /** Given the whole text so far. What it throws ends the run. */
  onText: (text: string) => void
}

/** One question to an agent that can only answer. Whoever stops reading ends its run. */
export async function askAgent({
  imageAssetRefs,
  imagePaths,
  message,
  onText,
  refusal,
  signal,
  workspacePath,
  ...setup
}: AgentQuestion): Promise<string> {
  // Stands before the `try`, so a missing key throws before a run has been started.
  await checkFlowNodeDriver(setup.driverId)
  const { driverId } = setup
  // The run is started under this id, and answers to its tool calls must carry the same one.
  const runId = crypto.randomUUID()
  const reading = new AbortController()
  let text = ''
  try {
    const events = await ipc.client.agent.stream(
      {
        ...setup,
        ...(imageAssetRefs.length > 0 && { imageAssetRefs }),
        ...(imagePaths.length > 0 && { imagePaths }),
        ...(workspacePath !== undefined && { workspacePath }),
        messages: [{ content: message, role: 'user' }],
        permissionMode: 'full',
        runId,
        toolSurface: 'none',
      },
      { signal: AbortSignal.any([signal, reading.signal]) },
    )
    // An error event, a throwing `onText` or an abort leaves this loop, and `finally` then aborts
    // the stream.
    for await (const event of events) {
      if (event.type === 'error') throw new Error(event.errorText)
      if (event.type === 'dynamic-tool-call') {
        const result = { message: refusal, success: false } as const
        await ipc.client.agent.respondToToolCall({ driverId, requestId: event.requestId, result, runId })
      }
      const next = withEvent(text, event)
      if (next === text) continue
      text = next
      onText(text)
    }
    // Had the stream just ended on an abort, half an answer would be returned as a whole one.
    signal.throwIfAborted()
    return text
  } finally {
    reading.abort()
  }
}

/**
 * A delta is added: "Hel" and then "lo" give "Hello". A replacement throws away the text so far
 * and joins its text parts with a blank line. Any other event returns the same string, by which
 * the caller knows that nothing changed.
 */
function withEvent(text: string, event: AgentRunEvent): string {
  if (event.type === 'text-delta') return text + event.text
  if (event.type !== 'assistant-text-replaced') return text
  return event.parts
    .filter(part => part.type === 'text')
    .map(part => part.text)
    .join('\n\n')
}

/** An agent that takes no key says by itself what it lacks. */
async function checkFlowNodeDriver(driverId: AgentDriverId): Promise<void> {
  if (!takesKey(driverId)) return
  const statuses = await ipc.client.agent.getDriverStatuses()
  const status = statuses.find(({ id }) => id === driverId)
  if (status?.isConfigured) return
  throw new Error(
    status?.configurationError ??
      `Configure ${AGENT_DRIVERS[driverId].name} in Workspace Chat before using it in a Flow Node.`,
  )
}
