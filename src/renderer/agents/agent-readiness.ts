import { useEffect, useState } from 'react'
import { type AgentDriverId, needsProgram, type RuntimeReadiness } from '../../shared/agent-drivers.ts'
import { errorMessage } from '../../shared/error-message.ts'
import { startLogin } from '../account/login-session.ts'
import { ipc } from '../base/ipc.ts'
import { useStoreValue } from '../base/value-store.ts'
import { toast } from '../controls/toast.tsx'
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
  const { setDialogOpen, refresh, cancel, ensure } = controller
  const login = needsProgram(driverId) ? controller.login : signInToCloud
  const result = view.result.driverId === driverId ? view.result : driverReadiness(driverId)
  return { result, dialogOpen: view.dialogOpen, setDialogOpen, refresh, login, cancel, ensure }
}

/** An agent without a program works through the user's account. */
async function signInToCloud(): Promise<void> {
  try {
    await startLogin('sign-in')
  } catch (error) {
    toast.error(errorMessage(error, 'Could not open sign-in.'))
  }
}
