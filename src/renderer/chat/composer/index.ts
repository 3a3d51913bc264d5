export {
  type ComposerBridge,
  type ComposerBridgeHolder,
  ComposerBridgeProvider,
  useComposerBridge,
} from './composer-bridge.tsx'
export { MessageComposer, type MessageComposerProps } from './MessageComposer.tsx'
