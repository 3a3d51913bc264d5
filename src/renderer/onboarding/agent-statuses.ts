import { useEffect, useState } from 'react'
import type { AgentDriverId, DriverStatus } from '../../shared/agent-drivers.ts'
import { ipc } from '../shell/index.ts'

/** Undefined until it is known, null when it couldn't be found out. */
export type InstalledAgents = Partial<Record<AgentDriverId, boolean>> | null | undefined

const byAgent = (statuses: DriverStatus[]): InstalledAgents =>
  Object.fromEntries(statuses.map(({ id, installed }) => [id, installed]))

/** Which agents this machine has. Whoever comes back from installing one sees it at once. */
export function useInstalledAgents(): InstalledAgents {
  const [installed, setInstalled] = useState<InstalledAgents>()

  useEffect(() => {
    let isMounted = true
    let isAsking = false
    let isMissingOne = false
    const ask = async () => {
      if (isAsking) return
      isAsking = true
      try {
        // The main process remembers its last look at each program; only a new look finds a new one.
        const statuses = await ipc.client.agent.getDriverStatuses({ refresh: isMissingOne })
        isMissingOne = statuses.some(status => !status.installed)
        if (isMounted) setInstalled(byAgent(statuses))
      } catch (error) {
        console.warn('The agents could not be checked.', error)
        if (isMounted) setInstalled(known => known ?? null)
      } finally {
        isAsking = false
      }
    }
    void ask()
    window.addEventListener('focus', ask)
    return () => {
      isMounted = false
      window.removeEventListener('focus', ask)
    }
  }, [])

  return installed
}
