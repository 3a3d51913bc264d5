import { findTool } from '../../../shared/agent-tools/catalogue.ts'
import { describeIssues, schemaIssues } from '../../../shared/agent-tools/schema-check.ts'
import type { ToolResult } from '../../../shared/agent-tools/tool-result.ts'
import type { ToolHost, ToolSurface } from '../../../shared/agent-tools/tool-surfaces.ts'
import type { RunAccessPolicy } from './run-access-policy.ts'

export type ToolCallDecision =
  | { type: 'authorized'; argumentsValue: unknown }
  | { type: 'approval-required'; reason: string }
  | {
      type: 'rejected'
      code: 'TOOL_NOT_AVAILABLE' | 'INVALID_ARGUMENT' | 'POLICY_DENIED'
      reason: string
    }

interface ToolOfRun {
  surface: ToolSurface
  toolHost?: ToolHost
  toolName: string
}

/** Whether an agent's tool call may go to the page: the tool is on its surface, fits its schema and the run's policy. */
export async function authorizeToolCall({
  argumentsValue,
  policy,
  surface,
  toolHost,
  toolName,
}: ToolOfRun & { argumentsValue: unknown; policy: RunAccessPolicy }): Promise<ToolCallDecision> {
  const tool = findTool(surface, toolName, toolHost)
  if (!tool) {
    const reason = `Current ${surface} Agent has no registered tool: ${toolName}`
    return { type: 'rejected', code: 'TOOL_NOT_AVAILABLE', reason }
  }
  const issues = schemaIssues(tool.inputSchema, argumentsValue)
  if (issues.length > 0) {
    const reason = `Tool arguments do not match the schema: ${describeIssues(issues)}`
    return { type: 'rejected', code: 'INVALID_ARGUMENT', reason }
  }
  const authorization = await policy.businessTools.authorize(toolName, argumentsValue)
  switch (authorization.type) {
    case 'allow':
      return { type: 'authorized', argumentsValue }
    case 'ask':
      return { type: 'approval-required', reason: authorization.reason }
    case 'deny':
      return { type: 'rejected', code: 'POLICY_DENIED', reason: authorization.reason }
  }
}

/** The page's answer as the agent may see it; one that doesn't keep the tool's promise becomes a failure. */
export function validateToolResult({
  result,
  surface,
  toolHost,
  toolName,
}: ToolOfRun & { result: ToolResult }): ToolResult {
  if (!result.success) return result
  const tool = findTool(surface, toolName, toolHost)
  if (!tool) {
    return { success: false, message: `Cannot validate a result for unavailable tool: ${toolName}` }
  }
  const { data, message } = result
  const issues = schemaIssues(tool.outputSchema, { data, message })
  if (issues.length === 0) return result
  return {
    success: false,
    message: `Corvana returned an invalid result for ${toolName}: ${describeIssues(issues)}`,
  }
}
