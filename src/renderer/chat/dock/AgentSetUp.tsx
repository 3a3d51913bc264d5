import { useEffect, useRef } from 'react'
import type { AgentDriverId } from '../../../shared/agent-drivers.ts'
import { AgentReadinessDialog } from '../../agents/AgentReadinessDialog.tsx'
import { agentDirectory } from '../../agents/agent-directory.ts'
import { useAgentRuntimeReadiness } from '../../agents/agent-readiness.ts'
import { useStoreValue, type ValueStore } from '../../base/value-store.ts'

const refreshAgents = () => agentDirectory.load({ refresh: true })

/** The set-up window of an agent that was asked for without a message box, which would have opened it. */
export function AgentSetUp({ agent }: { agent: ValueStore<AgentDriverId | undefined> }) {
  const driverId = useStoreValue(agent)
  return driverId && <SetUpWindow driverId={driverId} onClose={() => agent.set(undefined)} />
}

function SetUpWindow({ driverId, onClose }: { driverId: AgentDriverId; onClose: () => void }) {
  const readiness = useAgentRuntimeReadiness(driverId, true, refreshAgents)
  const { dialogOpen, result } = readiness
  const wasOpen = useRef(false)
  useEffect(() => {
    if (wasOpen.current && !dialogOpen) onClose()
    wasOpen.current = dialogOpen
  })
  return (
    <div hidden>
      <AgentReadinessDialog
        open={dialogOpen}
        result={result}
        onCancel={readiness.cancel}
        onLogin={readiness.login}
        onOpenChange={readiness.setDialogOpen}
        onRefresh={() => readiness.refresh(true)}
      />
    </div>
  )
}
