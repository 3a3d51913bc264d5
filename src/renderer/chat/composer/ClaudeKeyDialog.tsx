/*
 * Connects the credential dialog to the chat, handing it the status of the claude-code driver and
 * refreshing the agents after a key is configured or removed.
 */
import { ClaudeCredentialDialog } from '../../agents/ClaudeCredentialDialog.tsx'
import type { ChatController } from '../messages/types.ts'
import type { ChatControls } from './use-chat-controls.ts'

interface ClaudeKeyDialogProps {
  chat: ChatControls
  controller: ChatController
  open: boolean
  onOpenChange: (open: boolean) => void
}

/** The chat goes on with Claude once it has a key. */
export function ClaudeKeyDialog({ chat, controller, ...dialog }: ClaudeKeyDialogProps) {
  const refresh = () => void controller.refreshAgents()
  return (
    <ClaudeCredentialDialog
      {...dialog}
      status={chat.drivers.find(({ id }) => id === 'claude-code')?.status}
      onConfigured={() => {
        // Only configuring a key selects the agent; removing one just refreshes.
        controller.selectDriver('claude-code')
        refresh()
      }}
      onRemoved={refresh}
    />
  )
}
