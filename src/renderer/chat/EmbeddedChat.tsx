import { AgentChatView, type AgentChatViewProps } from './AgentChatView.tsx'
import { ComposerBridgeProvider } from './composer/index.ts'
import { FileDropArea } from './FileDropArea.tsx'

/** A conversation on a page that isn't its own. */
export function EmbeddedChat(props: Omit<AgentChatViewProps, 'active' | 'children'>) {
  return (
    <ComposerBridgeProvider>
      <FileDropArea>
        <AgentChatView active {...props} />
      </FileDropArea>
    </ComposerBridgeProvider>
  )
}
