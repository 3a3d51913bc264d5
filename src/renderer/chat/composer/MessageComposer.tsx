import { memo, type RefObject, useEffect, useMemo, useRef, useState } from 'react'
import { toast } from '../../controls/toast.tsx'
import { AgentReadinessDialog, useAgentRuntimeReadiness } from '../../settings/index.ts'
import type { ChatController } from '../types.ts'
import { ComposerBox } from './ComposerBox.tsx'
import { type ComposerBridge, useComposerBridge } from './composer-bridge.tsx'
import { ComposerDraft } from './composer-draft.ts'
import { QueuedMessageStack } from './QueuedMessageStack.tsx'
import { useChatControls } from './use-chat-controls.ts'

export interface MessageComposerProps {
  /** The chat is the one in front: it takes the keyboard. */
  active: boolean
  controller: ChatController
  /** Off: an agent that isn't ready is only told of, until the user turns to it. */
  opensSetUp?: boolean
}

/**
 * The message box of a chat, with what waits for the end of the turn above it. It fills the width that it is given.
 * Text that streams into the transcript around it doesn't draw it anew.
 */
export const MessageComposer = memo(function MessageComposer({
  active,
  controller,
  opensSetUp = true,
}: MessageComposerProps) {
  const chat = useChatControls(controller)
  const field = useRef<HTMLTextAreaElement>(null)
  const draft = useDraftOf(chat.conversationId)
  const bridge = useOwnBridge(chat.conversationId, draft, field)
  const { refreshAgents } = controller
  const readiness = useAgentRuntimeReadiness(chat.selectedDriverId, active, refreshAgents, opensSetUp)
  const { cancel, dialogOpen, ensure, login, refresh, result, setDialogOpen } = readiness
  useEffect(() => controller.askBeforeSending(ensure), [controller, ensure])

  const isInstalled = chat.drivers.some(({ id, installed }) => id === chat.selectedDriverId && installed)
  const hasChanged = result.state !== 'checking' && isInstalled === (result.state === 'notInstalled')
  useEffect(() => {
    // The agent was installed or removed since the list of agents was made.
    if (hasChanged) void refreshAgents()
  }, [hasChanged, refreshAgents])

  const takesFocus = active && chat.awaitsFirstMessage
  useEffect(() => {
    if (!takesFocus) return
    // The surface that has just come to the front can't hold the focus yet.
    const frame = requestAnimationFrame(() => field.current?.focus())
    return () => cancelAnimationFrame(frame)
  }, [takesFocus])

  return (
    <div className="flex flex-col gap-1.5" data-agent-runtime-state={result.state}>
      <div>
        <QueuedMessageStack
          controller={controller}
          messages={chat.queuedMessages}
          onRecall={bridge.restoreQueuedMessage}
        />
        <ComposerBox
          chat={chat}
          controller={controller}
          draft={draft}
          field={field}
          isInstalled={isInstalled}
          readiness={readiness}
        />
      </div>
      <AgentReadinessDialog
        hideCheckingStatus
        open={active && dialogOpen}
        result={result}
        onCancel={cancel}
        onLogin={login}
        onOpenChange={setDialogOpen}
        onRefresh={() => refresh(true)}
      />
    </div>
  )
})

/** Each conversation has its own draft, for as long as the message box is there. */
function useDraftOf(conversationId: string): ComposerDraft {
  const [drafts] = useState(() => new Map<string, ComposerDraft>())
  const draft = drafts.get(conversationId) ?? new ComposerDraft()
  drafts.set(conversationId, draft)
  return draft
}

/** Offers this box to the rest of its chat. */
function useOwnBridge(
  conversationId: string,
  draft: ComposerDraft,
  field: RefObject<HTMLTextAreaElement | null>,
): ComposerBridge {
  const holder = useComposerBridge()
  const bridge = useMemo((): ComposerBridge => {
    const focus = () => field.current?.focus()
    const refuseFiles = () => toast.warning('This composer does not accept attachments.')
    return {
      conversationId,
      addFile: refuseFiles,
      addSelectedText: text => {
        draft.addSelection(text)
        focus()
      },
      addText: text => {
        draft.addText(text)
        focus()
      },
      restoreQueuedMessage: ({ files, text }) => {
        if (files.length > 0) {
          refuseFiles()
          return false
        }
        draft.addPrompt(text)
        focus()
        return true
      },
    }
  }, [conversationId, draft, field])
  useEffect(() => {
    holder.current = bridge
    return () => {
      if (holder.current === bridge) holder.current = undefined
    }
  }, [holder, bridge])
  return bridge
}
