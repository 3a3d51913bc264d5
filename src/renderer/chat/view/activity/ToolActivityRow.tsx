/*
 * Shows one tool call as a verb and its target. A call without a title stays a plain line; any
 * other opens to the whole target, so a command that is cut in the header can still be read in
 * full.
 */
import type { ToolPart } from '../../messages/types.ts'
import { ACTIVITY_LABELS, type ActivityKind, isStoppedCall, isToolPartActive } from './activity-kind.ts'
import { Disclosure } from './Disclosure.tsx'
import { toolActivityTarget, toolActivityTitle } from './tool-input.ts'

/**
 * Counts the verb as well, since the whole label is what gets shortened.
 */
const MAX_COMMAND_LENGTH = 120
const MONOSPACED: readonly ActivityKind[] = ['command', 'edit', 'read', 'write']

/** One call; what it was about shows whole when it is opened. */
export function ToolActivityRow({ kind, part }: { kind: ActivityKind; part: ToolPart }) {
  const labels = ACTIVITY_LABELS[kind]
  // Stopped is asked first and so wins over a call that also counts as active.
  const verb = isStoppedCall(part) ? 'Stopped' : isToolPartActive(part) ? labels.pending : labels.complete
  const status = kind === 'command' ? `${verb} command` : verb
  const target = toolActivityTarget(part, kind)
  const label = `${status} ${target}`
  const text = kind === 'command' ? shortened(label) : label
  if (toolActivityTitle(part, kind) === undefined) {
    return <li className="flex h-6 items-center text-muted-foreground">{text}</li>
  }
  // A command gets an empty title, because undefined would make Disclosure fall back to the label
  // as its tooltip.
  return (
    <li>
      <Disclosure label={label} summary={text} title={kind === 'command' ? '' : label}>
        {kind === 'command' ? (
          <pre
            data-agent-command-detail="true"
            className="select-text overflow-x-auto whitespace-pre font-mono text-xs leading-5"
          >
            {target}
          </pre>
        ) : (
          <p
            className={
              MONOSPACED.includes(kind) ? 'select-text break-all font-mono text-xs leading-5' : 'select-text'
            }
          >
            {target}
          </p>
        )}
      </Disclosure>
    </li>
  )
}

function shortened(command: string): string {
  const line = command.replace(/\s+/g, ' ').trim()
  // A line of 120 characters stays whole; one of 121 is cut to 117 and the ellipsis, 118 in all.
  return line.length > MAX_COMMAND_LENGTH ? `${line.slice(0, MAX_COMMAND_LENGTH - 3)}…` : line
}
