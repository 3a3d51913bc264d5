/*
 * Builds the results that tool executors answer with, and lets a call be answered before its work
 * is done. An error code has no field of its own: it is put in front of the message of a plain
 * failure, as in "CONFLICT: ...".
 */
import type { ToolFailure, ToolResult, ToolSuccess } from '../../shared/agent-tools/tool-result.ts'

export type { ToolCallOptions, ToolExecutor } from '../workspace/agent-bridge.ts'

export type ToolErrorCode =
  | 'CONFLICT'
  | 'INTERNAL_ERROR'
  | 'INVALID_ARGUMENT'
  | 'PERMISSION_DENIED'
  | 'RESOURCE_NOT_FOUND'
  | 'RESOURCE_TYPE_MISMATCH'

export function toolSuccess(data: unknown, message: string): ToolSuccess {
  return { data, message, success: true }
}

export function toolFailure(message: string): ToolFailure {
  return { message, success: false }
}

export function toolErrorWithCode(code: ToolErrorCode, message: string): ToolFailure {
  return toolFailure(`${code}: ${message}`)
}

/** Answers as soon as the call is cancelled. What it started goes on by itself, and nobody hears its end. */
export function untilAborted(
  signal: AbortSignal,
  cancelled: string,
  work: Promise<ToolResult>,
): Promise<ToolResult> {
  return new Promise((resolve, reject) => {
    const cancel = () => resolve(toolFailure(cancelled))
    // A signal that is already aborted fires no further event, so this case is handled by hand.
    if (signal.aborted) cancel()
    signal.addEventListener('abort', cancel, { once: true })
    // Whichever settles the promise first wins, and later calls do nothing. Removing the listener
    // keeps a long-lived signal from gathering one for each finished call.
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', cancel))
  })
}
