/*
 * Picks the icon of an entry in a task list by trying sources in turn: the folder for a group, the
 * file icon where there is a file name, the favicon of a browser entry, then the glyph of its
 * kind. The order decides overlaps: a browser entry with a file name shows the file icon.
 */
import { useState } from 'react'
import { faviconProxyUrl } from '../../shared/tasks/browser-address.ts'
import { isTaskKind } from '../../shared/tasks/task-kinds.ts'
import type { WorkspaceFileType } from '../../shared/workspace-record.ts'
import { cn } from '../controls/cn.ts'
import { FileIcon } from './FileIcon.tsx'
import { TASK_KIND_LOOKS } from './task-kinds.ts'

/**
 * The markup is encoded because the # of a colour would otherwise start a URL fragment and cut the
 * picture short.
 */
const folderIcon = (back: string, front: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="2 0 20 24"><path fill="${back}" d="M4 4.5h4.800c.5 0 1 .2 1.3.6L11.5 6.5H20a1.5 1.5 0 0 1 1.5 1.5v9a2 2 0 0 1-2 2h-15a2 2 0 0 1-2-2V6A1.5 1.5 0 0 1 4 4.5z"/><path fill="${front}" d="M4 9h16a1.5 1.5 0 0 1 1.5 1.5V18a2 2 0 0 1-2 2h-15a2 2 0 0 1-2-2v-7.5A1.5 1.5 0 0 1 4 9z"/></svg>`,
  )}`

/** The grey folder of a Task group, and the blue one of a folder on disk. */
export const FOLDER_ICON_DATA_URL = folderIcon('#B6B6B6', '#9F9F9F')
const BLUE_FOLDER_ICON_DATA_URL = folderIcon('#5AA9EA', '#7CC0F5')

/** A folder on disk. */
export function FolderImage({ className }: { className?: string }) {
  return (
    <img
      alt=""
      aria-hidden="true"
      className={cn('size-4 shrink-0', className)}
      draggable={false}
      src={BLUE_FOLDER_ICON_DATA_URL}
    />
  )
}

export function TaskGroupFolderIcon({ className }: { className?: string }) {
  return (
    <img
      alt=""
      aria-hidden="true"
      className={cn('size-5 shrink-0', className)}
      data-folder-variant="gray"
      data-group-color="gray"
      data-group-icon="folder"
      data-task-group-folder-icon=""
      height={20}
      src={FOLDER_ICON_DATA_URL}
      width={20}
    />
  )
}

export interface TabIconProps {
  tab: { kind: string; faviconUrl?: string; fileName?: string; fileType?: WorkspaceFileType }
}

/** The icon of one entry in a list of Tasks. */
export function TabIcon({ tab }: TabIconProps) {
  // Holds the address that failed and not a mere flag, so a tab that moves on to another favicon
  // gets a fresh try.
  const [failedFavicon, setFailedFavicon] = useState<string>()
  if (tab.kind === 'group') return <TaskGroupFolderIcon className="size-4" />
  if (tab.fileName) {
    return <FileIcon className="size-4" fileType={tab.fileType} name={tab.fileName} strokeWidth={2} />
  }
  // Before any failure failedFavicon is undefined, so a browser entry without a faviconUrl
  // compares equal and goes straight to its glyph.
  const favicon =
    tab.kind === 'browser' && tab.faviconUrl !== failedFavicon && faviconProxyUrl(tab.faviconUrl)
  if (favicon) {
    return (
      <img
        alt=""
        className="size-4 shrink-0 object-contain"
        height={16}
        src={favicon}
        width={16}
        onError={() => setFailedFavicon(tab.faviconUrl)}
      />
    )
  }
  // A kind that is not a task kind gets no icon, as the table below has no look for it.
  if (!isTaskKind(tab.kind)) return null
  const Glyph = TASK_KIND_LOOKS[tab.kind].icon
  return <Glyph aria-hidden="true" data-sidebar-monochrome-icon="" />
}
