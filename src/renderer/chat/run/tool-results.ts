import type { ToolCallAnswer } from '../../../shared/agent-tools/agent-run.ts'
import { summarizeToolResult } from '../../../shared/agent-tools/result-summary.ts'
import {
  MAX_TOOL_MESSAGE_LENGTH,
  TOOL_RESULT_LIMITS,
  type ToolResult,
  toolResultDataIssue,
} from '../../../shared/agent-tools/tool-result.ts'
import { errorMessage } from '../../../shared/error-message.ts'
import { settlesWithin } from '../../../shared/settles-within.ts'
import { utf8ByteLength } from '../../../shared/utf8.ts'
import { toolFailure, toolSuccess } from '../../tools/tool-executor.ts'
import type { ChatClient } from '../messages/chat-client.ts'

/** The way of a tool's result back to the agent. */

const CONFIRMATION_LIMIT_MS = 30_000

const RETRY_NARROWER = 'Retry with a narrower request.'

/** A result that can't travel becomes a failure that tells the agent what to do about it. */
export function prepareToolResultForIpc(result: ToolResult): ToolResult {
  if (!result.success) return toolFailure(result.message.slice(0, MAX_TOOL_MESSAGE_LENGTH))
  let text: string | undefined
  try {
    text = JSON.stringify(result.data)
  } catch {
    return toolFailure(
      `The tool ran, but its result is not serializable data and cannot reach the Agent. ${RETRY_NARROWER}`,
    )
  }
  if (text === undefined) {
    return toolFailure(`The tool ran, but produced no result data to send to the Agent. ${RETRY_NARROWER}`)
  }
  const bytes = utf8ByteLength(text)
  if (bytes > TOOL_RESULT_LIMITS.maxBytes) {
    const size = (bytes / 1_048_576).toFixed(1)
    return toolFailure(
      `The tool ran, but its result is too large to send to the Agent (${size} MiB exceeds the 4 MiB limit). Request a smaller part of the resource instead of the whole thing.`,
    )
  }
  const data: unknown = JSON.parse(text)
  const issue = toolResultDataIssue(data)
  if (issue) {
    return toolFailure(`The tool ran, but its result cannot reach the Agent: ${issue} ${RETRY_NARROWER}`)
  }
  return toolSuccess(data, (result.message ?? 'Tool completed.').slice(0, MAX_TOOL_MESSAGE_LENGTH))
}

export type ToolResultDelivery =
  { status: 'delivered'; result: ToolResult } | { status: 'unconfirmed'; message: string }

/** An agent that hears nothing waits for ever, so the caller ends a run whose result didn't arrive. */
export async function deliverToolResult(
  client: ChatClient,
  {
    timeoutMs = CONFIRMATION_LIMIT_MS,
    toolName,
    ...answer
  }: ToolCallAnswer & { timeoutMs?: number; toolName: string },
): Promise<ToolResultDelivery> {
  // Measured as it travels: a change of a large table answers with all of it, and would be taken for a failure.
  const result = prepareToolResultForIpc(summarizeToolResult(toolName, answer.result))
  try {
    const confirmation = client.agent.respondToToolCall({ ...answer, result })
    const isAnswered = await settlesWithin(confirmation, timeoutMs)
    if (isAnswered && (await confirmation).accepted) return { status: 'delivered', result }
    const message = isAnswered
      ? `The Agent runtime was no longer waiting for the ${toolName} result, so the run stopped instead of waiting for an answer nothing would receive. Try again.`
      : `The Agent runtime did not confirm the ${toolName} result within ${Math.round(timeoutMs / 1000)} seconds, so the run stopped waiting for it. Try again.`
    return { status: 'unconfirmed', message }
  } catch (error) {
    const reason = errorMessage(error, String(error))
    return {
      status: 'unconfirmed',
      message: `The ${toolName} result could not be returned to the Agent runtime: ${reason}`,
    }
  }
}
