import { onDemand } from '../base/on-demand.ts'

export { AgentTabChat } from './AgentTabChat.tsx'
export { draftPlaceOfSchedule } from './composer/kept-drafts.ts'
export type { Conversation } from './conversation.ts'
export { findCreationExchange } from './creation-exchange.ts'
export { WorkspaceChatDock } from './dock/WorkspaceChatDock.tsx'
export type { ChatMessage } from './messages/types.ts'
export { agentOfSchedule } from './model-choices.ts'
export { NewChatComposer } from './NewChatComposer.tsx'
export { NewChatController } from './new-chat-controller.ts'
export { taskChatOf, useTaskChat, waitForTaskChat } from './task-chats.ts'

export const EmbeddedChat = onDemand(() => import('./EmbeddedChat.tsx').then(chat => chat.EmbeddedChat))
