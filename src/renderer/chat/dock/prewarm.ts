/*
 * Asks for agents to be made ready before the user sends a message. listPrewarmTargets ranks the
 * sessions that the page and the open tabs could call for, and usePrewarmedAgent requests them
 * after a quiet spell. New drivers, tab kinds, project or scope start the effect again, while the
 * two window events only restart its timer.
 */
import { useEffect } from 'react'
import { RUN_PERMISSION_MODE } from '../../../shared/agent-tools/agent-run.ts'
import { type ChatScopeKey, parseChatScopeKey } from '../../../shared/tasks/chat-scope.ts'
import { findTask } from '../../../shared/tasks/task-model.ts'
import type { WorkspaceTab } from '../../../shared/workspace-record.ts'
import { agentDirectory } from '../../agents/agent-directory.ts'
import { ipc } from '../../base/ipc.ts'
import { useStoreValue } from '../../base/value-store.ts'
import { onWindowEvent } from '../../base/window-events.ts'
import { getWorkspaceOf, useWorkspace } from '../../workspace/workspace-store.ts'
import { ChatAgent } from '../chat-agent.ts'
import { AGENT_TAB_TOOLS } from '../run/run-tools.ts'
import { type RunSession, sessionOfKind, WORKSPACE_SESSION } from './bind-page.ts'

const TARGETS_LIMIT = 4
const QUIET_MS = 400

/** What the user may ask about next, the likeliest first. */
export function listPrewarmTargets(
  scope: ChatScopeKey | undefined,
  tabs: readonly WorkspaceTab[],
): RunSession[] {
  const parsed = scope === undefined ? null : parseChatScopeKey(scope)
  const tab = parsed?.kind === 'tab' ? findTask(tabs, parsed.tabId) : undefined
  // Sorted, so the order of the tabs doesn't decide which kinds fall within the limit.
  const kinds = [...new Set(tabs.map(({ kind }) => kind))].sort()
  // The open page comes first. A tab whose kind has no tools gets the workspace session, and a
  // scope that is no tab the agent-tab tools.
  const sessions = [
    (tab && sessionOfKind(tab)) ?? (parsed?.kind === 'tab' ? WORKSPACE_SESSION : AGENT_TAB_TOOLS),
    AGENT_TAB_TOOLS,
    ...kinds.flatMap(kind => sessionOfKind({ kind }) ?? []),
    WORKSPACE_SESSION,
  ]
  const keyOf = ({ promptProfile, toolHost, toolSurface }: RunSession) =>
    [promptProfile, toolHost, toolSurface].join()
  // A Map keeps the place where a key first came, so the ranking outlives the removal of
  // duplicates: A, B, A, C becomes A, B, C, and is then cut to four.
  return [...new Map(sessions.map(session => [keyOf(session), session])).values()].slice(0, TARGETS_LIMIT)
}

/** Has the agent ready before the first question. It is a favour: nobody hears when it fails. */
export function usePrewarmedAgent(scope: ChatScopeKey | undefined, projectId: string): void {
  const drivers = useStoreValue(agentDirectory.snapshot, snapshot => snapshot.drivers)
  // Joined into one text so that it compares by value. Another tab of a kind that is already open
  // leaves it the same and doesn't start the effect again.
  const kinds = useWorkspace(workspace => [...new Set(workspace?.tabs.map(({ kind }) => kind))].sort().join())
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them asks for another target
  useEffect(() => {
    if (scope === undefined) return undefined
    const prewarm = () => {
      // Read when the timer fires, so the tabs and the root path are those of that moment.
      const workspace = getWorkspaceOf(projectId)
      const target = new ChatAgent(agentDirectory).targetOf()
      const driver = drivers.find(({ id }) => id === target.driverId)
      const isReady = driver?.installed && driver.status && !driver.loginRequired && !driver.updateRequired
      if (!workspace || !isReady) return
      for (const session of listPrewarmTargets(scope, workspace.tabs)) {
        // Not awaited: the requests run side by side, and each swallows its own failure without
        // holding up the next.
        ipc.client.agent
          .prewarm({
            ...target,
            ...session,
            permissionMode: RUN_PERMISSION_MODE,
            workspacePath: workspace.rootPath,
          })
          .catch(() => undefined)
      }
    }
    let timer = setTimeout(prewarm, QUIET_MS)
    // Each event puts the request off by the full 400 ms: events at 0 and 300 ms lead to one
    // prewarm at 700 ms.
    const again = () => {
      clearTimeout(timer)
      timer = setTimeout(prewarm, QUIET_MS)
    }
    const stops = [
      onWindowEvent('corvana:agent-model-selection-change', again),
      onWindowEvent('corvana:agent-default-driver-change', again),
    ]
    // Clears whichever timer was set last, so a page that was left within the quiet spell asks for
    // nothing.
    return () => {
      clearTimeout(timer)
      for (const stop of stops) stop()
    }
  }, [drivers, kinds, projectId, scope])
}
