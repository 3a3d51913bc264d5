/*
 * Draws the rows of a context menu from its entry and reports the chosen action to the caller.
 * contextMenuBlocks splits the entry into groups, which are set apart by separators, and glyphOf
 * finds each row's icon. Opening, placing and closing the menu is left to the component around it.
 */
import {
  AppWindowIcon,
  ArchiveIcon,
  CopyIcon,
  FolderOpenIcon,
  PencilIcon,
  PinIcon,
  PinOffIcon,
  SaveIcon,
  Trash2Icon,
  UngroupIcon,
  XIcon,
} from 'lucide-react'
import { type ComponentType, Fragment } from 'react'
import {
  type ContextMenuAction,
  type ContextMenuEntry,
  type ContextMenuIcon,
  contextMenuBlocks,
} from '../../shared/context-menu.ts'
import { isTaskKind } from '../../shared/tasks/task-kinds.ts'
import type { TabKind } from '../../shared/workspace-record.ts'
import { ContextMenuItem, ContextMenuSeparator } from '../controls/context-menu.tsx'
import { REVEAL_LABEL } from '../controls/file-manager-name.ts'
import { FolderImage, TaskGroupFolderIcon } from '../icons/TabIcon.tsx'
import { TASK_KIND_LOOKS } from '../icons/task-kinds.ts'

/**
 * As wide as the longest label, which stays on one line, but at least 10rem.
 */
export const CONTEXT_MENU_CONTENT_CLASS = 'w-max min-w-40 whitespace-nowrap border-0'

type Icon = ComponentType<{ className?: string }>

/**
 * The Record type makes the compiler ask for a glyph whenever an icon name is added that isn't a
 * TabKind.
 */
const ICONS: Record<Exclude<ContextMenuIcon, TabKind>, Icon> = {
  archive: ArchiveIcon,
  close: XIcon,
  copy: CopyIcon,
  delete: Trash2Icon,
  folder: FolderImage,
  group: TaskGroupFolderIcon,
  open: AppWindowIcon,
  pin: PinIcon,
  rename: PencilIcon,
  reveal: FolderOpenIcon,
  save: SaveIcon,
  ungroup: UngroupIcon,
  unpin: PinOffIcon,
}

/**
 * Task kinds take their icon from TASK_KIND_LOOKS. The check also narrows the type, so that what
 * is left can index ICONS.
 */
function glyphOf(icon: ContextMenuIcon): Icon {
  return isTaskKind(icon) ? TASK_KIND_LOOKS[icon].icon : ICONS[icon]
}

export interface WorkspaceContextMenuItemsProps {
  entry: ContextMenuEntry | null
  onSelect: (action: ContextMenuAction) => void
}

export function WorkspaceContextMenuItems({ entry, onSelect }: WorkspaceContextMenuItemsProps) {
  // A block's first label is its key, so no block may be empty and no two may begin with the same
  // label.
  return contextMenuBlocks(entry).map((items, index) => (
    <Fragment key={items[0]!.label}>
      {index > 0 && <ContextMenuSeparator />}
      {items.map(({ action, icon, label }) => {
        // The capital letter matters: JSX would take a lowercase name for an HTML element.
        const Icon = glyphOf(icon)
        return (
          <ContextMenuItem
            key={label}
            // Quiet until it is about to be chosen.
            className={
              action.kind === 'delete'
                ? 'data-[highlighted]:text-destructive data-[highlighted]:[&>svg]:text-destructive!'
                : undefined
            }
            onSelect={event => {
              // The menu's own closing would be reported as a second answer.
              event.preventDefault()
              onSelect(action)
            }}
          >
            <Icon className="size-4" />
            {action.kind === 'reveal-in-finder' ? REVEAL_LABEL : label}
          </ContextMenuItem>
        )
      })}
    </Fragment>
  ))
}
