import { z } from 'zod'
import { utf8ByteLength } from '../utf8.ts'

/** What fits through the channel between page and agent. Larger results would stall both. */
export const TOOL_RESULT_LIMITS = {
  maxBytes: 4 * 1024 * 1024,
  maxNodes: 20_000,
  maxDepth: 100,
} as const
export const MAX_TOOL_MESSAGE_LENGTH = 16_384

const TOO_LARGE = 'Tool result data exceeds the 4 MiB IPC limit.'
const NOT_JSON = 'Tool result data must be finite, acyclic JSON data.'
const TOO_MANY_NODES = 'Tool result data exceeds the 20,000-node IPC limit.'

/** Why a tool's data can't travel to the agent, or undefined when it can. */
export function toolResultDataIssue(data: unknown): string | undefined {
  try {
    const issue = structureIssue(data)
    if (issue) return issue
  } catch {
    // A getter or a proxy of the value threw.
    return 'Tool result data must be readable JSON data.'
  }
  let text: string | undefined
  try {
    text = JSON.stringify(data)
  } catch {
    text = undefined
  }
  if (text === undefined) return 'Tool result data must be serializable JSON data.'
  return utf8ByteLength(text) > TOOL_RESULT_LIMITS.maxBytes ? TOO_LARGE : undefined
}

interface Ancestor {
  value: object
  parent: Ancestor | undefined
}

/**
 * Walks the value with a stack of its own, because a nested value of 100,000 levels would overflow the call stack,
 * and estimates its size on the way, so that a huge one is refused before it is serialised.
 */
function structureIssue(data: unknown): string | undefined {
  const { maxBytes, maxDepth, maxNodes } = TOOL_RESULT_LIMITS
  let bytes = 1
  let nodes = 1
  const pending: { value: unknown; depth: number; ancestors: Ancestor | undefined }[] = [
    { value: data, depth: 0, ancestors: undefined },
  ]
  for (let entry = pending.pop(); entry; entry = pending.pop()) {
    const { value, depth, ancestors } = entry
    if (depth > maxDepth) return 'Tool result data exceeds the 100-level IPC depth limit.'
    if (value === null || typeof value === 'boolean' || Number.isFinite(value)) continue
    if (typeof value === 'string') {
      bytes += value.length
      if (bytes > maxBytes) return TOO_LARGE
      continue
    }
    if (typeof value !== 'object' || isAncestor(value, ancestors)) return NOT_JSON
    const chain = { value, parent: ancestors }
    if (Array.isArray(value)) {
      if (value.length > maxNodes - nodes) return TOO_MANY_NODES
      for (const item of value) {
        nodes += 1
        bytes += 1
        if (nodes >= maxNodes) return TOO_MANY_NODES
        pending.push({ value: item, depth: depth + 1, ancestors: chain })
      }
      continue
    }
    const prototype = Object.getPrototypeOf(value)
    if (prototype !== null && prototype !== Object.prototype) {
      return 'Tool result data must contain only JSON objects and arrays.'
    }
    for (const key of Object.keys(value)) {
      nodes += 1
      bytes += 1 + key.length
      if (nodes >= maxNodes) return TOO_MANY_NODES
      if (bytes > maxBytes) return TOO_LARGE
      pending.push({ value: (value as Record<string, unknown>)[key], depth: depth + 1, ancestors: chain })
    }
  }
  return undefined
}

/** A value may stand in two places, but not inside itself. The chain is at most `maxDepth` long. */
function isAncestor(value: object, ancestors: Ancestor | undefined): boolean {
  for (let ancestor = ancestors; ancestor; ancestor = ancestor.parent) {
    if (ancestor.value === value) return true
  }
  return false
}

export const ToolResultSchema = z.discriminatedUnion('success', [
  z.object({
    success: z.literal(true),
    data: z.unknown().superRefine((data, context) => {
      const message = toolResultDataIssue(data)
      if (message) context.addIssue({ code: 'custom', message })
    }),
    message: z.string().max(MAX_TOOL_MESSAGE_LENGTH),
  }),
  z.object({ success: z.literal(false), message: z.string().max(MAX_TOOL_MESSAGE_LENGTH) }),
])

export interface ToolSuccess {
  success: true
  data: unknown
  message: string
}
export interface ToolFailure {
  success: false
  message: string
}
/** What the page answers to a tool call. */
export type ToolResult = ToolSuccess | ToolFailure
