export { AgentTabChat } from './AgentTabChat.tsx'
export { WorkspaceChatDock } from './dock/WorkspaceChatDock.tsx'
export { NewChatComposer } from './NewChatComposer.tsx'
