export { AgentTabChat } from './AgentTabChat.tsx'
export { NewChatComposer } from './NewChatComposer.tsx'
