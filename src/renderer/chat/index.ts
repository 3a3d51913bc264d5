export { AgentTabChat } from './AgentTabChat.tsx'
