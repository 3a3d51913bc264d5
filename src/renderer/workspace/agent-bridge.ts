import type { ToolHost, ToolSurface } from '../../shared/agent-tools/index.ts'
import type { ToolResult } from '../../shared/agent-tools/tool-result.ts'
import type { MessageArtifact } from '../../shared/conversation.ts'

export interface ToolCallOptions {
  /** Aborts when the agent no longer waits for the call, or the run was stopped. */
  signal: AbortSignal
  /** What agents have made in the conversation up to this call, the oldest first. */
  conversationArtifacts: readonly MessageArtifact[]
  runId?: string
  /** The call's own id, the same in the transcript. */
  requestId?: string
  /** Throws when the run may no longer touch the resource. */
  assertAccess?: () => void
}

/** Carries out an agent's tool calls. What can be expected to fail is answered as a failed result, never thrown. */
export type ToolExecutor = (
  toolName: string,
  args: unknown,
  options: ToolCallOptions,
) => ToolResult | Promise<ToolResult>

/** Takes in what a run made, such as a picture for the canvas that asked for it. */
export type ArtifactConsumer = (
  artifact: MessageArtifact,
  options: { runId: string; signal: AbortSignal },
) => Promise<void>

/** What an open surface lends to agents: those of chats in its group, and that of the chat beside it. */
export interface AgentBridge {
  surface: ToolSurface
  host: ToolHost
  /** Called once a run. */
  createRunToolExecutor: () => ToolExecutor
  /** Undefined while the surface can't take anything in. */
  createRunArtifactConsumer?: () => ArtifactConsumer | undefined
  /** The user took something out of the chat's context: the surface no longer has it selected. */
  onRemoveContextItem?: (id: string) => void
}
