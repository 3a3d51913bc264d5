/*
 * Shows a button that turns into a one-line form, and sends what is written there to the chat as a
 * window event. Sending, Escape and a new `resetKey` all end in the same `close`, which empties
 * the text, brings the button back and tells the parent. Presses, clicks and keys are also
 * reported to the canvas as consumed, so that writing here doesn't work on the drawing.
 */
import { SendHorizontalIcon, SparklesIcon } from 'lucide-react'
import {
  type FormEvent,
  type KeyboardEvent,
  type SyntheticEvent,
  useEffect,
  useEffectEvent,
  useState,
} from 'react'
import { useEditor } from 'tldraw'
import { sendWindowEvent } from '../../base/window-events.ts'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import { useOptionalWorkspaceChat } from '../../workspace/workspace-chat.tsx'
import { consumeCanvasPointer } from '../interaction.ts'

export interface CanvasAiChatControlProps {
  className?: string
  onModeChange?: (mode: 'idle' | 'prompt') => void
  placeholder?: string
  resetKey: string
}

/** Asks the chat about what is selected. Without a chat beside the canvas there is nobody to ask. */
export function CanvasAiChatControl(props: CanvasAiChatControlProps) {
  // Without a provider the chat is missing and this is false. The form's state lives in the inner
  // component, so a half-written question goes when the dock does.
  const hasChat = useOptionalWorkspaceChat(chat => chat?.hasDock === true)
  return hasChat ? <ChatControl {...props} /> : null
}

function ChatControl({
  className,
  onModeChange,
  placeholder = 'Ask about this element...',
  resetKey,
}: CanvasAiChatControlProps) {
  const editor = useEditor()
  const [isOpen, setIsOpen] = useState(false)
  const [text, setText] = useState('')
  const consume = (event: SyntheticEvent) => consumeCanvasPointer(editor, event)

  const close = () => {
    setText('')
    setIsOpen(false)
    onModeChange?.('idle')
  }
  // An effect event, so that a parent passing a new `onModeChange` with each render doesn't close
  // the form while somebody writes.
  const reset = useEffectEvent(close)
  // Runs on mounting too: with a key that isn't empty, the parent hears 'idle' at the start. A
  // change to an empty key leaves the form open.
  useEffect(() => {
    if (resetKey) reset()
  }, [resetKey])

  const submit = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load a page.
    event.preventDefault()
    consume(event)
    // Spaces around the text are dropped: '  Why? ' is sent as 'Why?'. Enter submits even with
    // nothing but spaces in the field, and then the form stays open and nothing is sent.
    const request = text.trim()
    if (!request) return
    sendWindowEvent('corvana:submit-chat', { source: 'canvas', text: request })
    close()
  }
  // Each key is consumed, not just Escape: letters and Delete are shortcuts on the canvas. Escape
  // throws the text away, so the form is empty when it opens again.
  const press = (event: KeyboardEvent) => {
    consume(event)
    if (event.key !== 'Escape') return
    event.preventDefault()
    close()
  }

  if (!isOpen) {
    return (
      <Button
        aria-label="AI chat"
        className={cn('canvas-shape-floating-toolbar__button canvas-ai-toolbar__trigger', className)}
        size="icon"
        title="AI chat"
        variant="ghost"
        onClick={event => {
          // Consumed like the press before it, so that the click on the button doesn't also count
          // for the canvas below. The parent learns of the mode from this handler, not from an
          // effect.
          consume(event)
          onModeChange?.('prompt')
          setIsOpen(true)
        }}
        onPointerDown={consume}
      >
        <SparklesIcon aria-hidden />
      </Button>
    )
  }
  return (
    <form
      aria-label="AI chat input"
      className={cn('canvas-ai-toolbar__form', className)}
      onPointerDown={consume}
      onSubmit={submit}
    >
      <input
        // biome-ignore lint/a11y/noAutofocus: whoever opens the form wants to write
        autoFocus
        aria-label="Ask about this element"
        autoComplete="off"
        placeholder={placeholder}
        value={text}
        onChange={event => setText(event.target.value)}
        onKeyDown={press}
        // The kit listens closer to the field than React does, and would take Escape for itself.
        onKeyDownCapture={event => editor.markEventAsHandled(event)}
      />
      <Button
        aria-label="Send AI message"
        disabled={!text.trim()}
        size="icon-sm"
        title="Send AI message"
        type="submit"
        variant="ghost"
      >
        <SendHorizontalIcon aria-hidden />
      </Button>
    </form>
  )
}
