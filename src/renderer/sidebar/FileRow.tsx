/*
 * Draws one file or folder at a given height in the tree, with its icon, name, agent status and a
 * button that shows on hover. The tree passes in nearly everything; the row itself watches two
 * things, the drag that may hover over it and the title being typed for its file. The shown name
 * feeds the visible text as well as the labels for screen readers. Clicks and keys on the row are
 * left to the tree, while the small buttons call the panel directly.
 */
import { ChevronRightIcon, PinIcon, SquareArrowOutUpRightIcon } from 'lucide-react'
import { type CSSProperties, memo, type ReactNode } from 'react'
import { fileNameWithTypeExtension } from '../../shared/entry-names.ts'
import { canOpenFile, displayNameWithoutExtension, fileTypeFromName } from '../../shared/file-types.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { useStoreValue } from '../base/value-store.ts'
import type { AgentSessionStatus } from '../base/window-events.ts'
import { cn } from '../controls/cn.ts'
import { gapHitAreaClass } from '../controls/tree/row-gap.ts'
import type { TreeItemState } from '../controls/tree/SidebarTree.tsx'
import { AgentStatusBadge } from '../icons/AgentStatus.tsx'
import { FileIcon } from '../icons/FileIcon.tsx'
import { FolderImage } from '../icons/TabIcon.tsx'
import { useTitleDraft } from '../workspace/title-drafts.ts'
import type { EntryRow } from './entry-rows.ts'
import { FILE_ROW_ATTRIBUTE, fileDrag } from './file-drag.ts'
import type { FilesPanel } from './files-panel.ts'
import { RenameField } from './RenameField.tsx'
import {
  sidebarDropTargetClass,
  sidebarRowActionClass,
  sidebarRowClass,
  sidebarRowMarkedClass,
  sidebarRowSelectedClass,
} from './sidebar-row.ts'

/**
 * Per level below the first: a row at level 3 is moved in by (3 − 1) × 13 = 26 px, though never by
 * more than half of the width.
 */
const INDENT_PX = 13
/** Lower than the other rows, whatever their height: a folder is long. */
export const FILE_ROW_HEIGHT = 30

export interface FileRowProps extends Omit<TreeItemState, 'level'> {
  agentStatus: AgentSessionStatus | undefined
  /** The file is the one on screen. */
  isCurrent: boolean
  /**
   * The last row doesn't stretch its clickable area over a gap below it, as none follows.
   */
  isLast: boolean
  isLoading: boolean
  isMenuOpen: boolean
  isRenaming: boolean
  panel: FilesPanel
  /** Why its folder could not be listed. */
  problem: string | undefined
  row: EntryRow
  /**
   * Pixels from the top of the list. Rows are placed absolutely, so the ones left out need no
   * placeholders.
   */
  top: number
}

/** One file or folder. The tree around it answers its clicks and keys. */
export const FileRow = memo(function FileRow({
  agentStatus,
  isCurrent,
  isLast,
  isLoading,
  isMenuOpen,
  isRenaming,
  isSelected,
  isTabStop,
  panel,
  problem,
  row,
  top,
}: FileRowProps) {
  const { entry, id, isExpanded, level, position, setSize } = row
  const name = useShownName(entry)
  // In the project tree a row's id is its path. Pinned rows have a prefix in front of it, so the
  // same file can appear in both places under different ids.
  const isPinned = id !== entry.path
  // A pinned folder has the same path as its row in the tree below. Without the check for pinned
  // rows, both would light up for one drop.
  const isDropTarget = useStoreValue(
    fileDrag,
    ({ hover }) => !isPinned && hover?.kind === 'folder' && hover.path === entry.path,
  )
  // The two buttons exclude each other: Unpin stands on pinned rows of the first level, opening in
  // a new task on project files that can be opened. Deeper pinned rows have neither, so their
  // status badge stays visible on hover, where it fades on the others. While renaming, the field
  // replaces name, buttons and badge, and the tooltip is left out.
  return (
    <div
      {...{ [FILE_ROW_ATTRIBUTE]: id }}
      aria-current={isCurrent ? 'page' : undefined}
      aria-expanded={isExpanded}
      aria-label={isRenaming ? `Rename ${name}` : labelOf(name, { isExpanded, isLoading, problem })}
      aria-level={level}
      aria-posinset={position}
      aria-selected={isSelected}
      aria-setsize={setSize}
      className={cn(
        'group/row',
        sidebarRowClass,
        // Deep folders leave half of the room for the name.
        'absolute top-0 left-[min(var(--row-indent),50%)] w-auto right-0 transition-[translate] duration-100',
        // What is dragged over a row is no click on it.
        !isSelected && !isCurrent && !isDropTarget && 'group-data-dragging/files:hover:bg-transparent',
        (isMenuOpen || isSelected) && sidebarRowMarkedClass,
        isCurrent && sidebarRowSelectedClass,
        isDropTarget && sidebarDropTargetClass,
        gapHitAreaClass({ coversFollowingGap: !isLast, coversPrecedingGap: false }),
      )}
      data-sidebar-tree-drop-target={isDropTarget ? 'direct' : undefined}
      data-workspace-context-open={isMenuOpen || undefined}
      role="treeitem"
      style={
        {
          '--row-indent': `${(level - 1) * INDENT_PX}px`,
          height: FILE_ROW_HEIGHT,
          translate: `0 ${top}px`,
        } as CSSProperties
      }
      tabIndex={isTabStop ? 0 : -1}
      title={isRenaming ? undefined : (problem ?? entry.path)}
    >
      {entry.kind === 'directory' ? (
        <FolderIcon isExpanded={isExpanded === true} />
      ) : (
        <FileIcon
          className="mx-0.5 size-4 shrink-0"
          fileType={entry.fileType}
          name={entry.name}
          strokeWidth={2}
        />
      )}
      {isRenaming ? (
        <RenameField entry={entry} id={id} panel={panel} />
      ) : (
        <>
          <span
            className={cn('min-w-0 flex-1 truncate', agentStatus && 'pr-5 group-hover/row:pr-0')}
            dir="auto"
          >
            {name}
          </span>
          {problem !== undefined && <span className="shrink-0 text-destructive text-xs">Retry</span>}
          {isPinned && level === 1 && (
            <RowButton
              icon={<PinIcon className="fill-current" />}
              label={`Unpin ${name}`}
              onClick={() => panel.unpin([entry.path])}
            />
          )}
          {!isPinned && canOpenFile({ ...entry, fileName: entry.name }) && (
            <RowButton
              icon={<SquareArrowOutUpRightIcon />}
              label={`Open ${name} in new task`}
              title="Open in new task"
              onClick={() => panel.openInNewTask(entry)}
            />
          )}
          <AgentStatusBadge
            className={cn((!isPinned || level === 1) && 'group-hover/row:opacity-0')}
            status={agentStatus}
          />
        </>
      )}
    </div>
  )
})

/** A folder's name says what a click does. */
function labelOf(
  name: string,
  { isExpanded, isLoading, problem }: { isExpanded?: boolean; isLoading: boolean; problem?: string },
): string {
  // Files have no expanded state, so their label is the bare name. For folders, loading outranks
  // an earlier failure: while a retry runs, the label is Loading and not Retry.
  if (isExpanded === undefined) return name
  if (isLoading) return `Loading ${name}`
  if (problem !== undefined) return `Retry ${name}`
  return `${isExpanded ? 'Collapse' : 'Expand'} ${name}`
}

/** What is being typed as the file's title, with the ending that it will get. */
function useShownName({ kind, name, path }: WorkspaceTreeEntry): string {
  // Folders have no type ending to take off, so a dot in their name stays part of the title.
  const fileType = kind === 'file' ? fileTypeFromName(name) : undefined
  const title = fileType ? displayNameWithoutExtension(name, fileType) : name
  // Hooks must run in the same order on each render, so this one is called for folders too, with
  // no target to look up.
  const typed = useTitleDraft(kind === 'file' ? { filePath: path, kind } : undefined, title)
  // Nothing else has been typed, so the name on disk is shown exactly as it is and its ending is
  // not rebuilt.
  if (typed === title) return name
  // Half-typed text may not make a valid file name, and an exception here would break the drawing
  // of the row. In that case the text is shown as typed, without an ending.
  try {
    return fileType ? fileNameWithTypeExtension(fileType, typed) : typed
  } catch {
    return typed
  }
}

function FolderIcon({ isExpanded }: { isExpanded: boolean }) {
  // Both pictures lie on top of each other and swap by opacity: the folder at rest, the arrow
  // under the pointer. During a drag the folder stays, since a click is not what comes next.
  // Hidden from screen readers because the row's label and expanded state already say it.
  return (
    <span aria-hidden="true" className="relative mx-0.5 size-4 shrink-0">
      <FolderImage className="absolute inset-0 transition-opacity duration-200 group-hover/row:opacity-0 group-data-dragging/files:opacity-100" />
      <ChevronRightIcon
        className={cn(
          'absolute inset-0 size-4 opacity-0 transition-[opacity,rotate] duration-200 group-hover/row:opacity-100 group-data-dragging/files:opacity-0',
          isExpanded && 'rotate-90',
        )}
      />
    </span>
  )
}

/** Shows while the pointer is over the row. It gives way to a drag. */
function RowButton({
  icon,
  label,
  onClick,
  title = label,
}: {
  icon: ReactNode
  label: string
  onClick: () => void
  title?: string
}) {
  // Kept out of the Tab order, as the tree has a single tab stop. It is removed from the layout
  // and not just made transparent, so the name gets its room while the pointer is elsewhere.
  return (
    <button
      type="button"
      aria-label={label}
      className={cn(
        sidebarRowActionClass,
        '-mr-1 hidden group-hover/row:flex group-data-dragging/files:hidden',
      )}
      tabIndex={-1}
      title={title}
      onClick={onClick}
    >
      {icon}
    </button>
  )
}
