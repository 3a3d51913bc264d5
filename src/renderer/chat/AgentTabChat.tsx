import { useEffect, useState } from 'react'
import { ipc, type SurfaceProps, useWorkspace, WorkspaceTabHeader } from '../shell/index.ts'
import { AgentChatController } from './agent-chat-controller.ts'
import { agentDirectory } from './agent-directory.ts'
import { ComposerBridgeProvider } from './composer/index.ts'
import { AgentChatView } from './view/AgentChatView.tsx'

/** The surface of an agent Task: one conversation over the whole page. */
export function AgentTabChat({ active, tab }: SurfaceProps) {
  const workspacePath = useWorkspace(workspace => workspace?.rootPath)
  if (workspacePath === undefined) return null
  return <AgentTabConversation key={workspacePath} active={active} tab={tab} workspacePath={workspacePath} />
}

function AgentTabConversation({
  active,
  tab,
  workspacePath,
}: Pick<SurfaceProps, 'active' | 'tab'> & { workspacePath: string }) {
  const [controller] = useState(
    () => new AgentChatController({ agents: agentDirectory, client: ipc.client, tab, workspacePath }),
  )
  useEffect(() => controller.connect(), [controller])
  useEffect(() => controller.followTab(tab), [controller, tab])
  return (
    <>
      <WorkspaceTabHeader tab={tab} />
      <ComposerBridgeProvider>
        <AgentChatView active={active} controller={controller} />
      </ComposerBridgeProvider>
    </>
  )
}
