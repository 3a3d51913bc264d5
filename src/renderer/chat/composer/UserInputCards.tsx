/*
 * Splits the cards by whether they have a status. Those with one become collapsible rows, and of
 * the others only the first in the given order is drawn as a question, with the controller handed
 * on to it. When a card arrives with a status, it moves to the rows and the next card without one
 * takes its place.
 */
import { BanIcon, CheckIcon, ChevronDownIcon } from 'lucide-react'
import type { UserInputAnswer } from '../../../shared/agent-tools/elicitation-form.ts'
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from '../../controls/collapsible.tsx'
import type { ChatController, UserInputCard } from '../messages/types.ts'
import { PendingQuestion } from './PendingQuestion.tsx'

export interface UserInputCardsProps {
  active: boolean
  cards: readonly UserInputCard[]
  controller: ChatController
}

/**
 * As a type guard it makes filter return AnsweredCard[], so the rows below can rely on a status.
 */
const isAnswered = (card: UserInputCard): card is AnsweredCard => card.status !== undefined

/** What was asked last and how it ended. Questions that wait are asked one after another. */
export function UserInputCards({ active, cards, controller }: UserInputCardsProps) {
  const answered = cards.filter(isAnswered)
  // Undefined when nothing waits. The key by requestId mounts the next question anew, so it
  // inherits no state from the one before.
  const pending = cards.find(card => !isAnswered(card))
  return (
    <>
      {answered.length > 0 && (
        <div role="status" className="max-h-[45vh] overflow-y-auto">
          {answered.map(card => (
            <AnsweredQuestion key={card.requestId} card={card} />
          ))}
        </div>
      )}
      {pending && (
        <PendingQuestion key={pending.requestId} active={active} card={pending} controller={controller} />
      )}
    </>
  )
}

interface AnsweredCard extends UserInputCard {
  status: UserInputAnswer['action']
}

/**
 * Needs an entry for each action, because the status indexes it without a fallback.
 */
const STATUS_LABELS = { accept: 'Allowed', cancel: 'Canceled', decline: 'Declined' }

function AnsweredQuestion({ card }: { card: AnsweredCard }) {
  const { message, reason, serverName, status } = card
  // A declined and a canceled card share this icon; only the label tells them apart.
  const Icon = status === 'accept' ? CheckIcon : BanIcon
  // A row with a reason starts open, so the reason shows without a click; the others start as one
  // line.
  return (
    <Collapsible defaultOpen={reason !== undefined}>
      <CollapsibleTrigger className="group focus-ring-inset flex h-7 w-full min-w-0 items-center gap-1.5 rounded-md px-2 text-muted-foreground hover:text-foreground [&>svg]:size-3.5 [&>svg]:shrink-0">
        <Icon />
        <span className="truncate">{serverName}</span>
        <span className="shrink-0">{STATUS_LABELS[status]}</span>
        <ChevronDownIcon className="transition-transform group-data-[state=closed]:-rotate-90" />
      </CollapsibleTrigger>
      <CollapsibleContent>
        <div className="whitespace-pre-line break-words px-2 pb-1.5 pl-7 text-muted-foreground">
          <p>{message}</p>
          {reason && <p>{reason}</p>}
        </div>
      </CollapsibleContent>
    </Collapsible>
  )
}
