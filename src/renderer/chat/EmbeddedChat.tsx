import { AgentChatView, type AgentChatViewProps } from './AgentChatView.tsx'
import { ComposerBridgeProvider, draftOf } from './composer/index.ts'
import { FileDropArea } from './FileDropArea.tsx'
import { HidesScheduleCards } from './view/ScheduledTaskCard.tsx'

/** The conversation of a scheduled task, on the page that shows what is scheduled. */
export function EmbeddedChat({
  draftId,
  ...props
}: Omit<AgentChatViewProps, 'active' | 'children' | 'draft'> & { draftId: string }) {
  return (
    <ComposerBridgeProvider>
      <FileDropArea>
        <HidesScheduleCards value>
          {/* A run may begin in another chat while the user writes. */}
          <AgentChatView active draft={draftOf(draftId)} {...props} />
        </HidesScheduleCards>
      </FileDropArea>
    </ComposerBridgeProvider>
  )
}
