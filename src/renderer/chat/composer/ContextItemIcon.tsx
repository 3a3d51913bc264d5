import type { ContextItem } from '../../../shared/chat-context/index.ts'
import { FileIcon } from '../../icons/FileIcon.tsx'
import { TaskGroupFolderIcon } from '../../icons/TabIcon.tsx'

/** The same icon that the thing has in the sidebar. */
export function ContextItemIcon({ item }: { item: ContextItem }) {
  const { fileName, filePath, fileType, kind, label, tabKind } = item
  if (kind === 'group') return <TaskGroupFolderIcon className="size-4" />
  return (
    <FileIcon
      className="size-4 shrink-0"
      fileType={fileType}
      name={filePath ?? fileName ?? label}
      tabKind={tabKind}
    />
  )
}
