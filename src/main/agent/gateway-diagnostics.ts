import { randomUUID } from 'node:crypto'
import { appendFile, mkdir } from 'node:fs/promises'
import path from 'node:path'
import type { AgentDriverId } from '../../shared/agent-drivers.ts'
import { errorKindOf } from '../../shared/error-kind.ts'

/**
 * Notes an unexpected failure of a run where support can find it, and answers the id that the user is shown. The
 * error's message stays out: it may quote what the user wrote, or a secret.
 */
export async function reportGatewayFailure(
  logFile: string,
  driverId: AgentDriverId,
  error: unknown,
): Promise<string> {
  const diagnosticId = randomUUID()
  const line = {
    diagnosticId,
    driverId,
    errorKind: errorKindOf(error),
    phase: 'stream-gateway',
    stackFrames: stackFramesOf(error),
    timestamp: new Date().toISOString(),
  }
  try {
    await mkdir(path.dirname(logFile), { recursive: true, mode: 0o700 })
    await appendFile(logFile, `${JSON.stringify(line)}\n`, { mode: 0o600 })
  } catch (writeError) {
    console.warn(`Agent diagnostic ${diagnosticId} could not be written:`, writeError)
  }
  return diagnosticId
}

/** The first three frames. A stack that doesn't begin with the message is left out: its lines could be anything. */
export function stackFramesOf(error: unknown): string[] {
  if (!(error instanceof Error) || !error.stack) return []
  const head = `${error.name}: ${error.message}`
  if (!error.stack.startsWith(head)) return []
  return error.stack
    .slice(head.length)
    .split('\n')
    .map(line => line.trim())
    .filter(line => /^at .*:\d+:\d+\)?$/.test(line))
    .slice(0, 3)
    .map(line => line.slice(0, 200))
}
