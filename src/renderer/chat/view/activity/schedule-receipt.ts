/*
 * Turns a finished `task_schedule_create` call into a receipt, or undefined when one of four
 * required texts is missing. The output gives the schedule itself, the input only the optional
 * instructions.
 */
import { membersOf } from '../../../../shared/unknown-values.ts'
import type { ToolPart } from '../../messages/types.ts'

/** Work that an agent has scheduled. */
export interface ScheduleReceipt {
  id: string
  title: string
  recurrence: string
  timezone: string
  reused: unknown
  instructions?: string
}

export function scheduleReceiptFromToolPart({
  input,
  output,
  state,
  toolName,
}: ToolPart): ScheduleReceipt | undefined {
  if (state !== 'output-available' || toolName !== 'task_schedule_create') return undefined
  const { id, recurrence, reused, timezone, title } = asRecord(output)
  const texts = [id, recurrence, timezone, title]
  // The cast below rests on this check. It leaves out `reused`, which therefore stays `unknown`;
  // the texts are tested trimmed but kept as they came.
  if (!texts.every(text => typeof text === 'string' && text.trim())) return undefined
  const receipt = { id, recurrence, reused, timezone, title } as ScheduleReceipt
  const { arguments: args, input: inner, request } = asRecord(input)
  // The order decides: instructions at the top of the input win over those in a wrapper.
  const asked = [input, args, inner, request].map(value => asRecord(value).instructions)
  const instructions = asked.find(text => typeof text === 'string')
  return typeof instructions === 'string' ? { ...receipt, instructions } : receipt
}

/** Some agents hand their values over as text. */
function asRecord(value: unknown): Record<string, unknown> {
  if (typeof value === 'string') {
    try {
      // Calling itself again also opens text that was encoded twice.
      return asRecord(JSON.parse(value))
    } catch {
      return {}
    }
  }
  return membersOf(value)
}
