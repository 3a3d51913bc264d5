import type { AgentDriverId } from '../../shared/agent-drivers.ts'

/**
 * What the project procedures need of other parts of the application. Start-up fills these in; until then each does
 * nothing, so that the store and its tests run without them.
 */
export interface ProjectServices {
  analytics: {
    track(event: string, properties?: Record<string, unknown>): void
    /** Names the agents that are ready in every later event. */
    setConfiguredDrivers(driverIds: readonly AgentDriverId[]): void
    setCurrentProjectId(projectId: string | undefined): void
    trackWorkspaceOpenFailed(error: unknown, durationMs: number): void
    trackWorkspaceRestoreFailed(stage: string, error: unknown): void
    trackWorkspaceSaveFailed(error: unknown): void
  }
  /** Closes the Office documents at or below a path, or every one; false when the user keeps one open. */
  closeOfficeEditors(entryPath?: string): Promise<boolean>
  /** Saves the Office documents at or below the source, runs the move, and lets their editors follow it. */
  moveWithOfficeEditors(source: string, target: string, move: () => Promise<void>): Promise<void>
  /** Saves an imported Office document that is being edited. Undefined when its asset is the newest state. */
  saveOfficeDraft(task: { projectId: string; tabId: string }): Promise<string | undefined>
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
    setConfiguredDrivers() {},
    setCurrentProjectId() {},
    trackWorkspaceOpenFailed() {},
    trackWorkspaceRestoreFailed() {},
    trackWorkspaceSaveFailed() {},
  },
  closeOfficeEditors: async () => true,
  moveWithOfficeEditors: (_source, _target, move) => move(),
  saveOfficeDraft: async () => undefined,
  recoverConversations: async () => {},
  releaseAgentSessions: async () => {},
}
