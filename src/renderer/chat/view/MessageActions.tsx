import {
  CheckIcon,
  CopyIcon,
  type LucideIcon,
  PencilIcon,
  RotateCwIcon,
  ThumbsDownIcon,
  ThumbsUpIcon,
} from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { trackMessageCopied } from '../../base/analytics.ts'
import { useCopy } from '../../base/use-copy.ts'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import { isBlank } from '../messages/message-parts.ts'
import type { ChatMessage } from '../messages/types.ts'
import { messagePlainText } from './message-text.ts'

interface ActionButtonProps {
  'aria-pressed'?: boolean
  icon: LucideIcon
  isFilled?: boolean
  label: string
  title?: string
  onClick: () => void
}

/** Plain, with the system's own tooltip: a long conversation has thousands of them. */
function ActionButton({ icon: Icon, isFilled, label, title = label, ...props }: ActionButtonProps) {
  return (
    <Button
      aria-label={label}
      className="text-muted-foreground hover:text-foreground"
      size="icon-sm"
      title={title}
      variant="ghost"
      {...props}
    >
      <Icon className={isFilled ? 'fill-current' : undefined} />
    </Button>
  )
}

function CopyMessageButton({ message }: { message: ChatMessage }) {
  const { copy, isCopied } = useCopy()
  const copyText = () => {
    trackMessageCopied()
    copy(messagePlainText(message))
  }
  return (
    <ActionButton
      icon={isCopied ? CheckIcon : CopyIcon}
      label="Copy"
      title={isCopied ? 'Copied' : 'Copy'}
      onClick={copyText}
    />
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
        <ActionButton
          icon={PencilIcon}
          label="Re-edit message"
          title="Re-edit"
          onClick={() => onEdit(message)}
        />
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
        <ActionButton icon={RotateCwIcon} label="Retry" onClick={() => onRegenerate(message.id)} />
      )}
      {hasText && (
        <>
          <ActionButton
            aria-pressed={mark === 'liked'}
            icon={ThumbsUpIcon}
            isFilled={mark === 'liked'}
            label="Like"
            onClick={toggle('liked')}
          />
          <ActionButton
            aria-pressed={mark === 'disliked'}
            icon={ThumbsDownIcon}
            isFilled={mark === 'disliked'}
            label="Dislike"
            onClick={toggle('disliked')}
          />
          <CopyMessageButton message={message} />
        </>
      )}
    </ActionRow>
  )
}
