import { createContext, type ReactNode, useCallback, useContext, useMemo } from 'react'
import { ASSET_URL_PREFIX, isRelativeMediaPath } from '../../shared/document/index.ts'
import { ipc, trackContentActionFailed } from '../shell/index.ts'

/** How media get into a project, and how the addresses that documents and tables keep are shown. */

const PASTED_IMAGE_EXTENSIONS: Record<string, string> = {
  'image/gif': 'gif',
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/svg+xml': 'svg',
  'image/webp': 'webp',
}

export function mediaUploadFileName({ name, type }: File): string {
  const extension = PASTED_IMAGE_EXTENSIONS[type]
  return name.trim() || (extension ? `pasted-image.${extension}` : 'pasted-file')
}

/** Stores a file as a project asset and answers the address to keep. */
export async function uploadMediaFile(file: File, projectId: string | undefined): Promise<string> {
  try {
    if (!projectId) throw new Error('Cannot upload an image without a project.')
    const asset = await ipc.client.canvasStorage.saveProjectAssetFile({
      fileName: mediaUploadFileName(file),
      ...(file.type && { mimeType: file.type }),
      projectId,
      ...(await mediaSource(file, projectId)),
    })
    return asset.src
  } catch (error) {
    trackContentActionFailed('upload', 'asset', error)
    throw error
  }
}

/** Files come from where they lie on the disk. A pasted screenshot lies nowhere, so its bytes are sent. */
async function mediaSource(
  file: File,
  projectId: string,
): Promise<{ data: string } | { selectionToken: string }> {
  const files = window.workspaceFiles
  if (!files) throw new Error('Unable to access the selected media file.')
  if (files.getPathForFile(file)) return { selectionToken: await files.stageForProjectAsset(file, projectId) }
  return { data: await readBase64(file) }
}

function readBase64(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,/, ''))
    reader.onerror = () => reject(new Error('Unable to access the selected media file.'))
    reader.readAsDataURL(file)
  })
}

/** The address at which the page can show what a stored address stands for. */
export async function resolveMediaUrl(
  address: string,
  projectId?: string,
  documentFilePath?: string,
): Promise<string> {
  if (!address) throw new Error('The media file is unavailable.')
  if (projectId && address.startsWith(ASSET_URL_PREFIX)) {
    const assetRef = address.slice(ASSET_URL_PREFIX.length)
    const asset = assetRef && (await ipc.client.canvasStorage.resolveProjectAsset({ assetRef, projectId }))
    if (!asset) throw new Error('The media file is unavailable.')
    return asset.fileUrl
  }
  if (documentFilePath && isRelativeMediaPath(address)) {
    const preview = await ipc.client.workspace.getWorkspaceDocumentMediaPreview({
      documentFilePath,
      mediaUrl: address,
    })
    return preview.fileUrl
  }
  return address
}

interface MediaLocation {
  documentFilePath?: string
  projectId?: string
}

const MediaLocationContext = createContext<MediaLocation>({})

/** Tells everything below it which project and document its media belong to. */
export function MediaResolverProvider({
  children,
  documentFilePath,
  projectId,
}: MediaLocation & { children: ReactNode }) {
  const location = useMemo(() => ({ documentFilePath, projectId }), [documentFilePath, projectId])
  return <MediaLocationContext value={location}>{children}</MediaLocationContext>
}

export function useMediaUrlResolver(): (address: string) => Promise<string> {
  const { documentFilePath, projectId } = useContext(MediaLocationContext)
  return useCallback(
    address => resolveMediaUrl(address, projectId, documentFilePath),
    [documentFilePath, projectId],
  )
}

type ResolveFileUrl = (address: string) => Promise<string>

const ResolveFileUrlContext = createContext<ResolveFileUrl | undefined>(undefined)

/** Gives a table inside a document the document's own way to its files. */
export function ResolveFileUrlProvider({
  children,
  resolveFileUrl,
}: {
  children: ReactNode
  resolveFileUrl?: ResolveFileUrl
}) {
  return <ResolveFileUrlContext value={resolveFileUrl}>{children}</ResolveFileUrlContext>
}

export function useResolveFileUrl(): ResolveFileUrl | undefined {
  return useContext(ResolveFileUrlContext)
}
