import { surfaceTakesTool } from '../../shared/agent-tools/index.ts'
import { TASK_KINDS } from '../../shared/tasks/task-kinds.ts'
import type { TabKind } from '../../shared/workspace-record.ts'
import { ValueStore } from '../base/value-store.ts'
import type { AgentBridge } from '../workspace/agent-bridge.ts'

/** The open editors that can carry out tool calls, by project and Task. */
const surfaces = new ValueStore<ReadonlyMap<string, AgentBridge>>(new Map())

const surfaceKey = (projectId: string, tabId: string) => JSON.stringify([projectId, tabId])

/**
 * For an editor that is ready to work; a React surface uses `useSurfaceTools`. The last registration of a Task counts.
 * An editor that is mounted again registers before the old one leaves, so the answered function takes out its own
 * registration only.
 */
export function registerSurfaceToolExecutor(
  projectId: string,
  tabId: string,
  bridge: AgentBridge,
): () => void {
  const key = surfaceKey(projectId, tabId)
  surfaces.set(new Map(surfaces.get()).set(key, bridge))
  return () => {
    if (surfaces.get().get(key) !== bridge) return
    const others = new Map(surfaces.get())
    others.delete(key)
    surfaces.set(others)
  }
}

/** Answers nothing when the time is up, and throws the signal's reason when it aborts. */
export async function waitForSurface(
  projectId: string,
  tabId: string,
  { signal, timeoutMs }: { signal: AbortSignal; timeoutMs: number },
): Promise<AgentBridge | undefined> {
  signal.throwIfAborted()
  const find = () => surfaces.get().get(surfaceKey(projectId, tabId))
  const ready = find()
  if (ready) return ready
  let stop = () => {}
  const found = new Promise<AgentBridge | undefined>((resolve, reject) => {
    const timer = setTimeout(resolve, timeoutMs)
    const cancel = () => reject(signal.reason)
    signal.addEventListener('abort', cancel)
    const unsubscribe = surfaces.subscribe(() => {
      const surface = find()
      if (surface) resolve(surface)
    })
    stop = () => {
      clearTimeout(timer)
      signal.removeEventListener('abort', cancel)
      unsubscribe()
    }
  })
  return found.finally(stop)
}

export function tabSupportsTool({ kind }: { kind: TabKind }, toolName: string): boolean {
  const { tools } = TASK_KINDS[kind]
  return tools !== undefined && surfaceTakesTool(tools.surface, toolName, tools.host)
}
