import { AgentChatView, type AgentChatViewProps } from './AgentChatView.tsx'
import { ComposerBridgeProvider } from './composer/index.ts'
import { FileDropArea } from './FileDropArea.tsx'
import { HidesScheduleCards } from './view/ScheduledTaskCard.tsx'

/** The conversation of a scheduled task, on the page that shows what is scheduled. */
export function EmbeddedChat(props: Omit<AgentChatViewProps, 'active' | 'children'>) {
  return (
    <ComposerBridgeProvider>
      <FileDropArea>
        <HidesScheduleCards value>
          <AgentChatView active {...props} />
        </HidesScheduleCards>
      </FileDropArea>
    </ComposerBridgeProvider>
  )
}
