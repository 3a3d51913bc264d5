export {
  type ComposerBridge,
  type ComposerBridgeHolder,
  ComposerBridgeProvider,
  useComposerBridge,
} from './composer-bridge.tsx'
export { draftOf } from './kept-drafts.ts'
export { MessageComposer, type MessageComposerProps } from './MessageComposer.tsx'
