import { createContext, type ReactNode, useContext, useRef } from 'react'
import type { ComposedMessage, FilePart } from '../messages/types.ts'

/** What the other parts of a chat may put into its message box. */
export interface ComposerBridge {
  /** The conversation that the draft belongs to. */
  readonly conversationId: string
  readonly focus: () => void
  /** On a line of its own. */
  readonly addText: (text: string) => void
  /** A text that the user selected in the transcript; it shows as a chip. */
  readonly addSelectedText: (text: string) => void
  readonly addFiles: (files: readonly File[]) => void
  /** One that the project holds already. */
  readonly addStoredFile: (file: FilePart) => void
  /** False: the box didn't take the message, which stays where it is. */
  readonly restoreQueuedMessage: (message: ComposedMessage) => boolean
}

export interface ComposerBridgeHolder {
  /** There while the message box is shown. */
  current: ComposerBridge | undefined
}

const HolderContext = createContext<ComposerBridgeHolder>({ current: undefined })

/** Each chat has its own: several of them may be mounted. */
export function ComposerBridgeProvider({ children }: { children: ReactNode }) {
  const holder = useRef<ComposerBridge>(undefined)
  return <HolderContext value={holder as ComposerBridgeHolder}>{children}</HolderContext>
}

/** Read `current` when the user acts, not while drawing. */
export function useComposerBridge(): ComposerBridgeHolder {
  return useContext(HolderContext)
}
