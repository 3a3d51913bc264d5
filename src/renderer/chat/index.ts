export { AgentTabChat } from './AgentTabChat.tsx'
export { NewChatComposer } from './NewChatComposer.tsx'
export { openMarkdownLinkTarget } from './view/markdown/open-link.ts'
