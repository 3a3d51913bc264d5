import { disposeAll } from '../../shared/disposers.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import { keptValue } from '../base/kept-value.ts'
import { ValueStore } from '../base/value-store.ts'
import { type AgentSessionStatus, onWindowEvent } from '../base/window-events.ts'
import { getWorkspace, subscribeWorkspace } from './workspace-store.ts'

type Statuses = ReadonlyMap<string, AgentSessionStatus>

/**
 * What the open project's chats report about their runs: by Task for chats that are Tasks, by scope for those beside
 * one. Nothing is kept of a stopped run, nor of a finished one that the user has seen.
 */
export const agentStatuses = new ValueStore<{ scopes: Statuses; sessions: Statuses }>({
  scopes: new Map(),
  sessions: new Map(),
})

export function isAgentRunning(tabId: string): boolean {
  return agentStatuses.get().sessions.get(tabId) === 'running'
}

const isFinished = (status: AgentSessionStatus | undefined) => status === 'completed' || status === 'failed'

function withStatus(statuses: Statuses, key: string, status: AgentSessionStatus): Statuses {
  if (statuses.get(key) === status || (status === 'stopped' && !statuses.has(key))) return statuses
  const next = new Map(statuses)
  if (status === 'stopped') next.delete(key)
  else next.set(key, status)
  return next
}

function change(changed: Partial<{ scopes: Statuses; sessions: Statuses }>): void {
  const { scopes, sessions } = agentStatuses.get()
  const next = { scopes, sessions, ...changed }
  if (next.sessions !== sessions) writeUnread(next.sessions)
  if (next.scopes !== scopes || next.sessions !== sessions) agentStatuses.set(next)
}

/** Answers that nobody has looked at are still marked when the project is opened again. */
const keptUnread = (projectId: string) =>
  keptValue<[string, AgentSessionStatus][]>(
    `corvana:unread-chats:${projectId}`,
    stored => (stored as [string, AgentSessionStatus][]).filter(([, status]) => isFinished(status)),
    [],
  )

function writeUnread(sessions: Statuses): void {
  const projectId = getWorkspace()?.projectId
  if (projectId === undefined) return
  // Whoever comes back to a run that is still marked as such finds it cut off: the project was left, or the page ended.
  const unread = [...sessions].map(
    ([tabId, status]) => [tabId, status === 'running' ? 'failed' : status] as [string, AgentSessionStatus],
  )
  // Without storage they are marked for as long as the page is there.
  keptUnread(projectId).write(unread.length > 0 ? unread : undefined)
}

/** Forgets chats that are gone, and what the user sees by looking at its Task. */
function followWorkspace(): () => void {
  let before = getWorkspace()
  return subscribeWorkspace(() => {
    const workspace = getWorkspace()
    if (workspace?.tabs === before?.tabs && workspace?.activeTabId === before?.activeTabId) return
    const isOther = workspace?.projectId !== before?.projectId
    before = workspace

    const { tabs = [] } = workspace ?? {}
    let { scopes, sessions } = agentStatuses.get()
    if (isOther) sessions = new Map(workspace ? keptUnread(workspace.projectId).read() : [])
    for (const tabId of sessions.keys()) {
      if (findTask(tabs, tabId)?.kind !== 'agent') sessions = withStatus(sessions, tabId, 'stopped')
    }
    const shown = findTask(tabs, workspace?.activeTabId)
    if (shown && isFinished(sessions.get(shown.id))) sessions = withStatus(sessions, shown.id, 'stopped')
    // The chats beside pages tell by themselves when they are read: a page may be shown without its chat.
    if (isOther) scopes = new Map()
    change({ scopes, sessions })
  })
}

export function followAgentStatuses(): () => void {
  const stops = [
    onWindowEvent('corvana:workspace-agent-session-status-change', ({ projectId, status, tabId }) => {
      const workspace = getWorkspace()
      if (projectId !== undefined && projectId !== workspace?.projectId) return
      const isSeen = isFinished(status) && tabId === workspace?.activeTabId
      change({ sessions: withStatus(agentStatuses.get().sessions, tabId, isSeen ? 'stopped' : status) })
    }),
    onWindowEvent('corvana:workspace-chat-scope-status-change', ({ scopeId, status }) => {
      change({ scopes: withStatus(agentStatuses.get().scopes, scopeId, status) })
    }),
    followWorkspace(),
  ]
  return () => disposeAll(stops)
}
