/*
 * Shows the conversation of one Task and ties its chat object to the life of the component. The
 * chat is made once, connected after mounting, and told of later changes to the tab. The credits
 * in the header and the message view share its conversation.
 */
import { useEffect, useRef, useState } from 'react'
import type { ContextItem } from '../../shared/chat-context/index.ts'
import { agentDirectory } from '../agents/agent-directory.ts'
import { ipc } from '../base/ipc.ts'
import type { SurfaceProps } from '../surface/surface-props.ts'
import { WorkspaceTabHeader } from '../surface/WorkspaceTabHeader.tsx'
import { isBegunHere } from '../tasks/create-task.ts'
import { AgentChatView } from './AgentChatView.tsx'
import { AgentTaskChat } from './agent-task-chat.ts'
import { ChatCredits } from './ChatCredits.tsx'
import { ComposerContextProvider } from './composer/composer-context.tsx'
import { ComposerBridgeProvider } from './composer/index.ts'
import { FileDropArea } from './FileDropArea.tsx'
import { HidesScheduleCards } from './view/ScheduledTaskCard.tsx'

export function AgentTabConversation({
  active,
  tab,
  workspacePath,
}: Pick<SurfaceProps, 'active' | 'tab'> & { workspacePath: string }) {
  // One ref goes to both the chat and the context provider. readContext looks into it when it is
  // called, so the chat gets what the ref holds then, not what it held at the first render.
  const contextItems = useRef<readonly ContextItem[]>([])
  // Later renders keep this chat, so a new workspacePath wouldn't reach it. AgentTabChat uses the
  // path as the key, which mounts the component anew.
  const [chat] = useState(
    () =>
      new AgentTaskChat({
        agents: agentDirectory,
        client: ipc.client,
        isBegunHere: isBegunHere(tab.id),
        readContext: () => contextItems.current,
        tab,
        workspacePath,
      }),
  )
  // What connect returns becomes the effect's cleanup.
  useEffect(() => chat.connect(), [chat])
  useEffect(() => chat.followTab(tab), [chat, tab])
  return (
    <HidesScheduleCards value={tab.scheduledTaskId !== undefined}>
      <WorkspaceTabHeader
        actions={<ChatCredits active={active} controller={chat.conversation} />}
        tab={tab}
      />
      <ComposerBridgeProvider>
        <ComposerContextProvider active={active} items={contextItems}>
          <FileDropArea>
            <AgentChatView active={active} controller={chat.conversation} />
          </FileDropArea>
        </ComposerContextProvider>
      </ComposerBridgeProvider>
    </HidesScheduleCards>
  )
}
