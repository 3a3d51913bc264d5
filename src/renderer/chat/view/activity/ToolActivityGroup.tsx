/*
 * Folds a run of tool calls into one header line that opens to a row for each file, or for the
 * call itself where it has no files. describeActivity turns the calls into rows and summaries, and
 * the two flags from the message decide whether the header shows the thinking sign, shimmering
 * text or plain text. The custom comparison at the end spares groups whose calls haven't changed
 * while the message grows.
 */
import {
  FilePenIcon,
  FilePlusIcon,
  FileTextIcon,
  GlobeIcon,
  ListIcon,
  ListTodoIcon,
  LoaderIcon,
  type LucideIcon,
  SearchIcon,
  ShapesIcon,
  SquareTerminalIcon,
  WrenchIcon,
} from 'lucide-react'
import { memo, useMemo } from 'react'
import { Shimmer } from '../../../controls/Shimmer.tsx'
import { useWorkspace } from '../../../workspace/workspace-store.ts'
import type { ToolPart } from '../../messages/types.ts'
import { describeActivity } from './activity-group.ts'
import type { ActivityKind } from './activity-kind.ts'
import { Disclosure } from './Disclosure.tsx'
import { FileActivityRow } from './FileActivityRow.tsx'
import { ThinkingIndicator } from './LiveStatus.tsx'
import { ToolActivityRow } from './ToolActivityRow.tsx'
import { useCalmStatus } from './use-calm-status.ts'

/**
 * As a Record over ActivityKind, this fails to compile when a kind is added without an icon.
 */
const KIND_ICONS: Record<ActivityKind, LucideIcon> = {
  canvas: ShapesIcon,
  command: SquareTerminalIcon,
  edit: FilePenIcon,
  list: ListIcon,
  process: LoaderIcon,
  read: FileTextIcon,
  search: SearchIcon,
  task: ListTodoIcon,
  tool: WrenchIcon,
  web: GlobeIcon,
  write: FilePlusIcon,
}

export interface ToolActivityGroupProps {
  parts: readonly ToolPart[]
  /** The agent is at it: the last group of the message that it writes. */
  isCurrent: boolean
  /** Its last call is done, and the next part of the message not begun. */
  isThinking: boolean
}

/** A run of tool calls in one line, which opens to the calls. */
export const ToolActivityGroup = memo(function ToolActivityGroup({
  isCurrent,
  isThinking,
  parts,
}: ToolActivityGroupProps) {
  const workspacePath = useWorkspace(workspace => workspace?.rootPath)
  // Helps on renders that come from the workspace or the calm status, where parts is still the
  // same list.
  const group = useMemo(() => describeActivity(parts, workspacePath), [parts, workspacePath])
  // This value only chooses between the running text and the thinking sign. Whether the group is
  // live at all goes by group.isActive itself, below.
  const isShownRunning = useCalmStatus(isCurrent && group.isActive)
  const isLive = isCurrent && (group.isActive || isThinking)
  const showsThinking = isLive && !isShownRunning
  // A group that is active but not current still shimmers, though with the ordinary summary.
  const text = isLive ? group.runningSummary : group.summary
  return (
    <Disclosure
      icon={showsThinking ? undefined : KIND_ICONS[group.kind ?? 'tool']}
      label={group.summary}
      summary={
        showsThinking ? <ThinkingIndicator /> : isLive || group.isActive ? <Shimmer>{text}</Shimmer> : text
      }
    >
      <ul className="flex flex-col">
        {group.rows.map(({ files, kind, part }) =>
          files.length > 0 ? (
            files.map(file => (
              <FileActivityRow
                key={`${part.toolCallId} ${file}`}
                file={file}
                isRead={kind === 'read'}
                part={part}
                workspacePath={workspacePath}
              />
            ))
          ) : (
            <ToolActivityRow key={part.toolCallId} kind={kind} part={part} />
          ),
        )}
      </ul>
    </Disclosure>
  )
}, isSameGroup)

/** While a message streams, its groups come as new lists of the same calls. */
function isSameGroup(before: ToolActivityGroupProps, after: ToolActivityGroupProps): boolean {
  // The parts are compared by identity, so a call must come as a new object when its state
  // changes; one altered in place would not be drawn. The lengths are needed too, as every() alone
  // would overlook calls added at the end.
  return (
    before.isCurrent === after.isCurrent &&
    before.isThinking === after.isThinking &&
    before.parts.length === after.parts.length &&
    before.parts.every((part, index) => part === after.parts[index])
  )
}
