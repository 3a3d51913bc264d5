/*
 * Builds the "+" menus of the sidebar. `PlusMenu` is the button with an empty menu behind it,
 * which group rows fill with entries of their own, and `SidebarCreateMenu` fills it for the files
 * or the tasks section. Nothing is created here: each entry calls back with the file type or kind
 * that was chosen.
 */
import { FileInputIcon, PlusIcon } from 'lucide-react'
import { type ComponentProps, Fragment, type ReactNode } from 'react'
import type { TabKind, WorkspaceFileType } from '../../shared/workspace-record.ts'
import { cn } from '../controls/cn.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../controls/dropdown-menu.tsx'
import { FolderImage, TaskGroupFolderIcon } from '../icons/TabIcon.tsx'
import { NEW_TASK_MENU_ITEMS } from '../icons/task-kinds.ts'
import { sidebarRowActionClass } from './sidebar-row.ts'

/**
 * The button's own `children` are left out because the name stands for the menu's entries here.
 * The button's content is the plus icon.
 */
interface PlusMenuProps extends Omit<ComponentProps<'button'>, 'children'> {
  children: ReactNode
  label: string
}

/** A "+" with what can be made new there. */
export function PlusMenu({ children, className, label, ...button }: PlusMenuProps) {
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <button
          type="button"
          aria-label={label}
          className={cn(sidebarRowActionClass, className)}
          title={label}
          {...button}
        >
          <PlusIcon />
        </button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="w-40">
        {children}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * `section` decides which callbacks must be given. Checking it in the component tells TypeScript
 * which of them exist, so a files menu can't call a tasks callback.
 */
type SidebarCreateMenuProps =
  | {
      section: 'files'
      onCreateFile: (fileType: WorkspaceFileType) => void
      onCreateFolder: () => void
    }
  | {
      section: 'tasks'
      onCreateTaskGroup: () => void
      onCreateTaskResource: (kind: TabKind) => void
      onImportFile: () => void
    }

/**
 * The order here is the order in the menu. Each group is followed by a separator, the last one
 * too, which sets it off from "New Group". The first item's kind is the group's key, so no two
 * groups may begin with the same kind.
 */
const TASK_ITEM_GROUPS = [NEW_TASK_MENU_ITEMS.chat, NEW_TASK_MENU_ITEMS.fileBacked, NEW_TASK_MENU_ITEMS.tools]

/** What can be made new in the section that the sidebar shows. */
export function SidebarCreateMenu(props: SidebarCreateMenuProps) {
  // Full opacity is fixed here, while a group's row adds this class only as long as its menu is
  // open.
  return (
    <PlusMenu className="opacity-100" label={props.section === 'files' ? 'Create file' : 'Create New'}>
      {props.section === 'files' ? (
        <>
          {NEW_TASK_MENU_ITEMS.files.map(({ fileType, icon: Icon, label }) => (
            <DropdownMenuItem key={fileType} onSelect={() => props.onCreateFile(fileType)}>
              <Icon />
              {label}
            </DropdownMenuItem>
          ))}
          <DropdownMenuSeparator />
          <DropdownMenuItem onSelect={props.onCreateFolder}>
            <FolderImage />
            New Folder
          </DropdownMenuItem>
        </>
      ) : (
        <>
          {TASK_ITEM_GROUPS.map(items => (
            <Fragment key={items[0]?.kind}>
              {items.map(({ icon: Icon, kind, label }) => (
                <DropdownMenuItem key={kind} onSelect={() => props.onCreateTaskResource(kind)}>
                  <Icon />
                  {label}
                </DropdownMenuItem>
              ))}
              <DropdownMenuSeparator />
            </Fragment>
          ))}
          <DropdownMenuItem onSelect={props.onCreateTaskGroup}>
            <TaskGroupFolderIcon className="size-4" />
            New Group
          </DropdownMenuItem>
          <DropdownMenuItem onSelect={props.onImportFile}>
            <FileInputIcon />
            Import file
          </DropdownMenuItem>
        </>
      )}
    </PlusMenu>
  )
}
