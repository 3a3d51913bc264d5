import type { AgentSessionStatus } from '../base/window-events.ts'
import { cn } from '../controls/cn.ts'
import { Spinner } from '../controls/spinner.tsx'
import { AGENT_STATUS_NAMES } from './agent-status.ts'

const DOT_CLASSES: Partial<Record<AgentSessionStatus, string>> = {
  completed: 'bg-workspace-agent-unread',
  failed: 'bg-destructive',
}

export function agentStatusDotClass(status: AgentSessionStatus): string | undefined {
  return DOT_CLASSES[status]
}

/** An agent at work, or a dot where one has finished and nobody has looked yet. */
export function AgentStatusIndicator({ status }: { status: AgentSessionStatus | undefined }) {
  if (!status || status === 'stopped') return null
  return (
    <span
      aria-label={`Agent status: ${AGENT_STATUS_NAMES[status]}`}
      className="flex size-4 shrink-0 items-center justify-center text-muted-foreground"
      data-agent-session-status={status}
      role="status"
    >
      {status === 'running' ? (
        <Spinner aria-hidden className="size-3.5" />
      ) : (
        <span
          className={cn('size-2 rounded-full', agentStatusDotClass(status))}
          data-agent-session-status-dot=""
        />
      )}
    </span>
  )
}

/** The same at the end of a row. Rows fade it out where a button takes its place. */
export function AgentStatusBadge({
  className,
  status,
}: {
  className?: string
  status: AgentSessionStatus | undefined
}) {
  if (!status) return null
  return (
    <span
      className={cn(
        'pointer-events-none absolute inset-y-0 right-1.5 flex min-w-5 items-center justify-center transition-opacity',
        className,
      )}
    >
      <AgentStatusIndicator status={status} />
    </span>
  )
}
