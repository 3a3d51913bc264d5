/*
 * Draws the row of buttons under a message: copy and re-edit for the user's, retry, marks and copy
 * for the agent's. The buttons are ActionButtons in an ActionRow, apart from the larger Retry
 * after a failure. What a button does to the conversation comes in as a callback; only the mark,
 * the copied state and the open question before a retry are kept here.
 */
import {
  CheckIcon,
  CopyIcon,
  type LucideIcon,
  PencilIcon,
  RotateCwIcon,
  ThumbsDownIcon,
  ThumbsUpIcon,
} from 'lucide-react'
import { type ReactNode, type Ref, type RefObject, useRef, useState } from 'react'
import { trackMessageCopied } from '../../base/analytics.ts'
import { useCopy } from '../../base/use-copy.ts'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import { Popover, PopoverAnchor, PopoverContent } from '../../controls/popover.tsx'
import { isBlank } from '../messages/message-parts.ts'
import type { ChatMessage } from '../messages/types.ts'
import { messagePlainText } from './message-text.ts'

/**
 * Whatever ActionButton doesn't take out by name goes on to Button: ref, aria-pressed and onClick.
 * A prop added here that Button shouldn't get has to be taken out there too.
 */
interface ActionButtonProps {
  ref?: Ref<HTMLButtonElement>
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

/**
 * Only the icon and the tooltip tell that the copy was made. The accessible name stays "Copy", so
 * the button keeps its name under the focus.
 */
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
  // Hidden by opacity alone. The row keeps its height, so nothing moves when it appears, and its
  // buttons can still take the focus, on which focus-within depends.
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

/**
 * Without onEdit only the copy button is left.
 */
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

/** Asks first where it would take along what was said since. */
function RetryButton({ countAfter, message, onRegenerate }: Required<RetryProps>) {
  // Given to whichever of the two Retry buttons is drawn, so that the popover is anchored to the
  // right one.
  const button = useRef<HTMLButtonElement>(null)
  // Holds the number of messages that would go, and with it whether the question is open: 0 means
  // closed.
  const [later, setLater] = useState(0)
  // Called straight from ask or from the popover's confirming button. It closes the question
  // before the callback runs.
  const retry = () => {
    setLater(0)
    onRegenerate(message.id)
  }
  // Counts at the click and not while drawing, so the number fits the conversation at that moment.
  // With 0 after it the retry starts at once; with 3 the popover names 3 messages and waits.
  // Cancel and any other way of closing the popover set the count back without a retry.
  const ask = () => {
    const count = countAfter(message.id)
    if (count > 0) setLater(count)
    else retry()
  }
  return (
    <>
      {message.parts.some(part => part.type === 'data-run-failure') ? (
        // The way on after a failure, which nobody should have to look for.
        <Button ref={button} className="mx-1.5" size="sm" variant="outline" onClick={ask}>
          <RotateCwIcon />
          Retry
        </Button>
      ) : (
        <ActionButton ref={button} icon={RotateCwIcon} label="Retry" onClick={ask} />
      )}
      {later > 0 && (
        <Popover open onOpenChange={isOpen => !isOpen && setLater(0)}>
          <PopoverAnchor virtualRef={button as RefObject<HTMLButtonElement>} />
          <PopoverContent align="start" aria-label="Retry this answer?" role="alertdialog">
            <p>
              {later === 1
                ? 'The message after it will be removed.'
                : `The ${later} messages after it will be removed.`}
            </p>
            <div className="mt-3 flex justify-end gap-2">
              <Button variant="outline" onClick={() => setLater(0)}>
                Cancel
              </Button>
              <Button variant="destructive" onClick={retry}>
                Remove and retry
              </Button>
            </div>
          </PopoverContent>
        </Popover>
      )}
    </>
  )
}

/**
 * RetryButton takes these as Required, so AssistantMessageActions has to check onRegenerate before
 * it draws one.
 */
interface RetryProps {
  countAfter: (messageId: string) => number
  message: ChatMessage
  onRegenerate?: (messageId: string) => void
}

export function AssistantMessageActions({ isLast, message, ...retry }: RetryProps & { isLast: boolean }) {
  const { countAfter } = retry
  // A note gets no retry, even when the caller passes the callback.
  const onRegenerate = message.isNote ? undefined : retry.onRegenerate
  // Lives in this component's state and is passed to no callback, so it is gone when the row is
  // unmounted.
  const [mark, setMark] = useState<'disliked' | 'liked'>()
  // Makes the handler for one mark. Pressing the same thumb again clears it, and pressing the
  // other replaces it, so the two can't both be set.
  const toggle = (next: typeof mark) => () => setMark(mark === next ? undefined : next)
  const hasText = !isBlank(messagePlainText(message))
  // Either reason is enough for a row. An answer with nothing but a failure part can still offer
  // Retry while the marks and the copy button, which need text, are left out.
  if (!onRegenerate && !hasText) return null
  return (
    <ActionRow isAlwaysShown={isLast}>
      {onRegenerate && <RetryButton countAfter={countAfter} message={message} onRegenerate={onRegenerate} />}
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
