import { ArrowUpIcon, SquareIcon } from 'lucide-react'
import { type FormEvent, type KeyboardEvent, type RefObject, useSyncExternalStore } from 'react'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import type { AgentRuntimeReadiness } from '../../settings/index.ts'
import type { ChatController } from '../types.ts'
import { editablePromptOf } from '../user-prompt.ts'
import { AgentModelPicker } from './AgentModelPicker.tsx'
import { ContextStrip, selectedTextChip } from './ContextStrip.tsx'
import { type ComposerDraft, isEmptyDraft, promptOf } from './composer-draft.ts'
import { ReasoningEffortPicker } from './ReasoningEffortPicker.tsx'
import type { ChatControls } from './use-chat-controls.ts'

export interface ComposerBoxProps {
  chat: ChatControls
  controller: ChatController
  draft: ComposerDraft
  field: RefObject<HTMLTextAreaElement | null>
  /** The selected agent is on this machine. */
  isInstalled: boolean
  readiness: AgentRuntimeReadiness
}

const LOGIN_COMMAND = '/login'

/** The text that is being written, what goes along with it, and where it goes. */
export function ComposerBox(props: ComposerBoxProps) {
  const { chat, controller, draft, field, isInstalled, readiness } = props
  const content = useSyncExternalStore(draft.subscribe, draft.getSnapshot)
  const isStreaming = chat.status === 'streaming'
  const isLogin = content.text.trim() === LOGIN_COMMAND
  const isEmpty = isEmptyDraft(content)
  const canSend =
    chat.loaded &&
    !chat.submitDisabled &&
    (isStreaming || (isInstalled && readiness.result.state === 'ready'))
  const focusField = () => field.current?.focus()

  const send = async () => {
    if (isLogin) {
      // A selected text has no place in a command: it is meant for a message.
      if (content.selections.length > 0) return
      draft.setText('')
      void readiness.login()
      return
    }
    if (isEmpty || !canSend) return
    const prompt = promptOf(content)
    const putBack = draft.take()
    if (!(await controller.submit({ files: [], text: prompt }))) putBack()
  }

  const handleKey = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    // While an input method composes a word, its keys are its own.
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter' && !event.shiftKey) {
      event.preventDefault()
      void send()
    } else if (recallsPrompt(event, draft)) {
      const walk = event.key === 'ArrowUp' ? 'showEarlier' : 'showLater'
      if (draft[walk](sentPrompts(controller))) event.preventDefault()
    }
  }

  const placeholder = placeholderOf(chat, isInstalled)
  const showsStop = isStreaming && isEmpty
  return (
    <form
      className={cn(
        'rounded-xl border border-input bg-background shadow-raised transition-colors duration-100',
        'focus-within:border-ring',
      )}
      onSubmit={(event: FormEvent) => {
        event.preventDefault()
        void send()
      }}
    >
      <ContextStrip
        chips={content.selections.map(({ id, text }) => ({
          ...selectedTextChip(text),
          id,
          onRemove: () => draft.removeSelection(id),
        }))}
      />
      <textarea
        ref={field}
        aria-label={placeholder}
        className="scrollbar-thin field-sizing-content mt-2.5 block max-h-[min(40vh,20rem)] min-h-8 w-full resize-none bg-transparent px-3 text-base outline-none disabled:opacity-60"
        disabled={!chat.loaded}
        placeholder={placeholder}
        value={content.text}
        onChange={event => draft.setText(event.target.value)}
        onKeyDown={handleKey}
      />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: what misses the buttons is meant for the text above */}
      <div
        className="flex min-w-0 cursor-text items-center justify-end gap-1 p-1.5"
        onMouseDown={event => {
          if (event.target !== event.currentTarget) return
          event.preventDefault()
          focusField()
        }}
      >
        <ReasoningEffortPicker chat={chat} controller={controller} onChosen={focusField} />
        <AgentModelPicker
          chat={chat}
          controller={controller}
          onChosen={focusField}
          onSetUp={() => void readiness.refresh(true)}
        />
        {showsStop ? (
          <Button
            aria-label="Stop generating"
            className="rounded-lg"
            size="icon"
            title="Stop generating"
            onClick={() => void controller.stop()}
          >
            <SquareIcon className="size-3 fill-current" />
          </Button>
        ) : (
          <Button
            aria-label={isStreaming ? 'Queue message' : 'Send'}
            className="rounded-lg"
            disabled={isEmpty || !(canSend || isLogin)}
            size="icon"
            title={isStreaming ? 'Queue message' : 'Send'}
            type="submit"
          >
            <ArrowUpIcon />
          </Button>
        )}
      </div>
    </form>
  )
}

function placeholderOf(chat: ChatControls, isInstalled: boolean): string {
  if (!isInstalled) return 'Install Codex or Claude Code to chat with the Agent'
  if (chat.loaded && chat.status === 'streaming') return 'Queue the next message, sent after this turn'
  return chat.placeholder
}

/** Up and down walk through earlier prompts, unless they are needed to move within the text. */
function recallsPrompt(event: KeyboardEvent<HTMLTextAreaElement>, draft: ComposerDraft): boolean {
  if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return false
  if (draft.isRecalling) return event.key === 'ArrowUp' || event.key === 'ArrowDown'
  const { selectionEnd, selectionStart, value } = event.currentTarget
  const isOnFirstLine = selectionStart === selectionEnd && !value.slice(0, selectionStart).includes('\n')
  return event.key === 'ArrowUp' && isOnFirstLine
}

/** What the user has said in the conversation, the oldest first, with what still waits in the queue. */
function sentPrompts(controller: ChatController): string[] {
  const { messages, queuedMessages } = controller.getSnapshot()
  const sent = messages.flatMap(message => (message.role === 'user' && editablePromptOf(message)) || [])
  return [...sent, ...queuedMessages.map(({ text }) => text)]
}
