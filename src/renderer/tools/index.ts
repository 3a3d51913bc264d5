import { type ToolExecutor, toolFailure } from './tool-executor.ts'

export * from './tool-executor.ts'

/** Where a run's tool calls come from. */
export interface ToolCallOrigin {
  projectId: string
  /** The chat whose agent calls. */
  sourceTabId: string
  workspacePath: string
}

export interface GroupToolCallOrigin extends ToolCallOrigin {
  groupId: string
}

const refuse: ToolExecutor = toolName =>
  toolFailure(`${toolName} can't be carried out yet: this version of Corvana has no workspace tools.`)

/** For the chat of a loose Task. */
export function createWorkspaceToolExecutor(_origin: ToolCallOrigin): ToolExecutor {
  return refuse
}

/** For a chat that stands in a Task group. It does its calls one after another, so a run needs one for all of them. */
export function createGroupToolExecutor(_origin: GroupToolCallOrigin): ToolExecutor {
  return refuse
}
