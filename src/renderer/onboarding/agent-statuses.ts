import { useEffect, useState } from 'react'
import type { AgentDriverId, DriverStatus } from '../../shared/agent-drivers.ts'
import { ipc } from '../base/ipc.ts'

/** Undefined until it is known, null when it couldn't be found out. */
export type AgentStatuses = Partial<Record<AgentDriverId, DriverStatus>> | null | undefined

const byAgent = (statuses: DriverStatus[]): AgentStatuses =>
  Object.fromEntries(statuses.map(status => [status.id, status]))

/** Which agents this machine has. Whoever comes back from installing one sees it at once. */
export function useAgentStatuses(): AgentStatuses {
  const [known, setKnown] = useState<AgentStatuses>()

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
        if (isMounted) setKnown(byAgent(statuses))
      } catch (error) {
        console.warn('The agents could not be checked.', error)
        if (isMounted) setKnown(before => before ?? null)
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

  return known
}
