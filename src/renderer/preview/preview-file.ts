import { lastPathSegment } from '../../shared/file-paths.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'

/** The file that a preview shows: one of the project's, or one that was dropped in and belongs to its Task alone. */
export interface PreviewFile {
  name: string
  /** Only for a file of the project's, which others may change, move and delete. */
  filePath?: string
  /** Another one whenever the content has changed; none when the file is gone. */
  readVersion: () => Promise<string | undefined>
  /** Where the page can load it from. */
  readAddress: () => Promise<string>
  readText: () => Promise<string>
}

export function previewFileOf(tab: WorkspaceTab): PreviewFile | undefined {
  const { canvasStorage, workspace } = ipc.client
  const { filePath, id: tabId, projectId, sessionAsset } = tab
  if (filePath) {
    return {
      filePath,
      name: lastPathSegment(filePath),
      readAddress: async () => (await workspace.getWorkspaceFilePreview({ filePath })).fileUrl,
      readText: async () => (await workspace.readWorkspaceFile({ filePath })).content,
      readVersion: async () => (await workspace.getWorkspaceFileVersion({ filePath })).version,
    }
  }
  if (!projectId || !sessionAsset) return undefined
  const { assetRef, fileName } = sessionAsset
  return {
    name: fileName,
    readAddress: async () => {
      const asset = await canvasStorage.resolveProjectAsset({ assetRef, projectId })
      if (!asset) throw new Error('The file is no longer stored in the project.')
      return asset.fileUrl
    },
    readText: async () => (await workspace.readWorkspaceSessionAssetText({ projectId, tabId })).content,
    readVersion: async () => assetRef,
  }
}
