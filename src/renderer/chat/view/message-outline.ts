import { isArtifactFilePart, isBlank, isToolPart } from '../messages/message-parts.ts'
import type { ChatMessage, ChatPart, ToolPart } from '../messages/types.ts'
import { isStoppedCall } from './activity/activity-kind.ts'
import { type CreatedTaskReceipt, createdTaskReceipt } from './activity/created-task.ts'
import { type ScheduleReceipt, scheduleReceiptFromToolPart } from './activity/schedule-receipt.ts'

/** What of a message is drawn, and in which groups. All of it is pure. */

export interface FoldedMessage {
  /** How the agent came to its answer. */
  trace: readonly ChatPart[]
  final: readonly ChatPart[]
  /** The calls of the trace that didn't fail. */
  actionCount: number
}

/** A finished turn is its answer; the work that led to it folds away. Undefined for one that did no work. */
export function foldMessage(message: ChatMessage): FoldedMessage | undefined {
  const { metadata, parts, role } = message
  if (role !== 'assistant' || !metadata?.trajectory) return undefined
  if (parts.some(part => part.type === 'data-run-failure') || countActions(parts) === 0) return undefined
  const split = splitAtAnswer(parts, metadata.trajectory.finalText)
  if (!split) return undefined
  // What the agent made belongs to the answer, wherever it was made.
  const isReceipt = (part: ChatPart) =>
    isToolPart(part) && (createdTaskReceipt(part) ?? scheduleReceiptFromToolPart(part)) !== undefined
  const trace = split.trace.filter(part => !isArtifactFilePart(part) && !isReceipt(part))
  return {
    trace,
    final: [...split.trace.filter(isArtifactFilePart), ...split.final, ...split.trace.filter(isReceipt)],
    actionCount: countActions(trace),
  }
}

function countActions(parts: readonly ChatPart[]): number {
  return parts.filter(part => isToolPart(part) && part.state !== 'output-error').length
}

function splitAtAnswer(
  parts: readonly ChatPart[],
  finalText: string | undefined,
): Pick<FoldedMessage, 'final' | 'trace'> | undefined {
  if (!finalText) {
    const isFinal = (part: ChatPart) => part.type === 'text' || isArtifactFilePart(part)
    return { final: parts.filter(isFinal), trace: parts.filter(part => !isFinal(part)) }
  }
  const whole = parts.findLastIndex(part => part.type === 'text' && part.text.trim() === finalText)
  if (whole !== -1) return { final: parts.slice(whole), trace: parts.slice(0, whole) }
  const index = parts.findIndex(part => part.type === 'text' && part.text.trimEnd().endsWith(finalText))
  const part = parts[index]
  if (part?.type !== 'text') return undefined
  const text = part.text.trimEnd()
  const before = text.slice(0, -finalText.length).trimEnd()
  return {
    final: [{ ...part, text: finalText }, ...parts.slice(index + 1)],
    trace: [...parts.slice(0, index), ...(before ? [{ ...part, text: before }] : [])],
  }
}

export type OutlineItem =
  | { type: 'activity'; key: string; parts: readonly ToolPart[] }
  | { type: 'created-task'; key: string; receipt: CreatedTaskReceipt }
  | { type: 'schedule'; key: string; receipt: ScheduleReceipt }
  | { type: 'part'; key: string; part: Exclude<ChatPart, ToolPart> }

/**
 * Consecutive tool calls make one group. A failed call isn't shown, and doesn't end it. Keys come from the place in the
 * whole message, so that a text isn't drawn anew when the work before it folds away.
 */
export function outlineParts(
  parts: readonly ChatPart[],
  { parts: all }: Pick<ChatMessage, 'parts'>,
): OutlineItem[] {
  const places = new Map(all.map((part, index) => [part, index]))
  const items: OutlineItem[] = []
  let group: ToolPart[] | undefined
  for (const part of parts) {
    if (isToolPart(part)) {
      if (part.state === 'output-error' && !isStoppedCall(part)) continue
      const receipt = createdTaskReceipt(part)
      const schedule = scheduleReceiptFromToolPart(part)
      if (receipt) {
        group = undefined
        items.push({ type: 'created-task', key: part.toolCallId, receipt })
      } else if (schedule) {
        group = undefined
        items.push({ type: 'schedule', key: part.toolCallId, receipt: schedule })
      } else if (group) {
        group.push(part)
      } else {
        group = [part]
        items.push({ type: 'activity', key: part.toolCallId, parts: group })
      }
      continue
    }
    group = undefined
    const isEmpty = (part.type === 'text' || part.type === 'reasoning') && isBlank(part.text)
    const isAttachment = part.type === 'file' && !isArtifactFilePart(part)
    if (!isEmpty && !isAttachment) items.push({ type: 'part', key: `${part.type}-${places.get(part)}`, part })
  }
  return items
}

/** A live message whose last part is done: the agent is at work on what comes next. */
export function awaitsNextPart({ parts, providerRetryAttempt }: ChatMessage): boolean {
  const last = parts.at(-1)
  if (providerRetryAttempt !== undefined) return false
  return !last || last.type === 'text' || (isToolPart(last) && last.state !== 'input-available')
}
