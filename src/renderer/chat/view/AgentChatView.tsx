import { type KeyboardEvent, useState, useSyncExternalStore } from 'react'
import { Button } from '../../controls/button.tsx'
import { Textarea } from '../../controls/textarea.tsx'
import type { ChatController, ChatMessage } from '../types.ts'

export interface AgentChatViewProps {
  active: boolean
  controller: ChatController
}

/** The conversation in its plainest form. */
export function AgentChatView({ controller }: AgentChatViewProps) {
  const chat = useSyncExternalStore(controller.subscribe, controller.getSnapshot)
  const [text, setText] = useState('')
  const send = async () => {
    if (await controller.submit({ text, files: [] })) setText('')
  }
  const sendOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    void send()
  }
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-2 p-4">
      <div role="log" className="min-h-0 flex-1 overflow-auto">
        {chat.messages.map(message => (
          <p key={message.id} className="my-2 whitespace-pre-wrap" data-role={message.role}>
            {plainText(message)}
          </p>
        ))}
      </div>
      {chat.queuedMessages.map(message => (
        <div key={message.id} className="flex gap-2">
          {message.text}
          <Button size="sm" onClick={() => void controller.steerQueued(message.id)}>
            Steer
          </Button>
        </div>
      ))}
      <Textarea
        aria-label={chat.placeholder}
        disabled={!chat.loaded}
        placeholder={chat.placeholder}
        value={text}
        onChange={event => setText(event.target.value)}
        onKeyDown={sendOnEnter}
      />
      {chat.status === 'streaming' && <Button onClick={() => void controller.stop()}>Stop generating</Button>}
    </div>
  )
}

function plainText({ parts, providerRetryAttempt, providerRetryMaxRetries }: ChatMessage): string {
  const texts = parts.map(part => {
    if (part.type === 'data-run-failure') return part.data.message
    if (part.type === 'dynamic-tool') return `[${part.toolName}: ${part.state}]`
    return part.type === 'file' ? part.filename : part.text
  })
  if (providerRetryAttempt) texts.push(`Reconnecting ${providerRetryAttempt}/${providerRetryMaxRetries}`)
  return texts.join('\n')
}
