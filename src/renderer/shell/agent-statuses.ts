import { type AgentSessionStatus, onWindowEvent } from './window-events.ts'
import { getWorkspace } from './workspace-store.ts'

/** What the open project's chats report about their runs, by Task. Nothing is kept of a stopped one. */
const statuses = new Map<string, AgentSessionStatus>()

export function isAgentRunning(tabId: string): boolean {
  return statuses.get(tabId) === 'running'
}

export function followAgentStatuses(): () => void {
  return onWindowEvent('corvana:workspace-agent-session-status-change', ({ projectId, status, tabId }) => {
    // A chat stops because its project was left, too.
    if (status === 'stopped') statuses.delete(tabId)
    else if (projectId === undefined || projectId === getWorkspace()?.projectId) statuses.set(tabId, status)
  })
}
