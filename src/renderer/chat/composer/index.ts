export {
  ComposerBridgeProvider,
  useComposerBridge,
} from './composer-bridge.tsx'
export { draftOf } from './kept-drafts.ts'
export { MessageComposer } from './MessageComposer.tsx'
