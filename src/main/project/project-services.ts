import type { AgentDriverId } from '../../shared/agent-drivers.ts'

/**
 * What the project procedures need of other parts of the application. Start-up fills these in; until then each does
 * nothing, so that the store and its tests run without them.
 */
export interface ProjectServices {
  analytics: {
    track(event: string, properties?: Record<string, unknown>): void
    setCurrentProjectId(projectId: string | undefined): void
    trackWorkspaceOpenFailed(error: unknown, durationMs: number): void
    trackWorkspaceRestoreFailed(stage: string, error: unknown): void
    trackWorkspaceSaveFailed(error: unknown): void
  }
  /** Points the watcher of the workspace's files at a folder, or at none. */
  watchWorkspace(rootPath: string | undefined): void
  /** Closes every Office document; false when the user keeps one open. */
  closeOfficeEditors(): Promise<boolean>
  /** Takes over the conversations that an earlier run could not save in this project. */
  recoverConversations(workspacePath: string): Promise<void>
  /** Lets an agent forget its session of a deleted conversation. */
  releaseAgentSessions(request: {
    driverId: AgentDriverId
    sessionId: string
    workspacePath: string
  }): Promise<unknown>
}

export const projectServices: ProjectServices = {
  analytics: {
    track() {},
    setCurrentProjectId() {},
    trackWorkspaceOpenFailed() {},
    trackWorkspaceRestoreFailed() {},
    trackWorkspaceSaveFailed() {},
  },
  watchWorkspace() {},
  closeOfficeEditors: async () => true,
  recoverConversations: async () => {},
  releaseAgentSessions: async () => {},
}
