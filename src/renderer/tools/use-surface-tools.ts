import { useEffect } from 'react'
import type { SurfaceProps } from '../surface/surface-props.ts'
import type { AgentBridge } from '../workspace/agent-bridge.ts'
import { useOptionalWorkspaceChat } from '../workspace/workspace-chat.tsx'
import { registerSurfaceToolExecutor } from './surface-executors.ts'

/**
 * Lends a surface to agents: to the chats of its group for as long as it is mounted, and to the chat beside it while it
 * is shown. Give no bridge before the surface can work, and the same object until something about it changes.
 */
export function useSurfaceTools(
  { active, tab: { id, projectId } }: Pick<SurfaceProps, 'active' | 'tab'>,
  bridge: AgentBridge | undefined,
): void {
  const registerAgentBridge = useOptionalWorkspaceChat()?.registerAgentBridge
  useEffect(
    () =>
      bridge && projectId !== undefined ? registerSurfaceToolExecutor(projectId, id, bridge) : undefined,
    [bridge, id, projectId],
  )
  useEffect(
    () => (bridge && active ? registerAgentBridge?.(bridge) : undefined),
    [active, bridge, registerAgentBridge],
  )
}
