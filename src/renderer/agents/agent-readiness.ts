import { useEffect, useState } from 'react'
import type { AgentDriverId, RuntimeReadiness } from '../../shared/agent-drivers.ts'
import { ipc } from '../base/ipc.ts'
import { useStoreValue } from '../controls/value-store.ts'
import { AgentReadinessController, driverReadiness } from './agent-readiness-controller.ts'

export interface AgentRuntimeReadiness {
  result: RuntimeReadiness
  dialogOpen: boolean
  setDialogOpen(open: boolean): void
  refresh(interactive?: boolean): Promise<RuntimeReadiness>
  login(): Promise<void>
  cancel(): Promise<void>
  ensure(driverId: AgentDriverId): Promise<boolean>
}

/**
 * The readiness of the agent that a view has selected. Ask `ensure` before sending, hand `login` to the "/login"
 * command, and show `AgentReadinessDialog`. `checkWhenEnabled` false keeps the set-up window closed when the view opens.
 */
export function useAgentRuntimeReadiness(
  driverId: AgentDriverId,
  enabled: boolean,
  onBecameReady: () => unknown,
  checkWhenEnabled = true,
): AgentRuntimeReadiness {
  const [controller] = useState(() => new AgentReadinessController(driverId, ipc.client.agent))
  const view = useStoreValue(controller.view)
  useEffect(() => {
    controller.onBecameReady = onBecameReady
  }, [controller, onBecameReady])
  useEffect(
    () => controller.show(driverId, enabled, checkWhenEnabled),
    [controller, driverId, enabled, checkWhenEnabled],
  )
  const { setDialogOpen, refresh, login, cancel, ensure } = controller
  const result = view.result.driverId === driverId ? view.result : driverReadiness(driverId)
  return { result, dialogOpen: view.dialogOpen, setDialogOpen, refresh, login, cancel, ensure }
}
