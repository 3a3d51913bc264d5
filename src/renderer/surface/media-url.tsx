import { createContext, type ReactNode, useCallback, useContext, useMemo } from 'react'
import { ASSET_URL_PREFIX, isRelativeMediaPath } from '../../shared/document/index.ts'
import { trackContentActionFailed } from '../base/analytics.ts'
import { ipc } from '../base/ipc.ts'
import { saveProjectAsset } from '../files/save-project-asset.ts'

/** How media get into a project, and how the addresses that documents and tables keep are shown. */

/** Stores a file as a project asset and answers the address to keep. */
export async function uploadMediaFile(file: File, projectId: string | undefined): Promise<string> {
  try {
    if (!projectId) throw new Error('Cannot upload an image without a project.')
    const asset = await saveProjectAsset(file, projectId, { mimeType: file.type })
    return asset.src
  } catch (error) {
    trackContentActionFailed('upload', 'asset', error)
    throw error
  }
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
  // The page shows nothing that comes unprotected, and most places have the same picture at both addresses.
  return withoutForeignFile(address.replace(/^http:\/\//i, 'https://'))
}

/**
 * The page itself comes from a file, so `//host/picture.png` names a file of another machine there. Windows would sign in to
 * that machine, which a document from a stranger may have chosen.
 */
function withoutForeignFile(address: string): string {
  const base = 'file:///'
  if (!URL.canParse(address, base)) return address
  const { host, href, protocol } = new URL(address, base)
  return protocol === 'file:' && host ? href.replace('file:', 'https:') : address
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
