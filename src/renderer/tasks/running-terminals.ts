import { terminalSessionIds, type WorkspaceTab } from '../../shared/workspace-record.ts'
import { keptValue } from '../base/kept-value.ts'
import { getWorkspace, subscribeWorkspace } from '../workspace/workspace-store.ts'

/*
 * Which terminals have a living shell. The stored status can't tell: it may be that of the last run, whose shells have
 * ended with it. Shells outlive the page, though, so a page that is loaded anew finds them in its session's storage.
 */

const keptIds = keptValue<string[]>(
  'corvana:running-terminals',
  stored => (Array.isArray(stored) ? stored : undefined),
  [],
  () => sessionStorage,
)
const running = new Set(keptIds.read())

export function setTerminalRunning(sessionId: string, isRunning: boolean): void {
  if (running.has(sessionId) === isRunning) return
  if (isRunning) running.add(sessionId)
  else running.delete(sessionId)
  keptIds.write([...running])
}

/** Whether closing the Task would end a shell. */
export const isTerminalRunning = (tab: WorkspaceTab): boolean =>
  terminalSessionIds([tab]).some(id => running.has(id))

/**
 * Ends the shells of Tasks that are gone. Those that the page shows end with their surface; after it was loaded anew
 * there may be others, which nobody has looked at yet.
 */
export function endAbandonedTerminals(): () => void {
  const listeners = [...running].map(id => window.terminal.onExit(id, () => setTerminalRunning(id, false)))
  const check = () => {
    const workspace = getWorkspace()
    // Undefined while the project is still being opened.
    if (running.size === 0 || workspace === undefined) return
    const kept = terminalSessionIds(workspace?.tabs ?? [])
    for (const id of running) {
      if (kept.includes(id)) continue
      window.terminal.kill(id)
      setTerminalRunning(id, false)
    }
  }
  const unsubscribe = subscribeWorkspace(check)
  return () => {
    unsubscribe()
    for (const stop of listeners) stop()
  }
}
