import { createContext, type ReactNode, type RefObject, useContext, useEffect, useMemo } from 'react'
import type { ContextItem } from '../../../shared/chat-context/index.ts'
import { useWorkspaceChat } from '../../workspace/workspace-chat.tsx'

/** What goes along with the next message, and what could. */
export interface ComposerContext {
  items: readonly ContextItem[]
  mentions: readonly ContextItem[]
  addMention: (id: string) => void
  /** The page in view lends its tools, with which an agent reads the file that is open there. */
  hasPageTools: boolean
  removeItem: (id: string) => void
}

const nothing = () => undefined
const NO_CONTEXT: ComposerContext = {
  addMention: nothing,
  hasPageTools: false,
  items: [],
  mentions: [],
  removeItem: nothing,
}

const Context = createContext(NO_CONTEXT)

/** For the message box of a page that has no conversation, too: it hands over nothing but words. */
export function useComposerContext(): ComposerContext {
  return useContext(Context)
}

export interface ComposerContextProviderProps {
  /** The workspace tells the context of the view, so only the chat in front has any. */
  active: boolean
  children: ReactNode
  /** Holds the items for whoever sends without drawing. */
  items: RefObject<readonly ContextItem[]>
}

/** Draws only the message box anew when the workspace around the chat changes, not the chat. */
export function ComposerContextProvider({ active, children, items }: ComposerContextProviderProps) {
  const addContextMentionItem = useWorkspaceChat(chat => chat.addContextMentionItem)
  const contextItems = useWorkspaceChat(chat => chat.contextItems)
  const contextMentionItems = useWorkspaceChat(chat => chat.contextMentionItems)
  const hasPageTools = useWorkspaceChat(chat => chat.agentBridge !== undefined)
  const handleRemoveContextItem = useWorkspaceChat(chat => chat.handleRemoveContextItem)
  const context = useMemo(
    () =>
      active
        ? {
            addMention: addContextMentionItem,
            hasPageTools,
            items: contextItems,
            mentions: contextMentionItems,
            removeItem: handleRemoveContextItem,
          }
        : NO_CONTEXT,
    [active, addContextMentionItem, contextItems, contextMentionItems, handleRemoveContextItem, hasPageTools],
  )
  useEffect(() => {
    items.current = context.items
  }, [context, items])
  return <Context value={context}>{children}</Context>
}
