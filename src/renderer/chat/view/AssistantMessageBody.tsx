/*
 * Draws one assistant message from its parts. While the message is live, outlineParts turns all
 * its parts into rows. Once it is done, foldMessage splits them first, so that the final parts
 * stay as rows and the trace goes above them. Both ways end in MessageItem, which picks the
 * component for a row by its type. What the agent is at now is worked out once in
 * AssistantMessageBody and handed down as isCurrent and isThinking.
 */
import { SquareIcon } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { RunFailure } from '../../../shared/conversation.ts'
import { cn } from '../../controls/cn.ts'
import { MessageResponse } from '../../markdown-view/MessageResponse.tsx'
import type { ChatMessage } from '../messages/types.ts'
import { EARLY_ENDS, STOPPED_BEFORE_REPLY } from '../run/run-events.ts'
import { providerMessage } from '../run/run-failure.ts'
import { ArtifactPreview } from './ArtifactPreview.tsx'
import { ReconnectingIndicator, ThinkingIndicator } from './activity/LiveStatus.tsx'
import { ThoughtProcess } from './activity/ThoughtProcess.tsx'
import { ToolActivityGroup } from './activity/ToolActivityGroup.tsx'
import { CreatedTaskCard } from './CreatedTaskCard.tsx'
import { FoldMotion } from './FoldMotion.tsx'
import { MessageTrace } from './MessageTrace.tsx'
import {
  awaitsNextPart,
  type FoldedMessage,
  foldMessage,
  type OutlineItem,
  outlineParts,
} from './message-outline.ts'
import { ScheduledTaskCard } from './ScheduledTaskCard.tsx'

export interface AssistantMessageBodyProps {
  isLive: boolean
  message: ChatMessage
}

/**
 * An answer with the way to it: in the open while the agent writes, folded once it is done. The answer has the same
 * place and key in both, so that it stays as it is drawn while the rest folds away.
 */
export function AssistantMessageBody({ isLive, message }: AssistantMessageBodyProps) {
  // useState keeps the value of the first render, so this stays true after the turn ends.
  // MessageTrace can thus tell a message that was live when it was mounted from one that was
  // already done.
  const [wasLive] = useState(isLive)
  // Undefined means live, and FoldMotion gets its isFolded from that. A finished message counts as
  // folded even when its trace is empty and no Trace is drawn.
  const folded = useMemo(() => (isLive ? undefined : foldMessage(message)), [isLive, message])
  const items = useMemo(() => outlineParts(folded?.final ?? message.parts, message), [folded, message])
  const { parts, providerRetryAttempt, providerRetryMaxRetries, providerRetryReason } = message
  // Without a live turn this is undefined, and then no row can be current. An activity at the end
  // counts as the last thing without a further check, but a part must also be the very last of
  // message.parts. A pending provider retry takes the mark from every row.
  const lastItem = isLive ? items.at(-1) : undefined
  // A failed call isn't shown, but it did end the thought or the text before it.
  const isAtLast = lastItem?.type !== 'part' || lastItem.part === parts.at(-1)
  // Goes to the rows as well as to the indicator below them. ThinkingIndicator is left out after
  // an activity, because that group gets isThinking itself and the state would be shown twice.
  // With no items yet, the indicator stands alone.
  const isThinking = isLive && awaitsNextPart(message)
  return (
    <FoldMotion isFolded={folded !== undefined}>
      {folded && folded.trace.length > 0 && <Trace folded={folded} message={message} wasLive={wasLive} />}
      {items.map(item => (
        <MessageItem
          key={item.key}
          isCurrent={item === lastItem && isAtLast && providerRetryAttempt === undefined}
          isThinking={isThinking}
          item={item}
        />
      ))}
      {isThinking && lastItem?.type !== 'activity' && <ThinkingIndicator />}
      {isLive && providerRetryAttempt !== undefined && (
        <ReconnectingIndicator
          attempt={providerRetryAttempt}
          maxRetries={providerRetryMaxRetries}
          reason={providerRetryReason}
        />
      )}
    </FoldMotion>
  )
}

interface TraceProps {
  folded: FoldedMessage
  message: ChatMessage
  wasLive: boolean
}

/**
 * Nothing in a trace is current or thinking, since it is drawn only for a finished message.
 */
function Trace({ folded: { actionCount, trace }, message, wasLive }: TraceProps) {
  const steps = outlineParts(trace, message).map(item => (
    <MessageItem key={item.key} isCurrent={false} isThinking={false} item={item} />
  ))
  // Without a counted action the steps stand open in the column, with no MessageTrace around them
  // to unfold.
  if (actionCount === 0) return steps
  const durationMs = message.metadata?.trajectory?.durationMs
  return (
    <MessageTrace actionCount={actionCount} durationMs={durationMs} wasLive={wasLive}>
      <div className="flex flex-col gap-2">{steps}</div>
    </MessageTrace>
  )
}

interface MessageItemProps {
  /** The agent is at this one now. */
  isCurrent: boolean
  /** The agent is at work on what comes next. */
  isThinking: boolean
  item: OutlineItem
}

/**
 * The three kinds with components of their own return first, which leaves only items of type
 * 'part' for the switch. A further part type needs a case there to be drawn.
 */
function MessageItem({ isCurrent, isThinking, item }: MessageItemProps) {
  if (item.type === 'activity') {
    return <ToolActivityGroup isCurrent={isCurrent} isThinking={isThinking} parts={item.parts} />
  }
  if (item.type === 'created-task') return <CreatedTaskCard receipt={item.receipt} />
  if (item.type === 'schedule') return <ScheduledTaskCard receipt={item.receipt} />
  const { part } = item
  switch (part.type) {
    case 'text':
      // The whole text has to equal the constant. An answer that only contains those words is
      // still drawn as Markdown.
      if (part.text === STOPPED_BEFORE_REPLY) return <EndRow isStopped text={part.text} />
      return <MessageResponse isStreaming={isCurrent}>{part.text}</MessageResponse>
    case 'reasoning':
      return <ThoughtProcess isStreaming={isCurrent} text={part.text} />
    case 'file':
      return <ArtifactPreview file={part} />
    case 'data-run-failure':
      return <RunFailureRow failure={part.data} />
  }
}

/**
 * A failure whose message is one of the EARLY_ENDS answers is a muted note. Any other is an alert
 * in the destructive colour.
 */
function RunFailureRow({ failure }: { failure: RunFailure }) {
  const { details, message } = failure
  const isStopped = EARLY_ENDS.some(({ answer }) => answer === message)
  // The provider's words are dropped when they only repeat the message. If they are blank, trim
  // leaves an empty string, for which EndRow draws no second paragraph.
  const reason = providerMessage(details).trim()
  return <EndRow isStopped={isStopped} reason={reason === message ? undefined : reason} text={message} />
}

/** Why a turn ended without its answer, which isn't something that the agent says. */
function EndRow({ isStopped, reason, text }: { isStopped: boolean; reason?: string; text: string }) {
  return (
    <div
      role={isStopped ? 'note' : 'alert'}
      className={cn(
        'flex select-text items-start gap-2 text-sm',
        isStopped ? 'text-muted-foreground' : 'text-destructive',
      )}
    >
      <SquareIcon aria-hidden className="mt-1.5 size-2 shrink-0 fill-current" />
      <div className="min-w-0 flex-1">
        <p>{text}</p>
        {reason && (
          <p className="max-h-32 overflow-y-auto whitespace-pre-wrap text-muted-foreground text-xs leading-5 [overflow-wrap:anywhere]">
            {reason}
          </p>
        )}
      </div>
    </div>
  )
}
