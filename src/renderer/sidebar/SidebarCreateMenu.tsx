import { FileInputIcon, PlusIcon } from 'lucide-react'
import { Fragment, type ReactNode, useRef } from 'react'
import type { TabKind, WorkspaceFileType } from '../../shared/workspace-record.ts'
import { Button } from '../controls/button.tsx'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../controls/dropdown-menu.tsx'
import { BLUE_FOLDER_ICON_DATA_URL, FOLDER_ICON_DATA_URL } from '../icons/TabIcon.tsx'
import { NEW_TASK_MENU_ITEMS } from '../icons/task-kinds.ts'

type SidebarCreateMenuProps = { trigger?: ReactNode } & (
  | {
      section: 'files'
      onCreateFile: (fileType: WorkspaceFileType) => void
      onCreateFolder: () => void
    }
  | {
      section: 'tasks'
      onCreateTaskGroup: () => void
      onCreateTaskResource: (kind: TabKind) => void
      onImportFile?: () => void
    }
)

const TASK_ITEM_GROUPS = [NEW_TASK_MENU_ITEMS.chat, NEW_TASK_MENU_ITEMS.fileBacked, NEW_TASK_MENU_ITEMS.tools]

function FolderImage({ src }: { src: string }) {
  return <img alt="" aria-hidden="true" className="size-4" src={src} />
}

/** What can be made new in the section that the sidebar shows. */
export function SidebarCreateMenu(props: SidebarCreateMenuProps) {
  const chosen = useRef(false)
  const label = props.section === 'files' ? 'Create file' : 'Create task resource'
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        {props.trigger ?? (
          <Button aria-label={label} className="rounded-full" size="icon-sm" title={label} variant="ghost">
            <PlusIcon />
          </Button>
        )}
      </DropdownMenuTrigger>
      <DropdownMenuContent
        align="end"
        className="w-40"
        onCloseAutoFocus={event => {
          // The title of what is new is being typed by now, or soon: it keeps the focus.
          if (chosen.current) event.preventDefault()
          chosen.current = false
        }}
      >
        {props.section === 'files' ? (
          <>
            {NEW_TASK_MENU_ITEMS.files.map(({ fileType, icon: Icon, label }) => (
              <DropdownMenuItem
                key={fileType}
                onSelect={() => {
                  chosen.current = true
                  props.onCreateFile(fileType)
                }}
              >
                <Icon />
                {label}
              </DropdownMenuItem>
            ))}
            <DropdownMenuSeparator />
            <DropdownMenuItem
              onSelect={() => {
                chosen.current = true
                props.onCreateFolder()
              }}
            >
              <FolderImage src={BLUE_FOLDER_ICON_DATA_URL} />
              New Folder
            </DropdownMenuItem>
          </>
        ) : (
          <>
            {TASK_ITEM_GROUPS.map(items => (
              <Fragment key={items[0]?.kind}>
                {items.map(({ icon: Icon, kind, label }) => (
                  <DropdownMenuItem
                    key={kind}
                    onSelect={() => {
                      chosen.current = true
                      props.onCreateTaskResource(kind)
                    }}
                  >
                    <Icon />
                    {label}
                  </DropdownMenuItem>
                ))}
                <DropdownMenuSeparator />
              </Fragment>
            ))}
            <DropdownMenuItem
              onSelect={() => {
                chosen.current = true
                props.onCreateTaskGroup()
              }}
            >
              <FolderImage src={FOLDER_ICON_DATA_URL} />
              New Group
            </DropdownMenuItem>
            {props.onImportFile && (
              <DropdownMenuItem onSelect={props.onImportFile}>
                <FileInputIcon />
                Import file
              </DropdownMenuItem>
            )}
          </>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
