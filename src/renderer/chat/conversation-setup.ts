import type { AgentDriverId } from '../../shared/agent-drivers.ts'
import type { AgentConversation } from '../../shared/conversation.ts'
import type { AgentDirectory } from '../agents/agent-directory.ts'
import type { AgentSessionStatus } from '../base/window-events.ts'
import type { ChatAgentSetup } from './chat-agent.ts'
import type { ConversationTitle } from './chat-title.ts'
import type { KeptConversation } from './conversation-keeper.ts'
import type { ChatClient } from './messages/chat-client.ts'
import type { ChatMessage, ChatMessageMetadata, ComposedMessage } from './messages/types.ts'
import type { RunBinding } from './run/run-binding.ts'

/** What a conversation is given by whatever it belongs to. */
export interface ConversationSetup extends ChatAgentSetup {
  agents: AgentDirectory
  client: ChatClient
  workspacePath: string
  /** Also the name of the agent's session. */
  id: string
  title: ConversationTitle
  /** Where what is half written to it is kept, unless that is its own. */
  draftPlace?: string
  /** It stands beside a page, and is no Task itself. */
  isBeside?: boolean
  /** Nothing of it can be stored yet. */
  isNew?: boolean
  /** What the agent may reach, asked for when a message is written. */
  bindRun: () => RunBinding
  tellStatus: (status: AgentSessionStatus) => void
  /** Leads the user to it. */
  show: () => void
  /** It has been read, and can be written in. */
  loaded?: (record: AgentConversation | null) => void
  /** The agents on this machine, or what is known of them, have changed. */
  agentsChanged?: () => void
  /** The first message that is sent in it. */
  begun?: (prompt: string) => void
  /** It speaks with this agent now. */
  driverChanged?: (driverId: AgentDriverId) => void
  /** What is stored along with the messages and the title. */
  readMarks?: KeptConversation['readMarks']
  saved?: KeptConversation['saved']
  /** What is kept with a message of the user. */
  marksOf?: (
    message: ComposedMessage,
    before: readonly ChatMessage[],
  ) => Pick<ChatMessageMetadata, 'scheduledTaskContext'> | undefined
  /** For the empty message box, once the conversation has been read. */
  placeholderOf: (driverId: AgentDriverId) => string
}
