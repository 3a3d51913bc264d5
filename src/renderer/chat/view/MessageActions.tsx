import { CheckIcon, CopyIcon, PencilIcon, RotateCwIcon, ThumbsDownIcon, ThumbsUpIcon } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import { Tooltip, TooltipContent, TooltipTrigger } from '../../controls/tooltip.tsx'
import { trackMessageCopied } from '../../shell/index.ts'
import { isBlank } from '../message-parts.ts'
import type { ChatMessage } from '../types.ts'
import { messagePlainText } from './message-text.ts'
import { useCopy } from './use-copy.ts'

function ActionButton({
  children,
  label,
  tooltip = label,
  ...props
}: {
  'aria-pressed'?: boolean
  children: ReactNode
  label: string
  tooltip?: string
  onClick: () => void
}) {
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button
          aria-label={label}
          className="text-muted-foreground hover:text-foreground"
          size="icon-sm"
          variant="ghost"
          {...props}
        >
          {children}
        </Button>
      </TooltipTrigger>
      <TooltipContent side="bottom">{tooltip}</TooltipContent>
    </Tooltip>
  )
}

function CopyMessageButton({ message }: { message: ChatMessage }) {
  const { copy, isCopied } = useCopy()
  const copyText = () => {
    trackMessageCopied()
    copy(messagePlainText(message))
  }
  return (
    <ActionButton label="Copy" tooltip={isCopied ? 'Copied' : 'Copy'} onClick={copyText}>
      {isCopied ? <CheckIcon /> : <CopyIcon />}
    </ActionButton>
  )
}

/** Shown with the pointer or the keyboard on its message, and always under the newest answer. */
function ActionRow({ children, isAlwaysShown = false }: { children: ReactNode; isAlwaysShown?: boolean }) {
  return (
    <div
      className={cn(
        '-mx-1.5 flex h-6 items-center',
        !isAlwaysShown &&
          'opacity-0 transition-opacity duration-100 focus-within:opacity-100 group-hover/message:opacity-100',
      )}
    >
      {children}
    </div>
  )
}

export interface UserMessageActionsProps {
  message: ChatMessage
  /** Absent while the message box takes nothing. */
  onEdit?: (message: ChatMessage) => void
}

export function UserMessageActions({ message, onEdit }: UserMessageActionsProps) {
  return (
    <ActionRow>
      <CopyMessageButton message={message} />
      {onEdit && (
        <ActionButton label="Re-edit message" tooltip="Re-edit" onClick={() => onEdit(message)}>
          <PencilIcon />
        </ActionButton>
      )}
    </ActionRow>
  )
}

export interface AssistantMessageActionsProps {
  isLast: boolean
  message: ChatMessage
  onRegenerate?: (messageId: string) => void
}

export function AssistantMessageActions({ isLast, message, onRegenerate }: AssistantMessageActionsProps) {
  const [mark, setMark] = useState<'disliked' | 'liked'>()
  const toggle = (next: typeof mark) => () => setMark(mark === next ? undefined : next)
  const hasText = !isBlank(messagePlainText(message))
  if (!onRegenerate && !hasText) return null
  return (
    <ActionRow isAlwaysShown={isLast}>
      {onRegenerate && (
        <ActionButton label="Retry" onClick={() => onRegenerate(message.id)}>
          <RotateCwIcon />
        </ActionButton>
      )}
      {hasText && (
        <>
          <ActionButton aria-pressed={mark === 'liked'} label="Like" onClick={toggle('liked')}>
            <ThumbsUpIcon className={cn(mark === 'liked' && 'fill-current')} />
          </ActionButton>
          <ActionButton aria-pressed={mark === 'disliked'} label="Dislike" onClick={toggle('disliked')}>
            <ThumbsDownIcon className={cn(mark === 'disliked' && 'fill-current')} />
          </ActionButton>
          <CopyMessageButton message={message} />
        </>
      )}
    </ActionRow>
  )
}
