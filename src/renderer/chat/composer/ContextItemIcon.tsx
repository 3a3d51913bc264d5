import { LayersIcon } from 'lucide-react'
import type { ContextItem } from '../../../shared/chat-context/index.ts'
import { FileIcon } from '../../icons/FileIcon.tsx'
import { TaskGroupFolderIcon } from '../../icons/TabIcon.tsx'

/** The same icon that the thing has in the sidebar. */
export function ContextItemIcon({ item }: { item: ContextItem }) {
  const { fileName, filePath, fileType, kind, label, tabKind } = item
  if (kind === 'group') return <TaskGroupFolderIcon className="size-4" />
  // In no list of the sidebar; several of them together look the same.
  if (kind === 'canvas') return <LayersIcon className="size-4 shrink-0 text-muted-foreground" />
  return (
    <FileIcon
      className="size-4 shrink-0"
      fileType={fileType}
      name={filePath ?? fileName ?? label}
      tabKind={tabKind}
    />
  )
}
