import { onDemand } from '../base/on-demand.ts'
import type { SurfaceProps } from '../surface/surface-props.ts'
import { useWorkspace } from '../workspace/workspace-store.ts'

/** Drawing what was said takes several kits. Pages that only show a message box do without them. */
const AgentTabConversation = onDemand(() =>
  import('./AgentTabConversation.tsx').then(chat => chat.AgentTabConversation),
)

/** The surface of an agent Task: one conversation over the whole page. */
export function AgentTabChat({ active, tab }: SurfaceProps) {
  const workspacePath = useWorkspace(workspace => workspace?.rootPath)
  if (workspacePath === undefined) return null
  return <AgentTabConversation key={workspacePath} active={active} tab={tab} workspacePath={workspacePath} />
}
