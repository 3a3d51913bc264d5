import { CopyIcon, DownloadIcon, MessageSquarePlusIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { errorMessage } from '../../../shared/error-message.ts'
import { ipc } from '../../base/ipc.ts'
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuTrigger,
} from '../../controls/context-menu.tsx'
import { toast } from '../../controls/toast.tsx'
import { storedFilePart } from '../messages/message-files.ts'
import type { FilePart } from '../messages/types.ts'
import { useComposerBridge } from './composer-bridge.tsx'

/** The menu of a picture that is stored in the project. */
export function ImageAssetMenu({
  children,
  file,
  onOpenChange,
}: {
  children: ReactNode
  file: FilePart
  onOpenChange?: (isOpen: boolean) => void
}) {
  const { assetRef, filename, fileName = filename, mediaType } = file
  const composer = useComposerBridge()
  if (!assetRef) return children
  const { copyWorkspaceImageAsset, saveWorkspaceImageAsset } = ipc.client.workspace
  const addToChat = () => {
    if (composer.current) composer.current.addStoredFile(storedFilePart({ assetRef, fileName, mediaType }))
    else toast.error('The chat composer is unavailable.')
  }
  const download = () => saveWorkspaceImageAsset({ assetRef, suggestedName: fileName })
  return (
    <ContextMenu onOpenChange={onOpenChange}>
      <ContextMenuTrigger asChild>
        <div>{children}</div>
      </ContextMenuTrigger>
      <ContextMenuContent>
        <ContextMenuItem
          onSelect={() => tellFailure(copyWorkspaceImageAsset({ assetRef }), 'Unable to copy image.')}
        >
          <CopyIcon />
          Copy image
        </ContextMenuItem>
        <ContextMenuItem onSelect={addToChat}>
          <MessageSquarePlusIcon />
          Add to chat
        </ContextMenuItem>
        <ContextMenuItem onSelect={() => tellFailure(download(), 'Unable to download image.')}>
          <DownloadIcon />
          Download
        </ContextMenuItem>
      </ContextMenuContent>
    </ContextMenu>
  )
}

function tellFailure(work: Promise<unknown>, fallback: string): void {
  work.catch(error => toast.error(errorMessage(error, fallback)))
}
