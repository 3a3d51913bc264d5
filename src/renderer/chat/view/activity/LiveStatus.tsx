/*
 * Two status lines for an agent that is busy: an animated grid while it thinks, and a turning
 * arrow with the number of the attempt while it tries again. Both have the role of a status, so
 * screen readers can announce them.
 */
import { RefreshCwIcon } from 'lucide-react'
import type { ProviderRetryReason } from '../../../../shared/agent-tools/agent-run.ts'
import { Shimmer } from '../../../controls/Shimmer.tsx'
import './live-status.css'

const CELLS = Array.from({ length: 9 }, (_, index) => {
  const row = Math.floor(index / 3)
  const column = index % 3
  // The delay in milliseconds, 90 for each step away from the left cell of the middle row. Index 3
  // (row 1, column 0) gives 0, index 0 gives 90 and index 8 (row 2, column 2) gives 270, so the
  // animation spreads from the middle left to the right corners.
  return (column + Math.abs(row - 1)) * 90
})

export function ThinkingIndicator() {
  return (
    <span role="status" aria-label="Thinking" className="flex h-6 items-center gap-2 text-muted-foreground">
      <span aria-hidden className="grid w-4 shrink-0 grid-cols-3 place-content-center gap-px">
        {CELLS.map((delay, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the cells never change
          <span key={index} className="chat-thinking-cell" style={{ animationDelay: `${delay}ms` }} />
        ))}
      </span>
      <Shimmer>Thinking</Shimmer>
    </span>
  )
}

const RETRY_TEXTS: Record<ProviderRetryReason, string> = {
  overloaded: 'The service is overloaded. Trying again…',
  'rate-limit': 'Too many requests. Waiting to go on…',
}

export function ReconnectingIndicator({
  attempt,
  maxRetries,
  reason,
}: {
  attempt: number
  maxRetries?: number
  reason?: ProviderRetryReason
}) {
  // Attempt 2 with a limit of 5 reads '2/5', and without a limit just '2'.
  const count = maxRetries === undefined ? attempt : `${attempt}/${maxRetries}`
  // With no reason given, the text speaks of the network.
  const text = `${reason ? RETRY_TEXTS[reason] : 'Reconnecting... waiting for network'} (attempt ${count})`
  return (
    <span role="status" aria-label={text} className="flex h-6 items-center gap-2 text-muted-foreground">
      <RefreshCwIcon aria-hidden className="size-4 shrink-0 animate-spin p-px" />
      <Shimmer>{text}</Shimmer>
    </span>
  )
}
